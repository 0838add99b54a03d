import { isUtf8 } from 'node:buffer';
import { existsSync } from 'node:fs';
import { rm, stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, normalize } from 'node:path';
import type { AskOf } from '../../../bridge';
import { mergeCanvasTexts } from '../../../common/canvas';
import { isProtectedProjectFile } from '../../../common/project';
import { VISUAL_SPEC_FILE_NAME } from '../../../common/visualSpec';
import { dialogs } from '../../../platform/desktop';
import {
  copyFileAtomic,
  isPathInside,
  putBesideOthers,
  readRegularFile,
  readRegularText,
  renameWhenFree,
  withKeyedLock,
  writeFileAtomic,
} from '../../../platform/files';
import { getProjectsDir } from '../../folders';
import { resolveAssetUrlToPath } from '../assets/assetUrls';
import { trueNameOf } from '../assets/trueName';
import {
  assertSafePathSegment,
  PROJECT_FILE_NAME,
  resolveInProjects,
  resolveSafePath,
} from '../record/projectPaths';
import { assertProjectFolder, resolveProjectFilePath } from '../record/projectRecord';
import { fileWatcher } from '../watching/watchers';
import { missAnchor } from '../workspace/missAnchor';
import { textOfBytes } from './textOfBytes';

const CANVAS_SAVE_SILENCE_MS = 600;

let prepareCanvases: (projectId: string) => Promise<void> = async () => {};

/** `ready` comes before whoever changes a canvas of a project, or opens one to do so, under their lock. */
export function beforeCanvasChanges(ready: typeof prepareCanvases): void {
  prepareCanvases = ready;
}

const prepare = (projectId: string) =>
  prepareCanvases(projectId).catch((error) => console.error('[canvas] Not prepared:', error));

const lockOf = (projectId: string) => `canvas:${projectId}`;

/** For a window: what it changes later it compares with what it reads now. */
export function readCanvasToChange<Result>(projectId: string, read: () => Promise<Result>): Promise<Result> {
  return withKeyedLock(lockOf(projectId), () => prepare(projectId)).then(read);
}

/**
 * Who reads canvas.json to change it, or writes it, does so under this lock. One for all episodes of a project.
 * The windows hear of the change, even right after a save of their own: else their next save would undo it.
 */
export function withCanvasLock<Result>(projectId: string, work: () => Promise<Result>): Promise<Result> {
  lastWorks.set(projectId, work);
  return withKeyedLock(lockOf(projectId), async () => {
    if (isLastForCanvas(projectId, work)) lastWorks.delete(projectId);
    fileWatcher.suppressChange(projectId, 0);
    await prepare(projectId);
    return work();
  });
}

/** By project: who stands at the end of those that wait for its lock. */
const lastWorks = new Map<string, () => Promise<unknown>>();

/** Whether nobody waits behind this one: what joins it overtakes no other change. */
export function isLastForCanvas(projectId: string, work: () => Promise<unknown>): boolean {
  return lastWorks.get(projectId) === work;
}

interface RequestedFile {
  path: string;
  projectId?: string;
  episodeId?: string;
}

/** A path of a project, or an absolute one inside the projects folder. */
export async function resolveRequestedPath(file: RequestedFile): Promise<string> {
  if (file.projectId) return resolveProjectFilePath(file.projectId, file.path, file.episodeId);
  return resolveInProjects(file.path);
}

/** Saves and deletions of one file are done in the order of their requests, though finding its place takes a moment. */
function inOrder<Result>(file: RequestedFile, work: () => Promise<Result>): Promise<Result> {
  return withKeyedLock(`requests for ${[file.projectId, file.episodeId, file.path]}`, work);
}

interface SavedFile {
  path: string;
  /** What was written of a canvas, when others have changed it too. */
  content?: string;
}

export async function saveFile(request: AskOf<'file:save'>): Promise<SavedFile> {
  const { path, content = '', sourcePath, promptForDirectory } = request;
  if (!sourcePath && !promptForDirectory) return inOrder(request, () => saveText(request));
  if (!promptForDirectory) assertAbsolute(path);
  const folder = promptForDirectory ? await pickFolder() : dirname(path);
  if (!sourcePath) {
    return {
      path: await putBesideOthers(folder, basename(path), (target) => writeFileAtomic(target, content)),
    };
  }
  const file = await resolveAssetUrlToPath(sourcePath);
  const name = await trueNameOf(file);
  return { path: await putBesideOthers(folder, name, (target) => copyFileAtomic(file, target)) };
}

async function saveText(request: AskOf<'file:save'>): Promise<SavedFile> {
  const { path, content = '', base } = request;
  const { projectId, episodeId }: RequestedFile = request;
  if (!projectId) {
    assertAbsolute(path);
    const place = normalize(path); // the user chose the folder, and a window added the name with "/"
    await writeFileAtomic(place, content);
    return { path: place };
  }
  const target = await resolveProjectFilePath(projectId, path, episodeId);
  if (basename(target) === VISUAL_SPEC_FILE_NAME) {
    throw new Error('visual-spec.json must be updated via visual-spec:patch (not file:save)');
  }
  await assertProjectFolder(projectId);
  if (basename(target) !== 'canvas.json') {
    await withKeyedLock(target, async () => {
      await keepUnreadable(target);
      await writeFileAtomic(target, content);
    });
    return { path: target };
  }
  return withCanvasLock(projectId, async () => {
    // An episode may have been deleted meanwhile: then this throws, and nothing brings its folder back.
    await resolveProjectFilePath(projectId, path, episodeId);
    const stored = await readRegularText(target).catch(() => undefined);
    const merged = base === undefined ? content : mergeCanvasTexts(base, content, stored);
    fileWatcher.suppressChange(projectId, CANVAS_SAVE_SILENCE_MS);
    if (merged !== stored) await writeFileAtomic(target, merged);
    return { path: target, ...(merged !== content && { content: merged }) };
  });
}

/** Letters that couldn't be read are no longer in what the window saves: the file stays beside the new one. */
export async function keepUnreadable(file: string): Promise<void> {
  const stored = await readRegularFile(file).catch(() => undefined);
  if (!stored || isUtf8(stored) || !textOfBytes(stored).includes('\uFFFD')) return;
  await putBesideOthers(dirname(file), basename(file), (place) => copyFileAtomic(file, place));
}

/** Any other path would lead into the folder that the program was started in. */
function assertAbsolute(path: string): void {
  if (!isAbsolute(path)) throw new Error(`Not an absolute path: ${path}`);
}

async function pickFolder(): Promise<string> {
  const { canceled, filePaths } = await dialogs.openFolder();
  if (canceled || !filePaths[0]) throw new Error('Export cancelled');
  return filePaths[0];
}

/** Without them a project or an episode is gone from every list. */
const RECORDS = [PROJECT_FILE_NAME, 'episode.json'];

/** Deletes a file or folder strictly inside its project or episode; says whether it is still there. */
export async function removeFile(file: {
  path: string;
  projectId: string;
  episodeId?: string;
}): Promise<boolean> {
  const target = await resolveProjectFilePath(file.projectId, file.path, file.episodeId);
  const root = await resolveProjectFilePath(file.projectId, '', file.episodeId);
  if (target === root || !isPathInside(root, target)) return false;
  if (RECORDS.includes(basename(target)) || isRoot(target, file.projectId)) return existsSync(target);
  await rm(target, { recursive: true, force: true }).catch(() => undefined);
  return existsSync(target);
}

export async function renameFile(request: AskOf<'file:rename'>): Promise<{ path: string; newPath: string }> {
  const path = await resolveRequestedPath(request);
  if (isProtectedProjectFile(path) || isRoot(path, request.projectId)) {
    throw new Error('This file is system-generated and cannot be renamed.');
  }
  const newPath = join(dirname(path), assertSafePathSegment(request.newName, 'file name'));
  await moveWithoutReplacing(path, newPath);
  return { path, newPath };
}

export function deleteFile(request: AskOf<'file:delete'>): Promise<void> {
  return inOrder(request, async () => {
    const path = await resolveRequestedPath(request);
    if (isProtectedProjectFile(path)) throw new Error('This file is system-generated and cannot be deleted.');
    const found = await stat(path).catch(() => undefined);
    if (found?.isDirectory()) throw new Error('Directories cannot be deleted.');
    // After a save that is under way, or the file would come back.
    await withKeyedLock(path, () => rm(path, { force: true }));
    if (request.projectId) await missAnchor(request.projectId, path);
  });
}

export async function moveFile(request: AskOf<'file:move'>): Promise<{ path: string; newPath: string }> {
  const { sourcePath, targetDirPath = '', projectId } = request;
  const path = await resolveRequestedPath({ path: sourcePath, projectId });
  if (isProtectedProjectFile(path) || isRoot(path, projectId)) {
    throw new Error('This file is system-generated and cannot be moved.');
  }
  const folder = await resolveRequestedPath({ path: targetDirPath, projectId });
  const source = await stat(path).catch(() => undefined);
  const target = await stat(folder).catch(() => undefined);
  if (!source) throw new Error('Source file not found');
  if (!target?.isDirectory()) throw new Error('Target is not a valid directory');
  if (source.isDirectory() && isPathInside(path, folder)) {
    throw new Error('Cannot move a directory into its own subdirectory');
  }
  const newPath = join(folder, basename(path));
  await moveWithoutReplacing(path, newPath);
  return { path, newPath };
}

const NAME_TAKEN = 'A file with the same name already exists in the target directory';

async function moveWithoutReplacing(path: string, newPath: string): Promise<void> {
  if (newPath === path) throw new Error(NAME_TAKEN);
  const move = async () => {
    // Windows numbers its files beyond what an ordinary number can tell apart.
    const there = await stat(newPath, { bigint: true }).catch(() => undefined);
    const own = there && (await stat(path, { bigint: true }).catch(() => undefined));
    // A change of letter case alone finds the file itself on some systems.
    const isItself = there?.ino === own?.ino && there?.dev === own?.dev;
    if (there && !isItself) throw new Error(NAME_TAKEN);
    await renameWhenFree(path, newPath);
  };
  // One move at a time, so that no two take the same free name; each after the saves that are under way at both places.
  await withKeyedLock('file-moves', () => withKeyedLock(path, () => withKeyedLock(newPath, move)));
}

/** The folder of all projects, of one, or of an episode: its record would go with it. */
function isRoot(path: string, projectId: string | undefined): boolean {
  const projects = getProjectsDir();
  if (path === projects || dirname(path) === projects) return true;
  if (projectId !== undefined && path === resolveSafePath(projectId, '')) return true;
  // With the folder they lie in, all episodes would be gone.
  if (/^episodes$/i.test(basename(path)) && isRoot(dirname(path), projectId)) return true;
  return existsSync(join(path, 'episode.json'));
}
