import { parseCanvasDocument } from '../../../common/canvas';
import { episodeOf, type Place } from '../../../common/project';
import { readPlanArtifact, validatePlanArtifactOnDisk } from '../../projects';
import { translateMain } from '../../requests';

/** Why the media of a canvas cannot be made when the user wants them; nothing when they can. */
export async function findCanvasObstacle(place: Place): Promise<string | undefined> {
  const { projectId } = place;
  const options = { episodeIdHint: episodeOf(place) };
  const verdict = await validatePlanArtifactOnDisk(projectId, 'assetGraphBuilder', options);
  if (verdict.ok) return undefined;
  const { content = '' } = await readPlanArtifact(projectId, 'canvas.json', options);
  if (parseCanvasDocument(content)) return translateMain('chatRuns.canvasFaulty');
  return verdict.feedback || translateMain('chatRuns.canvasNotReady');
}
