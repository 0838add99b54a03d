import { randomUUID } from 'node:crypto';
import { mkdir, readdir, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type FSWatcher, watch } from 'chokidar';
import { copyFileAtomic } from '../../../platform/files';

const RENDER_VIDEO_EXTENSIONS = ['.mp4', '.webm', '.mov'];
const FINAL_EXPORT_NAMES = RENDER_VIDEO_EXTENSIONS.map((extension) => `final${extension}`);
const PROMOTION_ATTEMPTS = 5;
const PROMOTION_PAUSE_MS = 150;

export type DeleteRenderWorkDirs = (
  rendersFolder: string,
) => Promise<{ deletedBytes: number; deletedDirCount: number }>;

/** Moves every finished render of an open workspace to exports/final.<ext>, where the preview looks for it. */
export class ExportSync {
  private readonly watchers = new Map<string, FSWatcher>();
  private readonly moving = new Set<string>();

  /** Ready when what was rendered before has been looked at. */
  async start(
    projectId: string,
    workspaceRoot: string,
    deleteRenderWorkDirs: DeleteRenderWorkDirs,
  ): Promise<void> {
    this.stop(projectId);
    const renders = join(workspaceRoot, 'renders');
    const move = (name: string) => this.moveRender(workspaceRoot, name, deleteRenderWorkDirs);
    // Watched from here on, so that a second start meanwhile replaces this one.
    // The folder itself need not exist yet: the renderer makes it.
    const watcher = watch(workspaceRoot, {
      depth: 1,
      ignored: (path) => path !== workspaceRoot && path !== renders && dirname(path) !== renders,
      ignoreInitial: true,
      awaitWriteFinish: { stabilityThreshold: 500, pollInterval: 100 },
    });
    this.watchers.set(projectId, watcher);
    watcher
      .on('add', (path) => void move(basename(path)))
      .on('change', (path) => void move(basename(path)))
      .on('error', (error) => console.error(`[ExportSync] ${projectId}:`, error));

    const newest = await findUnmovedRender(workspaceRoot);
    if (newest) await move(newest);
  }

  stop(projectId: string): void {
    this.watchers
      .get(projectId)
      ?.close()
      .catch(() => undefined);
    this.watchers.delete(projectId);
  }

  stopAll(): void {
    for (const projectId of [...this.watchers.keys()]) this.stop(projectId);
  }

  private async moveRender(
    workspaceRoot: string,
    name: string,
    deleteRenderWorkDirs: DeleteRenderWorkDirs,
  ): Promise<void> {
    const renders = join(workspaceRoot, 'renders');
    const render = join(renders, name);
    if (!isRenderVideo(name) || this.moving.has(render)) return;
    this.moving.add(render);
    const extension = extname(name).toLowerCase();
    const target = join(workspaceRoot, 'exports', `final${extension}`);
    const staging = join(workspaceRoot, 'exports', `.staging-${randomUUID()}${extension}`);
    try {
      await mkdir(join(workspaceRoot, 'exports'), { recursive: true });
      if (!(await moveFile(render, staging).then(() => true, isGoneOrBusy))) return;
      try {
        await promote(staging, target);
      } catch (error) {
        console.error('[ExportSync] move failed:', render, target, error);
        await moveFile(staging, render).catch((failure) =>
          console.error('[ExportSync] restore to renders failed:', failure),
        );
        return;
      }
      await rm(join(renders, `${name.slice(0, -extension.length)}.meta.json`), { force: true });
      await cleanUp(renders, deleteRenderWorkDirs);
    } catch (error) {
      console.error('[ExportSync] move failed:', render, target, error);
    } finally {
      this.moving.delete(render);
    }
  }
}

function isRenderVideo(name: string): boolean {
  return RENDER_VIDEO_EXTENSIONS.includes(extname(name).toLowerCase());
}

/** A render that vanished, or whose place is taken, is somebody else's business. */
function isGoneOrBusy(error: NodeJS.ErrnoException): false {
  if (error.code === 'ENOENT' || error.code === 'ENOTEMPTY') return false;
  throw error;
}

/** Puts the file in the place of the old export. A player may still hold that one open for a moment. */
async function promote(staging: string, target: string): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await rename(staging, target);
    } catch (error) {
      if (attempt === PROMOTION_ATTEMPTS) throw error;
      await wait(PROMOTION_PAUSE_MS);
    }
  }
}

/** Also to another disk: renders or exports may be a link to one. */
async function moveFile(from: string, to: string): Promise<void> {
  try {
    await rename(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error;
    await copyFileAtomic(from, to);
    await rm(from, { force: true });
  }
}

/** The newest render of a workspace that has no final export yet. */
async function findUnmovedRender(workspaceRoot: string): Promise<string | undefined> {
  const exported = await readdir(join(workspaceRoot, 'exports')).catch(() => []);
  if (exported.some((name) => FINAL_EXPORT_NAMES.includes(name.toLowerCase()))) return undefined;
  const names = await readdir(join(workspaceRoot, 'renders')).catch(() => []);
  const renders = await Promise.all(
    names.filter(isRenderVideo).map(async (name) => {
      const found = await stat(join(workspaceRoot, 'renders', name)).catch(() => undefined);
      return { name, changed: found?.isFile() ? found.mtimeMs : -1 };
    }),
  );
  const files = renders.filter(({ changed }) => changed >= 0);
  return files.sort((one, other) => other.changed - one.changed)[0]?.name;
}

async function cleanUp(renders: string, deleteRenderWorkDirs: DeleteRenderWorkDirs): Promise<void> {
  try {
    const { deletedDirCount, deletedBytes } = await deleteRenderWorkDirs(renders);
    if (deletedDirCount > 0) {
      console.log(`[ExportSync] Cleaned ${deletedDirCount} render work dir(s), freed ${deletedBytes} bytes`);
    }
  } catch (error) {
    console.error('[ExportSync] render work cleanup failed:', error);
  }
}
