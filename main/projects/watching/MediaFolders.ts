import { type FSWatcher, watch } from 'node:fs';
import { access, lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { succeeds } from '../../../common/errors';

/** Programs that write a file anew may delete it first. */
const MAY_COME_BACK_MS = 300;

/**
 * Tells of each file that is written in the folders of a project's media. A folder has one watch, whatever it holds:
 * a project may have thousands of media, and a system only so many watches.
 */
export class MediaFolders {
  private readonly watchers = new Map<string, FSWatcher>();
  private isClosed = false;

  /**
   * The version of a file changes with every write. What was written since the program started is told at once: a window
   * may have shown it before, when another project was followed. One that is gone has a version below zero.
   */
  constructor(private readonly written: (path: string, version: number) => void) {}

  async add(folder: string): Promise<void> {
    if (this.isClosed || this.watchers.has(folder)) return;
    try {
      const watcher = watch(folder, (_, name) => name && void this.look(join(folder, name)));
      watcher.on('error', () => this.remove(folder)); // Windows says so when a folder is deleted
      this.watchers.set(folder, watcher);
      for (const entry of await readdir(folder, { withFileTypes: true })) {
        if (!entry.name.startsWith('.')) void this.look(join(folder, entry.name), performance.timeOrigin);
      }
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
        console.warn(`[FileWatcher] Changes in ${folder} go unnoticed:`, error);
      }
    }
  }

  close(): void {
    this.isClosed = true;
    for (const folder of [...this.watchers.keys()]) this.remove(folder);
  }

  private remove(folder: string): void {
    this.watchers.get(folder)?.close();
    this.watchers.delete(folder);
  }

  private async look(path: string, since = 0): Promise<void> {
    // A link may lead back up, and out of the project.
    const facts = await lstat(path).catch(() => undefined);
    if (!facts) {
      // A folder that was deleted and made again needs a new watch.
      this.remove(path);
      await setTimeout(MAY_COME_BACK_MS);
      if (!(await succeeds(access(path)))) this.written(path, -Date.now());
    } else if (facts.isDirectory()) await this.add(path);
    else if (facts.ctimeMs > since) this.written(path, Math.floor(facts.ctimeMs));
  }
}
