import { toProjectAssetUrl } from '../../../common/assets';
import { nodeResult, readOpenCanvas } from '../../../common/canvas';
import { toSlashes } from '../../../common/paths';
import { wholeSeries } from '../../../common/project';
import { readTextIfThere } from '../../../platform/files';
import { fileOf } from '../record/placeFiles';
import { listProjectAssets } from './assetFiles';

/** How the program itself names the pictures that it makes: after their node, or their moment. */
const MADE = /^(?:node-|\d{13}-[0-9a-f]{8}-)/;
const MOST_PICTURES = 8;

/** The addresses of pictures that the user has put into the project, such as his product; the newest first. */
export async function listUploadedPictures(projectId: string): Promise<string[]> {
  const pictures = await listProjectAssets({ projectId, type: 'image' });
  const canvas = await readTextIfThere(fileOf(wholeSeries(projectId), 'canvas.json').absolutePath);
  // Agents give their nodes ids of their own, such as "cat", and pictures are named after them.
  const made = new Set(
    canvas ? readOpenCanvas(canvas).nodes.map(({ type, data }) => nodeResult(type, data)) : [],
  );
  return pictures
    .filter(({ name, path }) => /\/assets\/(?:images\/)?[^/]+$/.test(toSlashes(path)) && !MADE.test(name))
    .map((picture) => toProjectAssetUrl(projectId, picture))
    .filter((address) => !made.has(address))
    .slice(0, MOST_PICTURES);
}
