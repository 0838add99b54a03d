import { followFrame } from '../../../common/canvas';
import type { Place } from '../../../common/project';
import { nearestAspectRatio, resolveVideoSize } from '../../../common/visualSpec';
import { folderOf, readCanvasIn, readVisualSpec } from '../../projects';
import { readCut } from './readCut';

/**
 * For an editor: after the project's frame was changed, the page is laid out for the old one, whatever its media are. Nothing
 * while it fits, and of an episode that keeps the frame in which it was finished.
 */
export async function describeNewFrame(place: Place): Promise<string | undefined> {
  const cut = await readCut(place);
  const spec = await readVisualSpec(place.projectId).catch(() => undefined);
  const old = cut && nearestAspectRatio(cut.width, cut.height);
  if (!old || !spec || old === spec.aspectRatio) return undefined;
  if (place.scope === 'episode') {
    const canvas = await readCanvasIn(folderOf(place));
    if (followFrame(canvas, old, spec.aspectRatio).size > 0) return undefined;
  }
  const { width, height } = resolveVideoSize('720p', spec.aspectRatio);
  return `The project's frame is ${spec.aspectRatio} now (${width}×${height}), and the film page is still ${cut.width}×${cut.height}. Lay it out anew for this frame: the root, the pictures and the captions. Keep the cut as it is otherwise, and bring it up to date with the canvas.`;
}
