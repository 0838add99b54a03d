import { existsSync, readdirSync, statSync } from 'node:fs';
import { mkdir, rm, utimes } from 'node:fs/promises';
import { basename, dirname, extname, join, relative } from 'node:path';
import { type FSWatcher, watch } from 'chokidar';
import { FINAL_EXPORT_NAMES, isFinalExport } from '../../../common/compositions';
import { toSlashes } from '../../../common/paths';
import { copyFileAtomic, renameWhenFree, resolveInside } from '../../../platform/files';

const RENDER_VIDEO_EXTENSIONS = FINAL_EXPORT_NAMES.map((name) => extname(name));

export type DeleteRenderWorkDirs = (
  rendersFolder: string,
) => Promise<{ deletedBytes: number; deletedDirCount: number }>;

/** The way to the `renders` folders of a project's workspaces, which the renderer makes when it needs them. */
const WATCHED_FOLDERS = /^(episodes(\/[^./][^/]*)?|(episodes\/[^/]+\/)?renders)?$/;

interface Watched {
  watcher: FSWatcher;
  /** The films that were there when the project was first opened, and when they changed last. They stay. */
  old: Map<string, number>;
}

/**
 * Moves every finished render of an open project to exports/final.<ext> of its workspace, where the preview looks for
 * it. A series has a workspace for each episode.
 */
export class ExportSync {
  private readonly watched = new Map<string, Watched>();
  private readonly moving = new Set<string>();

  /** Ready when what was rendered before has been looked at. */
  async start(
    projectId: string,
    projectFolder: string,
    deleteRenderWorkDirs: DeleteRenderWorkDirs,
  ): Promise<void> {
    // What a link leads to is the user's, who may have got the project from anybody.
    const isOwn = (path: string) => resolveInside(projectFolder, path) !== undefined;
    const move = async (render: string) => {
      if (isOwn(render) && isOwn(finalExportOf(render))) await this.moveRender(render, deleteRenderWorkDirs);
      else console.warn(`[ExportSync] ${render} stays: a link leads out of the project`);
    };
    const listFilms = () =>
      listWorkspaces(projectFolder)
        .flatMap(listRenders)
        .filter(({ path }) => isOwn(path));
    const old =
      this.watched.get(projectId)?.old ?? new Map(listFilms().map(({ path, changed }) => [path, changed]));
    this.stop(projectId);
    // Watched from here on, so that a second start meanwhile replaces this one.
    const watcher = watch(projectFolder, {
      // Of what lies in them only the films: a sequence of pictures grows there too, in a folder of thousands.
      ignored: (path) => !isRender(path) && !WATCHED_FOLDERS.test(toSlashes(relative(projectFolder, path))),
      ignoreInitial: true,
      followSymlinks: false,
      awaitWriteFinish: { stabilityThreshold: 500, pollInterval: 100 },
    });
    this.watched.set(projectId, { watcher, old });
    watcher
      .on('add', (path) => void move(path))
      .on('change', (path) => void move(path))
      .on('ready', () => {
        // The watcher is silent about films that came before this moment. Touched, they are changed ones to it.
        const missed = listFilms().filter(({ path, changed }) => old.get(path) !== changed);
        for (const { path } of missed) utimes(path, new Date(), new Date()).catch(() => undefined);
      })
      .on('error', (error) => console.error(`[ExportSync] ${projectId}:`, error));

    const unmoved = listWorkspaces(projectFolder).flatMap((workspace) => findUnmovedRender(workspace) ?? []);
    await Promise.all(unmoved.map(move));
  }

  stop(projectId: string): void {
    this.watched
      .get(projectId)
      ?.watcher.close()
      .catch(() => undefined);
    this.watched.delete(projectId);
  }

  stopAll(): void {
    for (const projectId of [...this.watched.keys()]) this.stop(projectId);
  }

  private async moveRender(render: string, deleteRenderWorkDirs: DeleteRenderWorkDirs): Promise<void> {
    if (!isRender(render) || this.moving.has(render)) return;
    this.moving.add(render);
    const renders = dirname(render);
    const extension = extname(render);
    const target = finalExportOf(render);
    try {
      await mkdir(dirname(target), { recursive: true });
      await putInPlaceOf(target, render);
      await rm(`${render.slice(0, -extension.length)}.meta.json`, { force: true });
    } catch (error) {
      // A render that has vanished is somebody else's business.
      if (existsSync(render)) console.error('[ExportSync] move failed:', render, target, error);
      return;
    } finally {
      this.moving.delete(render);
    }
    await cleanUp(renders, deleteRenderWorkDirs);
  }
}

function finalExportOf(render: string): string {
  return join(dirname(dirname(render)), 'exports', `final${extname(render).toLowerCase()}`);
}

/** Beside "film.mp4" macOS may lay a "._film.mp4", which is none. */
function isRender(path: string): boolean {
  const isFilm = RENDER_VIDEO_EXTENSIONS.includes(extname(path).toLowerCase());
  return isFilm && basename(dirname(path)) === 'renders' && !basename(path).startsWith('.');
}

/** In one step, so that at any moment the film is either where it was rendered or where it belongs. */
async function putInPlaceOf(target: string, render: string): Promise<void> {
  try {
    return await renameWhenFree(render, target);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error;
  }
  // One of the folders may lie on another disk.
  await copyFileAtomic(render, target);
  await rm(render, { force: true });
}

/** Synchronous on purpose: the watchers, which begin at the same time, fill the thread pool. */
function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

/** The project's own folder and those of its episodes. */
function listWorkspaces(projectFolder: string): string[] {
  const episodes = join(projectFolder, 'episodes');
  return [projectFolder, ...namesIn(episodes).map((name) => join(episodes, name))];
}

function listRenders(workspace: string): { path: string; changed: number }[] {
  const renders = join(workspace, 'renders');
  const paths = namesIn(renders).map((name) => join(renders, name));
  return paths.filter(isRender).flatMap((path) => {
    const found = statSync(path, { throwIfNoEntry: false });
    return found?.isFile() ? [{ path, changed: found.mtimeMs }] : [];
  });
}

/** The newest render of a workspace that has no final export yet. */
function findUnmovedRender(workspace: string): string | undefined {
  const exported = namesIn(join(workspace, 'exports'));
  if (exported.some(isFinalExport)) return undefined;
  return listRenders(workspace).sort((one, other) => other.changed - one.changed)[0]?.path;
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
