import { hasShots, isMadeByRun } from '../../../common/canvas';
import { findPlace } from './placeFiles';
import { folderOf } from './projectPaths';
import { readCanvasIn } from './readCanvasIn';

/**
 * Whether a canvas holds media without a plan, such as the pages of a picture book: whoever talks with the user changes
 * them himself then.
 */
export async function holdsSingleMedia(projectId: string, episodeId?: string): Promise<boolean> {
  try {
    const canvas = await readCanvasIn(folderOf(await findPlace(projectId, episodeId)));
    return canvas.nodes.some(isMadeByRun) && !hasShots(canvas);
  } catch {
    // The episode has gone.
    return false;
  }
}
