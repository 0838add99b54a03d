import { describeLeft, parseCanvasDocument } from '../../../common/canvas';
import { mediaToMake } from '../../../common/compositions';
import { episodeOf, type Place } from '../../../common/project';
import { readFilmState } from '../../compositions';
import { readPlanArtifact, validatePlanArtifactOnDisk } from '../../projects';
import { mainLanguage, translateMain } from '../../requests';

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

/** Why a run would make nothing and cut nothing; nothing when it would. Even so it would ask its agents, who are paid. */
export async function findNothingToDo(place: Place): Promise<string | undefined> {
  const { step, media, needsNoMedia } = await readFilmState(place);
  if (mediaToMake(media) > 0 || step === 'behind') return undefined;
  const isBare = !needsNoMedia && media.total > 0 && media.total === media.left.length;
  if (step === 'none' && !isBare) return undefined;
  const left = describeLeft(media.left, { translate: translateMain, language: mainLanguage() });
  return [translateMain('chatRuns.nothingToMake'), ...left].join('\n');
}
