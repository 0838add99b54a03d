import { collectCanvasNodes, isMadeByRun } from '../../../common/canvas';
import { baseNameOf } from '../../../common/paths';
import { wholeSeries } from '../../../common/project';
import { ARTICLE_STEP } from '../../../common/workflow';
import { readTextIfThere } from '../../../platform/files';
import { isHalfBuilt } from '../../canvas';
import { readCut } from '../../compositions';
import { fileOf, findPlace, folderOf, readCanvasIn, readProjectById } from '../../projects';
import { PLAN_CHAIN_COMPLETE_INSTRUCTION } from './delegation/texts';
import { collectPlanFileStatus, type PlanFileStatus } from './planFiles';
import { listPlanFilesBehind } from './planOrigins';
import { speaksOfGoingOn } from './runIntent';

export interface ResumePrompt {
  kind: 'nothing-planned' | 'missing-artifacts' | 'plan-complete-phase3';
  text: string;
}

/** A model may have said that all is done, without having done anything. */
const NOTHING_PLANNED = '影片的规划文件和画布都还没有；先前若说影片已完成，并不属实。';
const ARTICLE = `${ARTICLE_STEP}.md`;
const NOTHING_WRITTEN = `${ARTICLE} 还没有；先前若说文章已写好，并不属实。`;

/** What is known of a plan starts no work: the user's message says what is wanted. */
const USER_DECIDES =
  '以下只说明规划进度，做什么以用户的消息为准：用户提问、叫停或说先不继续时，直接回答，不要委派。';

/**
 * For a project whose planning has begun: where it stands, so that a new message does not start it all over. Who has
 * answered before, and has planned nothing, is told so.
 */
export async function buildResumePrompt(
  projectId: string,
  message: string,
  episodeId?: string,
  { hasAnswered = false } = {},
): Promise<ResumePrompt | undefined> {
  // An article has no plan: its text would seem to be a film that was broken off.
  if ((await readProjectById(projectId))?.pipelineKind === 'article') {
    const article =
      hasAnswered && (await readTextIfThere(fileOf(wholeSeries(projectId), ARTICLE).absolutePath));
    return article === undefined ? { kind: 'nothing-planned', text: NOTHING_WRITTEN } : undefined;
  }
  const nodes = await readNodes(projectId, episodeId);
  const files = withoutOwnMedia(await collectPlanFileStatus(projectId, episodeId), nodes);
  const listFiles = (wanted: PlanFileStatus[]) =>
    wanted.map(({ file, bytes }) => `${file} (${bytes}B)`).join('、');
  const present = files.filter(({ ok }) => ok);
  const begun = files.filter(({ isBegun }) => isBegun);
  const missing = files.filter(({ ok, isBegun }) => !ok && !isBegun);
  const goesOn = speaksOfGoingOn(message);
  if (present.length + begun.length === 0) {
    const isEmpty = hasAnswered && nodes.length === 0 && !(await hasCut(projectId, episodeId));
    return isEmpty ? { kind: 'nothing-planned', text: NOTHING_PLANNED } : undefined;
  }
  const hasHalfCanvas = goesOn && (await isHalfBuilt(projectId, episodeId).catch(() => false));
  if (present.length === files.length && !hasHalfCanvas) {
    const text = `[系统续跑] ${USER_DECIDES}\n${PLAN_CHAIN_COMPLETE_INSTRUCTION}`;
    return goesOn ? { kind: 'plan-complete-phase3', text } : undefined;
  }
  const behind = await listPlanFilesBehind(projectId, episodeId).catch((): string[] => []);
  const isBehind = ({ file, ok, primitive }: PlanFileStatus) =>
    ok && (behind.includes(baseNameOf(file)) || (hasHalfCanvas && primitive === 'assetGraphBuilder'));
  const next = files.find((file) => !file.ok || isBehind(file))!;
  const from = isBehind(next)
    ? `${next.primitive}（mode: incremental，${next.file} 还没有跟上前面的改动）`
    : next.primitive;
  const text = [
    '[系统续跑] 规划还没做完，部分产物已落盘。',
    USER_DECIDES,
    present.length > 0 && `已有文件: ${listFiles(present)}`,
    begun.length > 0 &&
      `已动笔但没写完的文件: ${listFiles(begun)}。可能是用户亲手写的：委派时系统会附上，在它的基础上写，不要推倒重写`,
    missing.length > 0 && `缺少文件: ${missing.map(({ file }) => file).join('、')}`,
    `需要继续时，请从 ${from} 开始，按 researcher → viralWriter → storyboardMaster → promptMaster → assetGraphBuilder 的顺序继续委派；只做到用户要求过的那一步为止，其余环节先问用户；默认跳过已完成环节，用户明确要求重做或更新某环节时，可重新委派并增量更新（prompt 写明 mode: incremental 或 mode: full）。编排 agent 不要自行使用浏览器工具，以免把网页快照带入上下文。`,
    !goesOn && '（用户新消息将在此基础上继续；也可回复「继续」明确表示续跑。）',
  ]
    .filter(Boolean)
    .join('\n');
  return { kind: 'missing-artifacts', text };
}

/** Media that were made one by one are no broken canvas of a film: that is missing only once all else is there. */
function withoutOwnMedia(files: PlanFileStatus[], nodes: { type?: string }[]): PlanFileStatus[] {
  const others = files.filter(({ primitive, ok }) => ok || primitive !== 'assetGraphBuilder');
  return nodes.some(isMadeByRun) && others.some(({ ok }) => !ok) ? others : files;
}

/** A film of the user's own photos and clips needs no plan. */
async function hasCut(projectId: string, episodeId?: string): Promise<boolean> {
  const place = await findPlace(projectId, episodeId).catch(() => undefined);
  return place !== undefined && (await readCut(place)) !== undefined;
}

async function readNodes(projectId: string, episodeId?: string) {
  try {
    return collectCanvasNodes((await readCanvasIn(folderOf(await findPlace(projectId, episodeId)))).nodes);
  } catch {
    // The episode has gone, or the canvas can't be read: that is told elsewhere.
    return [];
  }
}
