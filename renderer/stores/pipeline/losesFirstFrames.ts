import { nodeHasResult, pictureOf, readOpenCanvas } from '../../../common/canvas';
import { type Place, placeFields } from '../../../common/project';

/**
 * Whether films on a canvas would be made without the pictures that they should start from: the gateway fetches those
 * from the cloud storage of an account. Better known before the pictures are paid for.
 */
export async function losesFirstFrames(place: Place): Promise<boolean> {
  const [storage, file] = await Promise.all([
    appBridge.oss.testConnection(),
    appBridge.file.open({ path: 'canvas.json', ...placeFields(place) }),
  ]);
  if (storage.success || !file.success) return false;
  const { nodes, edges } = readOpenCanvas(file.data.content ?? '');
  const isPicture = (id: string) => nodes.some((node) => node.id === id && pictureOf(node) !== undefined);
  return nodes.some(
    ({ id, type, data }) =>
      type === 'aiVideo' &&
      !nodeHasResult(type, data) &&
      edges.some(({ source, target }) => target === id && isPicture(source)),
  );
}
