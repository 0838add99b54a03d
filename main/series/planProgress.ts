import {
  EPISODE_PLAN_FILES,
  type EpisodePlanProgress,
  PLAN_FILE_PRIMITIVES,
  summarizePlanFileStatus,
} from '../../common/storyboard';
import { validatePlanArtifactOnDisk } from '../projects';
import { requireSeriesProject } from './requireSeriesProject';

/** By episode id: which plan files pass the check that their planning step must pass. */
export async function getEpisodesPlanProgress(
  projectId: string,
): Promise<Record<string, EpisodePlanProgress>> {
  const { episodes = [] } = await requireSeriesProject(projectId);
  const progress = episodes.map(async ({ id }) => [id, await getEpisodePlanProgress(projectId, id)] as const);
  return Object.fromEntries(await Promise.all(progress));
}

async function getEpisodePlanProgress(projectId: string, episodeId: string): Promise<EpisodePlanProgress> {
  const verdicts = EPISODE_PLAN_FILES.map(async (name) => {
    const primitive = PLAN_FILE_PRIMITIVES[name];
    const { ok } = await validatePlanArtifactOnDisk(projectId, primitive, { episodeIdHint: episodeId });
    return [name, ok] as const;
  });
  return summarizePlanFileStatus(Object.fromEntries(await Promise.all(verdicts)));
}
