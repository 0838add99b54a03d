import { toSubAgentKey } from '../../../../common/pipeline';
import { cutText } from '../../../../common/text';
import { describeProject, getProjectContextFields } from '../../../instructions';
import { describePersona } from '../../../personas';
import { readProjectById, readVisualSpec } from '../../../projects';
import { describeCast } from '../../../series';
import { toWords } from '../../sessions/readUserWords';
import { describePictures } from '../describePictures';
import type { DelegationRun } from './DelegationRun';
import { describeSeries } from './describeSeries';

const MOST_WORDS = 2000;
/** Agents' instructions hold numbers for films of which nobody has said anything. */
const WISH_WINS = '用户点名的镜头数、段数和时长，优先于你说明里的默认值。';
const SAID_EARLIER =
  '用户早先说过的话。其中的规矩还算数（如“不要音乐”），后说的优先；当时吩咐的改动（如“删掉最后一个镜头”）已经做过，上面的任务没有写的就不要再做：';

/**
 * What every agent is told of the project and of the user's wish, whatever the orchestrator thinks to repeat. The rules of
 * the project's context are his alone.
 */
export async function buildProjectFacts(
  run: Pick<DelegationRun, 'projectId' | 'userMessage' | 'replyId' | 'readWords'>,
  { agentKey, runId }: { agentKey: string; runId: string },
): Promise<string> {
  const { projectId } = run;
  const project = await readProjectById(projectId);
  if (!project) return '';
  const fields = getProjectContextFields(project);
  const visualSpec = await readVisualSpec(projectId).catch(() => undefined);
  const isWriter = toSubAgentKey(agentKey) === 'viralWriter';
  return [
    '[项目事实]',
    fields.projectTopic && `项目主题：${fields.projectTopic}`,
    ...describeProject({ ...fields, visualSpec }),
    await describeCast(projectId).catch(() => undefined),
    isWriter && (await describeSeries(project, runId).catch(() => undefined)),
    await describePictures(projectId),
    describePersona(),
    ...(await tellWords(run)),
  ]
    .filter(Boolean)
    .join('\n');
}

/** The present message stays whole. What he has answered since belongs to it. */
async function tellWords({
  userMessage,
  replyId,
  readWords,
}: Pick<DelegationRun, 'userMessage' | 'replyId' | 'readWords'>): Promise<string[]> {
  const words = await readWords().catch(() => []);
  const present = toWords(userMessage);
  const list = (title: string, isListed: (one: (typeof words)[number]) => boolean) => {
    const lines = words.filter(isListed).map(({ text }) => `- ${text}`);
    return lines.length > 0 ? [title, ...lines] : [];
  };
  return [
    ...list(SAID_EARLIER, ({ text, messageId }) => messageId !== replyId && text !== present),
    ...(userMessage ? [WISH_WINS, `用户的原话：${cutText(userMessage, MOST_WORDS)}`] : []),
    ...list('他接着回答（后说的优先）：', ({ messageId }) => messageId === replyId),
  ];
}
