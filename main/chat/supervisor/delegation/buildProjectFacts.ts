import { describeProject, getProjectContextFields } from '../../../instructions';
import { readProjectById, readVisualSpec } from '../../../projects';
import { describeCast } from '../../../series';
import { describePictures } from '../describePictures';
import type { DelegationRun } from './DelegationRun';

const MOST_WORDS = 2000;
/** Agents' instructions hold numbers for films of which nobody has said anything. */
const WISH_WINS = '用户点名的镜头数、段数和时长，优先于你说明里的默认值。';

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
  const pictures = await describePictures(projectId);
  const cast = await describeCast(projectId).catch(() => undefined);
  return [
    '[项目事实]',
    ...(fields.projectTopic ? [`项目主题：${fields.projectTopic}`] : []),
    ...describeProject({ ...fields, visualSpec }),
    ...(cast ? [cast] : []),
    ...(pictures ? [pictures] : []),
    ...(userMessage ? [WISH_WINS, `用户的原话：${userMessage.slice(0, MOST_WORDS)}`] : []),
  ].join('\n');
}
