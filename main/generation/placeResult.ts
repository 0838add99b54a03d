import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join, parse } from 'node:path';
import { nodeResult, readOpenCanvas } from '../../common/canvas';
import { textOf } from '../../common/json';
import { readTextIfThere } from '../../platform/files';
import {
  type CanvasMediaOutput,
  locateCanvas,
  resolveCanvasMediaFileName,
  resolveCanvasMediaOutput,
} from '../projects';

export interface ResultPlace {
  file: string;
  /** How others find it: its asset address, or its path when the task belongs to no project. */
  address: string;
  /** The episode it belongs to, if any. */
  episodeId?: string;
}

/**
 * Where the file that a task makes is kept: in its project, else in `destDir`. It is named after the task's node, so that
 * a node's new file takes the place of the last one.
 */
export async function placeResult(
  args: Record<string, unknown>,
  wanted: { mediaDir: string; extension: string; destDir?: string },
): Promise<ResultPlace> {
  const { mediaDir, extension, destDir } = wanted;
  const text = (name: string) => textOf(args[name]);
  const fileName =
    resolveCanvasMediaFileName({
      targetFileName: text('targetFileName'),
      nodeId: text('nodeId'),
      extension,
    }) ?? `${Date.now()}-${randomUUID()}.${extension}`;
  if (/[/\\]/.test(fileName) || ['.', '..'].includes(fileName)) throw new Error('Invalid asset path');

  const projectId = text('projectId');
  if (!projectId && destDir) {
    const file = join(destDir, fileName);
    return { file, address: file };
  }
  const output = await resolveCanvasMediaOutput({
    projectId: projectId ?? '',
    episodeId: text('episodeId'),
    mediaDir,
    targetRelativeDir: text('targetRelativeDir'),
  });
  const { outputDir, episodeId, buildAssetUrl } = output;
  const nodeId = text('targetFileName') ? undefined : text('nodeId');
  const name = nodeId
    ? await spareOthers(fileName, output, { projectId: projectId ?? '', nodeId })
    : fileName;
  return { file: join(outputDir, name), address: buildAssetUrl(name), episodeId };
}

/**
 * Agents may call a node "cat", and its user has a picture cat.png there: perhaps the very one that the node starts from.
 * A node replaces nothing but its own last result; else its file becomes "cat-2.png".
 */
async function spareOthers(
  fileName: string,
  { outputDir, episodeId, buildAssetUrl }: CanvasMediaOutput,
  { projectId, nodeId }: { projectId: string; nodeId: string },
): Promise<string> {
  // The studio's own ids: nobody's file is called so.
  if (nodeId.startsWith('node-')) return fileName;
  const canvas = await locateCanvas(projectId, episodeId)
    .then(({ absolutePath }) => readTextIfThere(absolutePath))
    .catch(() => undefined);
  const node = canvas ? readOpenCanvas(canvas).nodes.find(({ id }) => id === nodeId) : undefined;
  if (!node) return fileName;
  const own = nodeResult(node.type, node.data);
  const { name, ext } = parse(fileName);
  let free = fileName;
  for (let next = 2; existsSync(join(outputDir, free)) && buildAssetUrl(free) !== own; next += 1) {
    free = `${name}-${next}${ext}`;
  }
  return free;
}
