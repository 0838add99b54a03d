import { episodeOf, placeOf } from '../../../common/project';
import type { ToolContext } from '../../../platform/agents';
import { folderOf, readProjectById } from '../../projects';
import { getContextEpisodeId, getContextProjectId } from './projectContext';

/**
 * The composition that a call means: in a series that of the named episode, else of the run's, else of the one at work.
 * Answers nothing for an unknown project; throws for an unknown episode.
 */
export async function findComposition(
  { projectId, episodeId }: { projectId: string; episodeId?: string },
  context: ToolContext,
) {
  const project = await readProjectById(projectId);
  if (!project) return undefined;
  const ofRun = getContextProjectId(context) === projectId ? getContextEpisodeId(context) : undefined;
  const place = placeOf({ ...project, id: projectId }, episodeId?.trim() || ofRun);
  return { project, place, projectId, episodeId: episodeOf(place), workspaceRoot: folderOf(place) };
}
