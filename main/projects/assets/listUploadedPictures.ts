import { toProjectAssetUrl } from '../../../common/assets';
import { toSlashes } from '../../../common/paths';
import { listProjectAssets } from './assetFiles';

/** How the program itself names the pictures that it makes: after their node, or their moment. */
const MADE = /^(?:node-|\d{13}-[0-9a-f]{8}-)/;
const MOST_PICTURES = 8;

/** The addresses of pictures that the user has put into the project, such as his product; the newest first. */
export async function listUploadedPictures(projectId: string): Promise<string[]> {
  const pictures = await listProjectAssets({ projectId, type: 'image' });
  return pictures
    .filter(({ name, path }) => /\/assets\/(?:images\/)?[^/]+$/.test(toSlashes(path)) && !MADE.test(name))
    .slice(0, MOST_PICTURES)
    .map((picture) => toProjectAssetUrl(projectId, picture));
}
