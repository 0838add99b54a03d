import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { textOf } from '../../common/json';
import { resolveCanvasMediaFileName, resolveCanvasMediaOutput } from '../projects';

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
  const { outputDir, episodeId, buildAssetUrl } = await resolveCanvasMediaOutput({
    projectId: projectId ?? '',
    episodeId: text('episodeId'),
    mediaDir,
    targetRelativeDir: text('targetRelativeDir'),
  });
  return { file: join(outputDir, fileName), address: buildAssetUrl(fileName), episodeId };
}
