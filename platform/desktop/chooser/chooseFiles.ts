/*
 * Gets file or folder paths from a scripted file, a system dialog or a window of its own, in that
 * order of precedence. An empty list means cancelled in all three. The window's page fetches the
 * question and the folder listings through named requests, and its choice settles the promise that
 * the caller waits for.
 */
import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { mkdir, readdir, stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, parse, resolve, sep } from 'node:path';
import { homeFolder } from '../../files';
import type { ChooserRequest } from '../Dialogs';
import type { WindowHost } from '../WindowHost';
import { chooseWithSystem } from './systemChooser';

interface Entry {
  name: string;
  path: string;
  isFolder: boolean;
}

const SIZE = { width: 760, height: 520 };

/** Asks the user with the system's own dialog, or with a plain page of ours where there is none. */
export async function chooseFiles(
  request: ChooserRequest,
  windows: WindowHost,
  environment: NodeJS.ProcessEnv = process.env,
): Promise<string[]> {
  const script = environment.TESSALOOM_CHOICES;
  if (script) return nextChoice(script);
  const hasScreen = environment.TESSALOOM_HEADLESS !== '1';
  // Only undefined leads on to the window. A cancelled system dialog gives an empty list, which
  // `??` keeps, so the user isn't asked twice.
  return (hasScreen ? await chooseWithSystem(request) : undefined) ?? chooseInWindow(request, windows);
}

/** A test's answers, one JSON list of paths a line; without one left the dialog counts as cancelled. */
function nextChoice(file: string): string[] {
  // Each call uses up one line: the first is the answer and the rest is written back. From
  // `["/a"]` followed by `[]`, the first call returns /a and leaves `[]`.
  const [next = '[]', ...rest] = existsSync(file) ? readFileSync(file, 'utf8').split('\n') : [];
  writeFileSync(file, rest.join('\n'));
  // An emptied file splits into one empty string, which the default above doesn't catch.
  return JSON.parse(next || '[]');
}

function chooseInWindow(request: ChooserRequest, windows: WindowHost): Promise<string[]> {
  return new Promise((answer, fail) => {
    // The new window is centred on this one: with x 100 and width 1000 it starts at 100 + (1000 -
    // 760) / 2 = 220. Without a parent no position is given.
    const parent = (request.window ?? windows.speaker())?.getBounds();
    const options = {
      ...SIZE,
      minWidth: 560,
      minHeight: 360,
      title: request.title ?? ' ',
      ...(parent && {
        x: Math.round(parent.x + (parent.width - SIZE.width) / 2),
        y: Math.round(parent.y + (parent.height - SIZE.height) / 2),
      }),
    };
    const window = windows.create(options, {
      script: 'window.shell = desktop;',
      requests: {
        '~question': () => questionOf(request),
        '~list': listFolder,
        '~makeFolder': async (path: string) => {
          await mkdir(path);
          return path;
        },
        '~choose': (paths: string[]) => {
          answer(paths);
          void window.destroy();
        },
      },
    });
    // Closing the window counts as cancelling. After a choice this has no effect, because a
    // promise settles once; that is why the answer or failure is given before the window is
    // destroyed.
    window.on('closed', () => answer([]));
    window.loadLayerPage('chooser').catch((error) => {
      fail(error);
      void window.destroy();
    });
  });
}

function questionOf({ kind, defaultPath = '', filters = [], multiple = false }: ChooserRequest) {
  const home = homeFolder();
  // A path that doesn't exist gives undefined here instead of an error, as for a file yet to be
  // saved.
  const isFolder = isAbsolute(defaultPath) && statSync(defaultPath, { throwIfNoEntry: false })?.isDirectory();
  // For /home/a/notes.txt, a file, the chooser opens /home/a; for notes.txt alone it opens the
  // home folder.
  const folder = isFolder ? defaultPath : isAbsolute(defaultPath) ? dirname(defaultPath) : home;
  // The empty name stands for the home folder itself.
  const places = ['', 'Desktop', 'Documents', 'Downloads', 'Movies', 'Videos', 'Pictures', 'Music']
    .map((name) => join(home, name))
    .filter((path) => existsSync(path))
    .map((path) => ({ name: basename(path), path }));
  return {
    kind,
    filters,
    multiple,
    folder,
    name: kind === 'save' && !isFolder ? basename(defaultPath) : '',
    places: [...places, { name: parse(home).root, path: parse(home).root }],
  };
}

async function listFolder(named: string, extensions: string[]) {
  // The page also sends what the user typed, so the path is made absolute before parents and
  // entries derive from it.
  const folder = resolve(named);
  const entries = await Promise.all(
    (await readdir(folder, { withFileTypes: true }))
      .filter(({ name }) => !name.startsWith('.'))
      .map(async (item): Promise<Entry> => {
        const path = join(folder, item.name);
        // A directory entry describes the link, not its target, so links need a further look. A
        // broken link is listed as a file.
        const isFolder = item.isSymbolicLink()
          ? await stat(path).then(
              (facts) => facts.isDirectory(),
              () => false,
            )
          : item.isDirectory();
        return { name: item.name, path, isFolder };
      }),
  );
  // Both sides are compared in lower case, and folders stay visible under every filter. An empty
  // list lets all files through.
  const wanted = extensions.map((extension) => `.${extension.toLowerCase()}`);
  // The root is its own parent; the page gets an empty string for it and disables its button for
  // going up.
  const parent = dirname(folder);
  return {
    folder,
    parent: parent === folder ? '' : parent,
    separator: folder.endsWith(sep) ? '' : sep,
    entries: entries
      .filter(
        ({ name, isFolder }) =>
          isFolder || !wanted.length || wanted.some((end) => name.toLowerCase().endsWith(end)),
      )
      .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name)),
  };
}
