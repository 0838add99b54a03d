/*
 * Connects the windows' file requests to the functions that read, list, change and show files.
 * Most handlers are wrapped in `answer`, which is given the text for a failure, so their code may
 * simply throw. Paths from a request are resolved before a file is read or a folder listed, with
 * `readFileAsBase64` as the exception that takes its path as it comes. Changes are left to
 * `changeFiles`, listings to `directoryTree`, while opening and choosing the folder to list are
 * decided in the functions at the end.
 */
import { existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { type AskOf, IPC_CHANNELS, ipcFail, ipcOk } from '../../../bridge';
import { baseNameOf } from '../../../common/paths';
import type { DirectoryEntry, ProjectFile } from '../../../common/project';
import { dialogs, system } from '../../../platform/desktop';
import { contentTypeOf, makeFolder, readRegularFile } from '../../../platform/files';
import { getAppDir } from '../../folders';
import { answer, registerIpcHandler } from '../../requests';
import { LeadsOut, resolveInWorkspace, resolveSafePath } from '../record/projectPaths';
import { assertProjectFolder, resolveProjectFilePath } from '../record/projectRecord';
import {
  deleteFile,
  moveFile,
  readCanvasToChange,
  removeFile,
  renameFile,
  resolveRequestedPath,
  saveFile,
} from './changeFiles';
import { flattenTree, listDirectory, listMarkdownDocuments, readDirectoryTree } from './directoryTree';
import { textOfBytes } from './textOfBytes';

/** `getAssetServerUrl` tells where the windows load local files from. */
export function registerFileHandlers({ getAssetServerUrl }: { getAssetServerUrl(): string }): void {
  const channels = IPC_CHANNELS.file;
  registerIpcHandler(
    channels.save,
    answer('Failed to save file', async (request) => ipcOk(await saveFile(request))),
  );
  registerIpcHandler(
    channels.open,
    answer('Failed to open file', async (request) => ipcOk(await openFile(request))),
  );
  // Not wrapped in `answer`, because most errors here mean that the file does not exist and are no
  // failure.
  registerIpcHandler(channels.exists, async ({ remove, ...file }) => {
    const { projectId } = file;
    const look = async () => {
      if (!remove) return existsSync(await resolveRequestedPath(file));
      // Removing needs a project. Without one nothing is touched and the answer is false, even if
      // the file is there.
      return projectId ? removeFile({ ...file, projectId }) : false;
    };
    try {
      return ipcOk({ exists: await look() });
    } catch (error) {
      // Whoever has linked it himself would take his file for lost.
      return error instanceof LeadsOut ? ipcFail(error.message) : ipcOk({ exists: false });
    }
  });
  registerIpcHandler(
    channels.readDir,
    answer('Failed to read directory', async (request) => {
      try {
        return ipcOk({ entries: await readDirectory(request) });
      } catch (error) {
        // The code lets the caller tell a link that leads out from other errors, which go on to
        // `answer`.
        if (error instanceof LeadsOut) return ipcFail(error.message, 'LEADS_OUT');
        throw error;
      }
    }),
  );
  registerIpcHandler(
    channels.readDirTree,
    answer('Failed to read directory tree', async ({ path, projectId }) => {
      if (!projectId && !path) throw new Error('Directory path is required');
      // A project wins over a path: if both are given, the path is ignored and the project's whole
      // folder is walked.
      const rootPath = projectId
        ? resolveSafePath(projectId, '')
        : await resolveRequestedPath({ path: path! });
      return ipcOk({ tree: await readDirectoryTree(rootPath), rootPath });
    }),
  );
  registerIpcHandler(
    channels.listMarkdownDocuments,
    answer('Failed to list markdown documents', async ({ projectId }) =>
      ipcOk(await listMarkdownDocuments(resolveSafePath(projectId, ''))),
    ),
  );
  registerIpcHandler(
    channels.pickDirectory,
    answer('Failed to pick directory', async () => {
      const { canceled, filePaths } = await dialogs.openFolder();
      // An empty choice counts as cancelled too, so the answer always has a path.
      if (canceled || !filePaths[0]) throw new Error('Directory selection cancelled');
      return ipcOk({ path: filePaths[0] });
    }),
  );
  registerIpcHandler(
    channels.readFileAsBase64,
    answer('Failed to read file', async ({ filePath }) => {
      const filename = baseNameOf(filePath);
      const type = contentTypeOf(filename);
      // Types other than images are not passed on: a text file, for instance, is answered as
      // `application/octet-stream`.
      const mimeType = type.startsWith('image/') ? type : 'application/octet-stream';
      return ipcOk({ base64: (await readRegularFile(filePath)).toString('base64'), mimeType, filename });
    }),
  );
  registerIpcHandler(channels.getAssetServerUrl, () =>
    ipcOk({ baseUrl: getAssetServerUrl(), appDir: getAppDir() }),
  );
  registerIpcHandler(
    channels.rename,
    answer('Failed to rename file', async (request) => ipcOk(await renameFile(request))),
  );
  registerIpcHandler(
    channels.delete,
    answer('Failed to delete file', async (request) => {
      // The result is not used: a deletion that does not throw has succeeded, also for a file that
      // was already gone.
      await deleteFile(request);
      return ipcOk({ deleted: true as const });
    }),
  );
  registerIpcHandler(
    channels.move,
    answer('Failed to move file', async (request) => ipcOk(await moveFile(request))),
  );
  registerIpcHandler(
    channels.readFile,
    answer('Failed to read file', async (request) => {
      const path = await resolveRequestedPath(request);
      return ipcOk({ content: await readText(path), path });
    }),
  );
  registerIpcHandler(
    channels.resolvePath,
    answer('Failed to resolve path', async (request) => ipcOk({ path: await resolveRequestedPath(request) })),
  );
}

async function openFile(request: AskOf<'file:open'>): Promise<{ path: string; content: string }> {
  // The user may be shown any place; only reading one asks for a project's file.
  const path = request.reveal && !request.projectId ? request.path : await resolveRequestedPath(request);
  // Comes before any reading or showing, so it wins over `reveal` and works for a file that does
  // not exist.
  if (request.resolveOnly) return { path, content: '' };
  if (!request.reveal) {
    const read = async () => ({ path, content: await readText(path) });
    const isCanvas = request.projectId && baseNameOf(path) === 'canvas.json';
    // A project's canvas is read through `readCanvasToChange`, which gets the reading as a
    // function and not its result, so the file is not read before that call.
    return isCanvas ? readCanvasToChange(request.projectId!, read) : read();
  }
  // Must come before `reveal`, which makes a missing root folder and would otherwise bring back
  // that of a deleted project.
  if (request.projectId) await assertProjectFolder(request.projectId);
  await reveal(path, ['', '.'].includes(request.path));
  return { path, content: '' };
}

/**
 * Decodes by content instead of assuming UTF-8, so older Chinese texts are readable as well.
 */
const readText = async (path: string) => textOfBytes(await readRegularFile(path));

async function reveal(path: string, isRoot: boolean): Promise<void> {
  // Made first, so that a root that is still missing is then found as a folder and opened.
  if (isRoot) await makeFolder(path);
  const found = await stat(path).catch(() => undefined);
  // A path that cannot be examined counts as no folder and is handed to the file manager as a
  // file.
  await (found?.isDirectory() ? system.openPath(path) : system.showInFolder(path));
}

async function readDirectory(request: AskOf<'file:readDir'>): Promise<DirectoryEntry[]> {
  const { path, projectId, episodeId }: Partial<ProjectFile> = request;
  if (!projectId && !path) throw new Error('Directory path is required');
  // `episodeId` narrows the root to that episode; without a project it has no effect.
  const root = projectId
    ? await resolveProjectFilePath(projectId, '', episodeId)
    : await resolveRequestedPath({ path: path! });
  if (request.recursive) return flattenTree(await readDirectoryTree(root));
  // For a project this lists just `exports` below the root, while the recursive way above covers
  // the whole root. A path without a project is listed itself.
  return listDirectory(projectId ? resolveInWorkspace(root, 'exports') : root);
}
