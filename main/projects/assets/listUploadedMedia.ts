import { type ProjectAsset, toProjectAssetUrl } from '../../../common/assets';
import { isOwnMedium, nodeResult } from '../../../common/canvas';
import { toSlashes } from '../../../common/paths';
import { REFERENCE_VIDEO_PATH } from '../newProject';
import { readCanvasIn } from '../record/readCanvasIn';
import { listCanvasFolders, listProjectAssets } from './assetFiles';

/**
 * How the program itself names media: after their node, their moment, the pieces they are made of, or their place in the
 * sound library.
 */
const MADE = /^(?:node-|\d{13}-[0-9a-f]{8}-|batch_|__tl-|sfx-)/;

/** The pictures, films and sounds that the user has put into the project, such as his product; the newest first. */
export async function listUploadedMedia(
  projectId: string,
): Promise<(Pick<ProjectAsset, 'name' | 'type'> & { address: string })[]> {
  const media = (await listProjectAssets({ projectId })).filter(isBrought);
  if (media.length === 0) return [];
  // Agents give their nodes ids of their own, such as "cat", and media are named after them.
  const canvases = await Promise.all((await listCanvasFolders(projectId)).map(readCanvasIn));
  const nodes = canvases.flatMap((canvas) => canvas.nodes);
  const made = new Set(nodes.map((node) => !isOwnMedium(node) && nodeResult(node.type, node.data)));
  return media
    .map((asset) => ({ name: asset.name, type: asset.type, address: toProjectAssetUrl(projectId, asset) }))
    .filter(({ address }) => !made.has(address));
}

function isBrought({ name, type, path }: ProjectAsset): boolean {
  const file = toSlashes(path);
  // A film whose pattern is followed is a stranger's.
  if (MADE.test(name) || file.endsWith(`/${REFERENCE_VIDEO_PATH}`)) return false;
  const isMedium = type === 'image' || type === 'video' || type === 'audio';
  return isMedium && /\/assets\/(?:(?:images|videos?|audio)\/)?[^/]+$/.test(file);
}
