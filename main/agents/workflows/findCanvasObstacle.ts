import { describeLeft } from '../../../common/canvas';
import { hasMedia, mediaToMake } from '../../../common/compositions';
import { episodeOf, type Place } from '../../../common/project';
import { readFilmState } from '../../compositions';
import { resolvePlanArtifactPath, tellPlanFault, validatePlanArtifactOnDisk } from '../../projects';
import { mainLanguage, translateMain } from '../../requests';

/** Why the media of a canvas cannot be made when the user wants them; nothing when they can. */
export async function findCanvasObstacle(place: Place): Promise<string | undefined> {
  const { projectId } = place;
  const options = { episodeIdHint: episodeOf(place) };
  const verdict = await validatePlanArtifactOnDisk(projectId, 'assetGraphBuilder', options);
  if (verdict.ok) return undefined;
  const { relativePath } = await resolvePlanArtifactPath(projectId, 'canvas.json', options);
  return tellPlanFault(verdict, relativePath);
}

/** Why a run would make nothing and cut nothing; nothing when it would. Even so it would ask its agents, who are paid. */
export async function findNothingToDo(place: Place): Promise<string | undefined> {
  const { step, media, needsNoMedia } = await readFilmState(place);
  if (mediaToMake(media) > 0 || step === 'behind') return undefined;
  if (step === 'none' && (needsNoMedia || hasMedia(media))) return undefined;
  const left = describeLeft(media.left, { translate: translateMain, language: mainLanguage() });
  return [translateMain('chatRuns.nothingToMake'), ...left].join('\n');
}
