import { describeProject, getProjectContextFields } from '../../../instructions';
import { readProjectById, readVisualSpec } from '../../../projects';
import type { DelegationRun } from './DelegationRun';

const MOST_WORDS = 2000;

/**
 * What every agent is told of the project and of the user's wish, whatever the orchestrator thinks to repeat. The rules of
 * the project's context are his alone.
 */
export async function buildProjectFacts({
  projectId,
  userMessage,
}: Pick<DelegationRun, 'projectId' | 'userMessage'>): Promise<string> {
  const project = await readProjectById(projectId);
  if (!project) return '';
  const fields = getProjectContextFields(project);
  const visualSpec = await readVisualSpec(projectId).catch(() => undefined);
  return [
    '[项目事实]',
    ...(fields.projectTopic ? [`项目主题：${fields.projectTopic}`] : []),
    ...describeProject({ ...fields, visualSpec }),
    ...(userMessage ? [`用户的原话：${userMessage.slice(0, MOST_WORDS)}`] : []),
  ].join('\n');
}
