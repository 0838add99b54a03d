/*
 * Drives the watchers against real folders in the system's temporary directory. A test lays out a
 * workspace, starts a watcher on it, writes or renames files, and compares the collected notices
 * or the files left on disk. Events and debounce timers fire after a write has returned, so most
 * results are polled with vi.waitFor. Whether the start is awaited matters: it decides if a write
 * falls into the first look or after it.
 */
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Events } from '../../../bridge';
import { ExportSync } from './ExportSync';
import { FileWatcher, scopesOf } from './FileWatcher';

/** The folders of users may have any name, those that a watcher ignores too. */
function makeWorkspace(files: Record<string, string> = {}) {
  // "build" is on the ignore list, so this root works only while globs are matched against the
  // path inside the project: "script.md", not "build/p1/script.md".
  const root = join(mkdtempSync(join(tmpdir(), 'watched-')), 'build', 'p1');
  mkdirSync(root, { recursive: true });
  const put = (path: string, content: string) => {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), content);
  };
  for (const [path, content] of Object.entries(files)) put(path, content);
  return { root, put, read: (path: string) => readFileSync(join(root, path), 'utf8') };
}

// The order counts, as toEqual compares arrays: an area goes before "tree", "documents" after it.
// "episodes/ep-001/script.md" is cut to "script.md", has no slash left and is "pipeline";
// "notes/a.md" keeps its slash and is not.
test.each([
  ['project.json', ['project', 'tree']],
  ['canvas.json', ['canvas', 'tree']],
  ['episodes/ep-001/canvas.json', ['canvas', 'tree']],
  ['exports/final.mp4', ['exports', 'tree']],
  ['script.md', ['pipeline', 'tree', 'documents']],
  ['episodes/ep-001/script.md', ['pipeline', 'tree', 'documents']],
  ['episodes/ep-001/notes/a.md', ['tree', 'documents']],
  ['episodes/ep-001/exports/final.mp4', ['exports', 'tree']],
  ['visual-spec.json', ['tree', 'documents']],
  ['my-canvas.json', ['tree']],
  ['characters/char-lin.json', ['cast', 'tree']],
])('a change of %s is one of %j', (path, scopes) => {
  expect(scopesOf(path)).toEqual(scopes);
});

/** What a watcher tells, and the areas it has named so far. */
function makeWatcher() {
  const notices: Events['file:watcher:changed'][] = [];
  const watcher = new FileWatcher((notice) => notices.push(notice));
  // Registered before any test starts watching, so a failed expectation leaves no watcher or timer
  // behind.
  onTestFinished(() => watcher.stopAll());
  // Without repeats and sorted, so expected lists are alphabetical and do not depend on how many
  // notices came.
  return { watcher, notices, heard: () => [...new Set(notices.flatMap(({ scopes }) => scopes))].sort() };
}

test('a burst of changes is one notice, without what is ignored or suppressed', async () => {
  const { watcher, notices, heard } = makeWatcher();
  const old = makeWorkspace();
  // Not awaited: the start of p1 stops this one, and a promise stopped before its first look ends
  // stays pending.
  watcher.startWatching('p0', old.root);
  const { root, put } = makeWorkspace({ 'canvas.json': '1', 'assets/a.png': '1' });
  await watcher.startWatching('p1', root);

  // Has to follow the start, which clears earlier suppressions. Only "canvas" is dropped by
  // default; the "tree" of the same file is still told.
  watcher.suppressChange('p1', 60_000);
  old.put('script.md', 'other project');
  put('assets/a.png', '2');
  put('canvas.json', '2');
  // Each change restarts the 300 ms timer and adds to one pending set, so the burst ends in one
  // notice.
  for (let at = 0; at < 20; at++) put(`note-${at}.txt`, '1');
  put('script.md', '1');
  put('exports/final.mp4', '1');
  // "media" comes from the separate watch on the assets folder, with its own timer. The exact list
  // also proves that "canvas" stayed out.
  await vi.waitFor(() => expect(heard()).toEqual(['documents', 'exports', 'media', 'pipeline', 'tree']));
  expect(notices.length).toBeLessThan(10); // one, unless the machine stops for a moment
  expect(new Set(notices.map(({ projectId }) => projectId))).toEqual(new Set(['p1']));
});

test('links that lead back to their own folder are not followed', async () => {
  const { watcher, heard } = makeWatcher();
  const { root, put } = makeWorkspace({ 'assets/a.png': '1' });
  // Four links at each level would multiply if followed: eight levels down, 4^8 = 65,536 paths at
  // the last one alone.
  for (const name of ['a', 'b', 'c', 'd']) {
    symlinkSync('.', join(root, name));
    symlinkSync('.', join(root, 'assets', name));
  }
  await watcher.startWatching('p1', root);
  put('script.md', '1');
  await vi.waitFor(() => expect(heard()).toContain('pipeline'));
});

test('what is written during the first look, or while a project is opened again, is news', async () => {
  const { watcher, notices, heard } = makeWatcher();
  const { root, put } = makeWorkspace({ 'canvas.json': 'old', 'script.md': 'old' });
  // Left running, so that the next write falls into the first look.
  const begun = watcher.startWatching('p1', root);
  // Taken after the start, so it is no earlier than the watcher's own mark. If it is 1002, a
  // change time of 1002 is not enough, and the file is written again until the disk says 1003 or
  // later.
  const start = Date.now();
  do put('canvas.json', 'new');
  while (Math.floor(statSync(join(root, 'canvas.json')).ctimeMs) <= start); // the disk's clock ticks slowly
  // script.md is older than the start and must stay silent; otherwise "pipeline" and "documents"
  // would be here too.
  await vi.waitFor(() => expect(heard()).toEqual(['canvas', 'tree']));

  await begun;
  // Emptied in place, because the watcher's callback pushes into this same array.
  notices.length = 0;
  put('visual-spec.json', '{}');
  await watcher.startWatching('p1', root);
  await vi.waitFor(() => expect(heard()).toEqual(['documents', 'tree']));
});

test('a medium that is made again has a new version, in folders that came later too', async () => {
  const { watcher, notices } = makeWatcher();
  const { root, put } = makeWorkspace({ 'assets/images/a.png': 'old' });
  await watcher.startWatching('p1', root);
  // The last notice that names the path wins. A version below zero is truthy as well, so a
  // deletion is found the same way.
  const versionOf = (path: string) => notices.findLast(({ media }) => media?.[path])?.media?.[path];
  put('episodes/ep-001/assets/images/b.png', 'old');
  // The writes are repeated at each try: one that comes before the new folder has its watch may
  // raise no event.
  await vi.waitFor(() => {
    put('assets/images/a.png', 'new');
    put('episodes/ep-001/assets/images/b.png', 'new');
    expect(versionOf('assets/images/a.png')).toBeGreaterThan(0);
    expect(versionOf('episodes/ep-001/assets/images/b.png')).toBeGreaterThan(0);
  });
  const before = versionOf('assets/images/a.png')!;
  // Versions are whole milliseconds, so a replacement within the same one would not be greater;
  // the next try makes it so.
  await vi.waitFor(() => {
    put('assets/images/.a.tmp', 'newest');
    renameSync(join(root, 'assets/images/.a.tmp'), join(root, 'assets/images/a.png'));
    expect(versionOf('assets/images/a.png')).toBeGreaterThan(before);
  });
  expect(notices.some(({ media }) => media?.['assets/images/.a.tmp'])).toBe(false);
  // Whoever shows it should see that it is gone.
  rmSync(join(root, 'assets/images/a.png'));
  // Told only after the 300 ms in which a deleted file may come back, as the negative of the
  // current time.
  await vi.waitFor(() => expect(versionOf('assets/images/a.png')).toBeLessThan(0));
});

test('the pictures of an exported sequence are no news, one by one', async () => {
  const { watcher, heard } = makeWatcher();
  const { root, put } = makeWorkspace({ 'exports/final-sequence/1.png': '1' });
  await watcher.startWatching('p1', root);
  put('exports/final-sequence/1.png', '2');
  put('script.md', '1');
  // The write of script.md gives the wait something to end on; that "exports" is missing shows the
  // picture was passed over.
  await vi.waitFor(() => expect(heard()).toEqual(['documents', 'pipeline', 'tree']));
});

test('a film in the place of a folder of pictures is news', async () => {
  // Each time on its own: what goes wrong here goes wrong only now and then.
  const times = Array.from({ length: 12 }, async () => {
    const { watcher, heard } = makeWatcher();
    // A folder with a film's name, which the watcher must not watch, or the file that later takes
    // the name would go unnoticed.
    const { root, put } = makeWorkspace({ 'exports/final.mp4/1.png': '1' });
    await watcher.startWatching('p1', root);
    // Both .tmp names are ignored, so "exports" can only come from final.mp4 itself.
    put('exports/film.tmp', 'new');
    renameSync(join(root, 'exports/final.mp4'), join(root, 'exports/old.tmp'));
    renameSync(join(root, 'exports/film.tmp'), join(root, 'exports/final.mp4'));
    await vi.waitFor(() => expect(heard()).toEqual(['exports', 'tree']));
  });
  await Promise.all(times);
});

/**
 * Deletes nothing and reports zero counts; one test wraps it in vi.fn to see which folder it is
 * given.
 */
const noWorkDirs = async () => ({ deletedBytes: 0, deletedDirCount: 0 });

test('a finished render becomes the final export', async () => {
  const sync = new ExportSync();
  onTestFinished(() => sync.stopAll());
  const { root, put, read } = makeWorkspace({ 'exports/final.mp4': 'old' });
  const cleaned = vi.fn(noWorkDirs);
  await sync.start('p1', root, cleaned);
  put('renders/out.meta.json', '{}');
  put('renders/notes.txt', 'stays');
  put('renders/out.MP4', 'new');
  // The checks below are not polled: the film must be in place, and its meta file gone, by the
  // time this is called.
  await vi.waitFor(() => expect(cleaned).toHaveBeenCalledWith(join(root, 'renders')));
  expect(read('exports/final.mp4')).toBe('new');
  expect(readdirSync(join(root, 'renders'))).toEqual(['notes.txt']);
  expect(readdirSync(join(root, 'exports'))).toEqual(['final.mp4']);
});

test('so does the render of any episode', async () => {
  const sync = new ExportSync();
  onTestFinished(() => sync.stopAll());
  const { root, put, read } = makeWorkspace({
    'episodes/ep-001/renders/early.mp4': '1',
    'episodes/ep-002/renders/notes.txt': '',
  });
  await sync.start('p1', root, noWorkDirs);
  // Read without waiting: a render that was there before must be moved by the time start resolves.
  expect(read('episodes/ep-001/exports/final.mp4')).toBe('1');
  put('episodes/ep-002/renders/late.mp4', '2');
  await vi.waitFor(() => expect(read('episodes/ep-002/exports/final.mp4')).toBe('2'));
});

test('a film that ends while its project is opened again is moved, too', async () => {
  const sync = new ExportSync();
  onTestFinished(() => sync.stopAll());
  const { root, put, read } = makeWorkspace({ 'exports/final.mp4': 'old' });
  await sync.start('p1', root, noWorkDirs);
  put('renders/out.mp4', 'new');
  await sync.start('p1', root, noWorkDirs);
  await vi.waitFor(() => expect(read('exports/final.mp4')).toBe('new'));
});

test('a project whose folder was exchanged for a copy is followed again', async () => {
  const { watcher, notices, heard } = makeWatcher();
  const sync = new ExportSync();
  onTestFinished(() => sync.stopAll());
  const { root, put, read } = makeWorkspace({ 'exports/final.mp4': 'old' });
  const open = () => Promise.all([sync.start('p1', root, noWorkDirs), watcher.startWatching('p1', root)]);
  await open();
  renameSync(root, `${root}-away`);
  // Waits until the removal is noticed. Only then is the watch marked as gone, and the next start
  // with the same id and root begins anew instead of returning the old one.
  await vi.waitFor(() => expect(heard()).toEqual(['exports', 'tree']));

  cpSync(`${root}-away`, root, { recursive: true });
  await open();
  notices.length = 0;
  put('script.md', '1');
  put('renders/out.mp4', 'new');
  await vi.waitFor(() => expect(heard()).toContain('pipeline'));
  await vi.waitFor(() => expect(read('exports/final.mp4')).toBe('new'));
});

test('on opening, the newest render fills in for a missing export', async () => {
  const sync = new ExportSync();
  onTestFinished(() => sync.stopAll());
  // The "._" file is written last and keeps its current time, so it would win as the newest if it
  // were taken for a film.
  const renders = { 'renders/a.mp4': 'old', 'renders/b.webm': 'new', 'renders/._b.webm': 'no film' };
  const { root, read } = makeWorkspace(renders);
  // Seconds since 1970, set by hand: files written in quick succession might not differ enough to
  // tell which is newer.
  utimesSync(join(root, 'renders/a.mp4'), 1, 1);
  utimesSync(join(root, 'renders/b.webm'), 2, 2);
  await sync.start('p1', root, noWorkDirs);
  expect(read('exports/final.webm')).toBe('new');
  await sync.start('p1', root, noWorkDirs);
  // The export exists by now, so the second start must leave the older render where it is.
  expect(existsSync(join(root, 'renders/a.mp4'))).toBe(true);
});
