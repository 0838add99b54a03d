import { findMediaToMake, readOpenCanvas } from '../../../common/canvas';
import { type Place, placeFields } from '../../../common/project';
import { saveOpenCanvas } from '../canvas/saveOpenCanvas';

/** What they are made from reaches their models through the cloud storage of an account alone. */
const NEED_STORAGE = ['digitalHuman', 'aiVoiceClone'];

/**
 * Whether some media of a canvas could not be made for want of cloud storage. Better known before the pictures and voices
 * for them are paid for.
 */
export async function lacksStorage(place: Place): Promise<boolean> {
  await saveOpenCanvas();
  const [storage, file] = await Promise.all([
    appBridge.oss.testConnection(),
    appBridge.file.open({ path: 'canvas.json', ...placeFields(place) }),
  ]);
  if (storage.success || !file.success) return false;
  const canvas = readOpenCanvas(file.data.content ?? '');
  const { missing, outdated } = findMediaToMake(canvas);
  const toMake = new Set([...missing, ...outdated]);
  return canvas.nodes.some(({ id, type }) => NEED_STORAGE.includes(type) && toMake.has(id));
}
