import { toSubAgentKey } from '../../../../common/pipeline';
import { resolveAvailableSkillId } from '../../../../common/skills';
import { cutWithMark } from '../../../../common/text';
import { describeProject, getProjectContextFields } from '../../../instructions';
import { describePersona } from '../../../personas';
import { readProjectById, readVisualSpec } from '../../../projects';
import { describeCast } from '../../../series';
import { listSkillDocs } from '../../../skills';
import { toWords } from '../../sessions/readUserWords';
import { describePictures } from '../describePictures';
import type { DelegationRun } from './DelegationRun';
import { describeSeries } from './describeSeries';

const MOST_WORDS = 2000;
const MOST_OF_SKILL = 200;
/** Agents' instructions hold numbers for films of which nobody has said anything. */
const WISH_WINS = '用户点名的镜头数、段数和时长，优先于你说明里的默认值。';
const SAID_EARLIER =
  '用户早先说过的话。其中的规矩还算数（如“不要音乐”），后说的优先；价格、名称、日期和数据以他说的为准，不照旧文档；当时吩咐的改动（如“删掉最后一个镜头”）已经做过，上面的任务没有写的就不要再做：';

/**
 * What every agent is told of the project and of the user's wish, whatever the orchestrator thinks to repeat. The rules of
 * the project's context are his alone.
 */
export async function buildProjectFacts(
  run: Pick<DelegationRun, 'projectId' | 'activeSkills' | 'userMessage' | 'replyId' | 'readWords'>,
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
    ...(await describeSkills(run.activeSkills)),
    ...(await tellWords(run)),
  ]
    .filter(Boolean)
    .join('\n');
}

/** A skill may hold rules for one agent alone, such as the house style for scripts: each sees by itself. */
async function describeSkills(ids: readonly string[]): Promise<string[]> {
  if (ids.length === 0) return [];
  const { builtin, user } = await listSkillDocs();
  const docs = [...builtin, ...user];
  const installed = docs.map(({ id }) => id);
  const active = new Set(ids.map((id) => resolveAvailableSkillId(id, installed)));
  return docs
    .filter(({ id }) => active.has(id))
    .map(
      ({ id, name, description }) =>
        `用户激活的 skill：${name}（${cutWithMark(description, MOST_OF_SKILL)}）。与你的任务有关就先 load_skill "${id}"`,
    );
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
    ...(userMessage ? [WISH_WINS, `用户的原话：${cutWithMark(userMessage, MOST_WORDS)}`] : []),
    ...list('他接着回答（后说的优先）：', ({ messageId }) => messageId === replyId),
  ];
}
