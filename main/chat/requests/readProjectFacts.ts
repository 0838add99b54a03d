import { episodeOf, type PlaceFields, placeAtWork } from '../../../common/project';
import { findEpisode, isSeriesWorkspace } from '../../../common/series';
import { resolveProjectAspectRatio } from '../../../common/visualSpec';
import { getProjectContextFields, type ProjectContextFields } from '../../instructions';
import { readProjectIfNotDeleted, readVisualSpec } from '../../projects';
import { translateMain } from '../../requests';
import { plansWholeSeries } from '../supervisor/runContext';

interface Words {
  message?: string;
  /** See `SupervisorTurn`. */
  continues?: string;
}

/** What an agent must know of the project; what the message says itself wins over the record. Throws for a deleted one. */
export async function readProjectFacts(message: ProjectContextFields & PlaceFields & Words) {
  const { projectId } = message;
  const project = await readProjectIfNotDeleted(projectId);
  if (!project) throw new Error(translateMain('chatRuns.projectMissing'));
  const isGone = isSeriesWorkspace(project) && !findEpisode(project, message.episodeId);
  // Whoever plans the whole series only had that episode open.
  if (message.episodeId && isGone && !plansWholeSeries(project, message.continues ?? message.message ?? ''))
    throw new Error(translateMain('chatRuns.episodeMissing'));
  const stored = getProjectContextFields(project);
  const projectType = message.projectType ?? stored.projectType;
  const seed = {
    projectType,
    aspectRatio: resolveProjectAspectRatio(project),
    tvcTone: project.tvcTone,
  };
  return {
    ...stored,
    episodeId: episodeOf(placeAtWork({ ...project, id: projectId }, isGone ? undefined : message.episodeId)),
    projectTopic: message.projectTopic || stored.projectTopic || 'Unknown',
    projectType,
    publishPlatform: message.publishPlatform ?? stored.publishPlatform,
    tvcBrief: projectType === 'tvc' ? stored.tvcBrief : undefined,
    // A broken one is told by the agents' own tool, with the way to mend it.
    visualSpec: await readVisualSpec(projectId, seed).catch(() => undefined),
  };
}
