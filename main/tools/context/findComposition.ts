import { episodeOf, placeOf } from '../../../common/project';
import type { ToolContext } from '../../../platform/agents';
import { folderOf, readProjectById } from '../../projects';
import { getContextEpisodeId, getContextProjectId } from './projectContext';

/**
 * The composition that a call means: in a series that of the named episode, else of the run's, else of the one at work.
 * Answers nothing for an unknown project; throws for an unknown episode, and for another one than the run's, in which its
 * agents may only read.
 */
export async function findComposition(
  { projectId, episodeId }: { projectId: string; episodeId?: string },
  context: ToolContext,
  { isRead = false } = {},
) {
  const project = await readProjectById(projectId);
  if (!project) return undefined;
  const ofRun = getContextProjectId(context) === projectId ? getContextEpisodeId(context) : undefined;
  const wanted = episodeId?.trim() || ofRun;
  const place = placeOf({ ...project, id: projectId }, wanted);
  if (ofRun && wanted !== ofRun && !isRead) {
    throw new Error(`这次任务是 ${ofRun}，不能改 ${wanted} 的影片：${wanted} 要由用户打开那一集再说。`);
  }
  return { project, place, projectId, episodeId: episodeOf(place), workspaceRoot: folderOf(place) };
}
