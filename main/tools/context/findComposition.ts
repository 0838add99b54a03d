import { isSeriesWorkspace, resolveRoutableEpisodeId } from '../../../common/series';
import type { ToolContext } from '../../../platform/agents';
import { resolveZeravuraruToolContext } from '../../compositions';
import { getProjectsDir } from '../../folders';
import { readProjectById } from '../../projects';
import { getContextEpisodeId, getContextProjectId } from './projectContext';

/**
 * The composition that a call means: in a series that of the named episode, else of the run's, else of the one that the
 * series shows. Answers nothing for an unknown project; throws for an unknown episode unless another one may take its
 * place.
 */
export async function findComposition(
  { projectId, episodeId }: { projectId: string; episodeId?: string },
  context: ToolContext,
  { acceptsOtherEpisode = false } = {},
) {
  const project = await readProjectById(projectId);
  if (!project) return undefined;
  const ofRun = getContextProjectId(context) === projectId ? getContextEpisodeId(context) : undefined;
  const requested = episodeId ?? ofRun;
  const isFree = acceptsOtherEpisode && isSeriesWorkspace(project);
  const episode = isFree ? resolveRoutableEpisodeId(project, requested) : requested;
  if (isFree && !episode) throw new Error('seriesMode=multi 项目需要有效 episodeId');
  return { project, ...resolveZeravuraruToolContext(project, projectId, getProjectsDir(), episode) };
}
