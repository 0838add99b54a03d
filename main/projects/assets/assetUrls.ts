import { stat } from 'node:fs/promises';
import { basename, isAbsolute, relative } from 'node:path';
import {
  assetSegmentsToRelativePath,
  buildAssetUrl,
  buildProjectAssetUrl,
  isProjectSlug,
} from '../../../common/assets';
import { decodeAddress, toSlashes } from '../../../common/paths';
import { episodeOf, wholeSeries } from '../../../common/project';
import { resolveInside } from '../../../platform/files';
import { translateMain } from '../../requests';
import { findPlace } from '../record/placeFiles';
import {
  assertSafeProjectId,
  folderOf,
  getProjectDir,
  resolveInWorkspace,
  resolveSafePath,
} from '../record/projectPaths';

/** The parts of an `asset://` or `projectfile://` address, its path still encoded; nothing for any other text. */
export function splitProjectAddress(address: string) {
  const match = /^(asset|projectfile):\/\/([^/?#]*)\/?([^?#]*)/.exec(address);
  if (!match) return undefined;
  const [, scheme, host = '', path = ''] = match;
  return { scheme, projectId: decodeAddress(host), path };
}

/**
 * The file behind an `asset://` or `projectfile://` address, which must exist and lie in its project,
 * links followed. Any other text, such as a path or a web address, is given back as it is.
 */
export async function resolveAssetUrlToPath(address: string): Promise<string> {
  const parts = splitProjectAddress(address);
  if (!parts) return address;
  const { scheme, projectId, path } = parts;
  if (!isProjectSlug(projectId)) throw new Error('Invalid project slug');

  if (scheme === 'projectfile') {
    const filePath = decodeAddress(path);
    if (filePath === '') throw new Error('Invalid project file path');
    const file = resolveSafePath(projectId, filePath);
    if (!(await isFile(file))) throw new Error('File must be a file');
    return file;
  }
  const file = assetUrlToProjectFilePath(address);
  if (!(await isFile(file))) throw new Error('Asset must be a file');
  return file;
}

/** A medium that was deleted is missed in nodes, panels and tasks: there the user knows it by its name. */
async function isFile(path: string): Promise<boolean> {
  const found = await stat(path).catch((cause: NodeJS.ErrnoException) => {
    if (cause.code !== 'ENOENT') throw cause;
    throw new Error(translateMain('chat.fileNotFound', { path: basename(path) }), { cause });
  });
  return found.isFile();
}

/** Where the file of an `asset://` address lies in its project, whether it exists or not. Any other text is refused. */
export function assetUrlToProjectFilePath(assetUrl: string): string {
  const { scheme, projectId = '', path = '' } = splitProjectAddress(assetUrl) ?? {};
  if (scheme !== 'asset') throw new Error('Invalid asset URL scheme');
  assertSafeProjectId(projectId);
  const segments = path.split('/').filter((segment) => segment !== '');
  const inProject = assetSegmentsToRelativePath(segments.map(decodeAddress));
  return resolveInWorkspace(getProjectDir(projectId), inProject);
}

/** Where a generated file goes, and how its address is made. */
export interface CanvasMediaOutput {
  outputDir: string;
  /** The episode the file belongs to, if any. */
  episodeId?: string;
  buildAssetUrl(fileName: string): string;
}

export async function resolveCanvasMediaOutput(target: {
  projectId: string;
  episodeId?: string;
  mediaDir: string;
  /** A folder below the project's assets in place of `mediaDir`, such as "anchors/characters". */
  targetRelativeDir?: string;
}): Promise<CanvasMediaOutput> {
  const { projectId, mediaDir } = target;
  assertSafeProjectId(projectId);
  const relativeDir = target.targetRelativeDir?.trim().replace(/^\/+|\/+$/g, '');
  if (relativeDir) {
    const segments = relativeDir.split('/');
    if (segments.some((segment) => ['', '.', '..'].includes(segment) || segment.includes('\\'))) {
      throw new Error('Invalid asset path');
    }
    return {
      outputDir: resolveInWorkspace(getProjectDir(projectId), 'assets', ...segments),
      buildAssetUrl: (fileName) => buildAssetUrl(projectId, [...segments, fileName]),
    };
  }
  // Jobs for no node name no episode: what they make belongs to the whole project.
  const place = target.episodeId ? await findPlace(projectId, target.episodeId) : wholeSeries(projectId);
  const episodeId = episodeOf(place);
  return {
    outputDir: resolveInWorkspace(folderOf(place), 'assets', mediaDir),
    ...(episodeId && { episodeId }),
    buildAssetUrl: (fileName) => buildProjectAssetUrl({ projectId, mediaDir, fileName, episodeId }),
  };
}

/** The name a generated file is asked to have; nothing when the caller makes up its own. */
export function resolveCanvasMediaFileName(wish: {
  targetFileName?: string;
  nodeId?: string;
  extension: string;
}): string | undefined {
  const nodeId = wish.nodeId?.trim();
  const fromNode = nodeId ? `${nodeId}.${wish.extension.trim().replace(/^\./, '')}` : undefined;
  // Agents make up ids and names, and Windows refuses these signs: after the medium has been paid for.
  return (wish.targetFileName?.trim() || fromNode)?.replace(/[<>:"|?*]/g, '-');
}

/** A sound file for analysis: an address of this project, or a path; it must lie in the workspace. */
export async function resolveAudioInputPath(input: {
  projectId: string;
  workspaceRoot: string;
  audioPath: string;
}): Promise<{ absolutePath: string; workspaceRelativePath: string }> {
  const { projectId, workspaceRoot, audioPath } = input;
  const absolutePath = await locateAudio(projectId, audioPath);
  const isFile = await stat(absolutePath).then(
    (found) => found.isFile(),
    () => false,
  );
  if (!isFile) throw new Error(`Audio path is not a file: ${audioPath}`);
  if (!resolveInside(workspaceRoot, absolutePath)) {
    throw new Error(`Audio path escapes workspace: ${absolutePath}`);
  }
  return { absolutePath, workspaceRelativePath: toSlashes(relative(workspaceRoot, absolutePath)) };
}

async function locateAudio(projectId: string, audioPath: string): Promise<string> {
  const address = splitProjectAddress(audioPath);
  if (!address) return isAbsolute(audioPath) ? audioPath : resolveSafePath(projectId, audioPath);
  if (address.projectId !== projectId) {
    throw new Error(`asset URL project mismatch: expected ${projectId}, got ${address.projectId}`);
  }
  return resolveAssetUrlToPath(audioPath);
}
