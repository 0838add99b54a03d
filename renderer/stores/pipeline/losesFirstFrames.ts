import { findMediaToMake, isNodeOf, pictureOf, readOpenCanvas } from '../../../common/canvas';
import { type Place, placeFields } from '../../../common/project';
import { saveOpenCanvas } from '../canvas/saveOpenCanvas';

/**
 * Whether films on a canvas would be made without the pictures that they should start from: the gateway fetches those
 * from the cloud storage of an account. Better known before the pictures are paid for.
 */
export async function losesFirstFrames(place: Place): Promise<boolean> {
  await saveOpenCanvas();
  const [storage, file] = await Promise.all([
    appBridge.oss.testConnection(),
    appBridge.file.open({ path: 'canvas.json', ...placeFields(place) }),
  ]);
  if (storage.success || !file.success) return false;
  const { nodes, edges } = readOpenCanvas(file.data.content ?? '');
  const { missing, outdated } = findMediaToMake({ nodes, edges });
  const toMake = new Set([...missing, ...outdated]);
  const isPicture = (id: string) => nodes.some((node) => node.id === id && pictureOf(node) !== undefined);
  const isOwnFile = (url: string) => url.trim() !== '' && !/^https?:/.test(url);
  return nodes.some(
    (node) =>
      isNodeOf(node, 'aiVideo') &&
      toMake.has(node.id) &&
      // Chosen in its panel, or brought by a link.
      (node.data.sourceImageUrls.some(isOwnFile) ||
        edges.some(({ source, target }) => target === node.id && isPicture(source))),
  );
}
