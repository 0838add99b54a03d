/*
 * Serves the film of the current folder on a local port and tells open players when it changes.
 * The site reads the page through `readPageFacts`, while a timer compares the state of the files
 * with what it saw last and calls `changed` on a difference. `run` does not return by itself: its
 * promise stays open until the process is ended.
 */
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { readPageFacts } from '../composition/readPageFacts';
import { openWorkspace, type Workspace } from '../composition/Workspace';
import { NamedFiles } from '../files/NamedFiles';
import { readArguments, readNumberBetween } from '../readArguments';
import { makeScratchFolder } from '../running';
import { openPreviewServer } from '../server/openPreviewServer';
import { Site } from '../server/Site';

/** Shows the film until it is told to stop. */
export async function run(args: string[]): Promise<number> {
  const { values } = readArguments(args, { port: { type: 'string', default: '3100' } });
  const port = readNumberBetween('port', values.port, 1, 65535);
  const workspace = openWorkspace(process.cwd());
  const player = `http://localhost:${port}`;
  const site = new Site({
    workspace,
    files: new NamedFiles(workspace, await makeScratchFolder()),
    media: 'live',
    frameAncestors: player,
    readPage: () => readPageFacts(workspace),
  });
  site.settings = { player };
  const server = await openPreviewServer(site, port);
  process.stdout.write(`The film is shown at ${player} to who sends the cookie film=${server.secret}\n`);
  // Taken once before the timer starts, so the first tick does not report a change that never was.
  let seen = stateOf(workspace);
  // Files are replaced by renames, after which a watch on the old one would see nothing.
  setInterval(() => {
    const state = stateOf(workspace);
    if (state !== seen) server.changed();
    seen = state;
  }, 400);
  // A promise that settled would make the entry script end the process, and the server with it.
  return new Promise(() => {});
}

/** Changes whenever the page, its sub-pages or its fonts do. */
function stateOf({ root }: Workspace): string {
  const folders = ['compositions', 'fonts'].map((name) => join(root, name));
  const files = folders.flatMap((folder) => {
    try {
      return readdirSync(folder).map((name) => join(folder, name));
    } catch {
      // A folder that is missing counts as empty; when it appears with files in it, the state
      // changes.
      return [];
    }
  });
  return [join(root, 'index.html'), ...files]
    .map((file) => {
      // A missing file gives undefined values instead of an exception, so its coming and going are
      // changes too. The inode differs after a rename even when size and time are the same.
      const facts = statSync(file, { throwIfNoEntry: false });
      return `${file} ${facts?.mtimeMs} ${facts?.size} ${facts?.ino}`;
    })
    .join('\n');
}
