import { describeProject, getProjectContextFields } from '../../../instructions';
import { listUploadedPictures, readProjectById, readVisualSpec } from '../../../projects';
import { describeCast } from '../../../series';
import type { DelegationRun } from './DelegationRun';

const MOST_WORDS = 2000;
/** No agent sees a picture, and one that guesses asks for another product beside the uploaded one. */
const UNSEEN = '你看不到，外观写“与参考图完全一致”，不要另画';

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
  const pictures = await listUploadedPictures(projectId).catch(() => []);
  const cast = await describeCast(projectId).catch(() => undefined);
  return [
    '[项目事实]',
    ...(fields.projectTopic ? [`项目主题：${fields.projectTopic}`] : []),
    ...describeProject({ ...fields, visualSpec }),
    ...(cast ? [cast] : []),
    ...(pictures.length > 0 ? [`用户上传的图片（${UNSEEN}）：${pictures.join(' ')}`] : []),
    ...(userMessage ? [`用户的原话：${userMessage.slice(0, MOST_WORDS)}`] : []),
  ].join('\n');
}
