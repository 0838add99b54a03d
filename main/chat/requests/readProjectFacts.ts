import { resolveProjectAspectRatio } from '../../../common/visualSpec';
import { getProjectContextFields, type ProjectContextFields } from '../../instructions';
import { readProjectById, readVisualSpec } from '../../projects';

/** What an agent must know of the project; what the message says itself wins over the record. */
export async function readProjectFacts(message: ProjectContextFields & { projectId: string }) {
  const { projectId } = message;
  const project = await readProjectById(projectId);
  const stored = getProjectContextFields(project);
  const projectType = message.projectType ?? stored.projectType;
  const seed = project && {
    projectType,
    aspectRatio: resolveProjectAspectRatio(project),
    tvcTone: project.tvcTone,
  };
  return {
    projectTopic: message.projectTopic || stored.projectTopic || 'Unknown',
    projectType,
    publishPlatform: message.publishPlatform ?? stored.publishPlatform,
    aspectRatio: stored.aspectRatio,
    tvcBrief: projectType === 'tvc' ? stored.tvcBrief : undefined,
    pipelineKind: project?.pipelineKind,
    // A broken one is told by the agents' own tool, with the way to mend it.
    visualSpec: seed ? await readVisualSpec(projectId, seed).catch(() => undefined) : undefined,
  };
}
