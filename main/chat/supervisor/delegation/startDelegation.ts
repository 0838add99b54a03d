import { parseCanvasDocument } from '../../../../common/canvas';
import { buildRunningMilestone } from '../../../../common/chat';
import { messageOf } from '../../../../common/errors';
import {
  isBegunDocument,
  MAX_DELEGATIONS_PER_RUN,
  SUB_AGENT_MAX_STEPS,
  toSubAgentKey,
} from '../../../../common/pipeline';
import { awaitsAdaptation, findEpisode } from '../../../../common/series';
import {
  buildPlanArtifactOutputFormat,
  getPlanArtifactSpec,
  isPlanPrimitive,
  type PlanPrimitiveId,
} from '../../../../common/storyboard';
import type { DelegationHooks } from '../../../../platform/agents';
import { listUserWords } from '../../../canvas';
import { beginCut } from '../../../compositions';
import { describeEpisode, listMeantEpisodes, refuseOtherEpisodes } from '../../../instructions';
import {
  findPlace,
  readPlanArtifact,
  readProjectById,
  readProjectTypeAndAspectRatio,
  validatePlanStep,
} from '../../../projects';
import { sha256Of } from '../../../tools';
import { describeUserWords } from '../planOrigins';
import { buildProjectFacts } from './buildProjectFacts';
import { describeMedia, describeNewerShots, describePage } from './canvasNotes';
import {
  type BegunDelegation,
  changesOf,
  type DelegationRun,
  isInChain,
  reopenStep,
  SERIES_WRITERS,
} from './DelegationRun';
import { describeSources } from './describeSources';
import { readFilmPage } from './readFilmPage';
import {
  ADAPTATION_GATE,
  buildBegunBlock,
  buildDelegationRetryPrompt,
  buildIncrementalBlock,
  buildPlanOrderGateMessage,
  buildWholeSeriesRefusal,
  KEEP_USER_WORDS,
  RUN_STOPPED,
} from './texts';

type Request = Parameters<NonNullable<DelegationHooks['onStart']>>[0];
type Verdict = Awaited<ReturnType<NonNullable<DelegationHooks['onStart']>>>;

/** Enough for a change to a file that is good already. */
const INCREMENTAL_MAX_STEPS = 12;
/** How often the orchestrator may have one finished step changed in one run. */
const MOST_REOPENINGS = 2;
const MODE = /mode\s*[:：]\s*(incremental|full)\b/i;

const isRedone = (prompt: string) => MODE.exec(prompt)?.[1]?.toLowerCase() === 'full';
const refuse = (reason: string): Verdict => ({ proceed: false, reason });

/** Decides whether an agent may be given work, and completes what it is told. */
export async function startDelegation(run: DelegationRun, request: Request): Promise<Verdict> {
  if (run.signal.aborted) return refuse(`${RUN_STOPPED}，请立即结束。`);
  run.attempts += 1;
  if (run.attempts > MAX_DELEGATIONS_PER_RUN) return refuse('已达到最大迭代次数，请总结当前结果。');

  await leaveDroppedEpisode(run);
  const key = toSubAgentKey(request.agentKey);
  const step = isPlanPrimitive(key) ? key : undefined;
  const facts = await readFacts(run, key);
  const refusal =
    checkEpisode(run, key, request.prompt) ??
    (await checkWholeSeries(run, key)) ??
    (step && isBound(run, step) ? enterChain(run, step, request.prompt) : undefined);
  if (refusal) return refuse(refusal);
  run.isOnHold = false;

  const { content, isGood } = facts;
  const film = key === 'videoEditor' && {
    keepCut: await beginCut(await findPlace(run.projectId, run.episodeId)),
    page: await readFilmPage(run),
  };
  const canvas = key === 'assetGraphBuilder' ? parseCanvasDocument(content ?? '') : undefined;
  const userWords = canvas && (await listUserWords(run.projectId, run.episodeId).catch(() => []));
  beginDelegation(run, request, {
    ...(isGood && content && { goodFileHash: sha256Of(content) }),
    ...(canvas && userWords && { canvas: { nodes: canvas.nodes, userWords } }),
    ...film,
  });
  const { prompt, maxSteps } = instruct(run, key, request.prompt, facts);
  const isChanged = isGood && !isRedone(request.prompt);
  const own = step && isInChain(run, step) && (await describeUserWords(run.projectId, run.episodeId));
  return {
    proceed: true,
    maxSteps,
    prompt: [
      prompt,
      await buildProjectFacts(run, request),
      run.episodeId && describeEpisode(run.episodeId, await readProjectById(run.projectId)),
      own && `${own}\n${KEEP_USER_WORDS}`,
      isChanged && step && isInChain(run, step) && (await describeNewerShots(run, step)),
      !isChanged && step && isBound(run, step) && (await describeSources(run, step)),
      film && (await describeMedia(run)),
      film && (await describePage(run, request.runId, film.page)),
    ]
      .filter(Boolean)
      .join('\n\n'),
  };
}

/** The user has shortened the series in this very run: what is left to do concerns the whole of it. */
async function leaveDroppedEpisode(run: DelegationRun): Promise<void> {
  const project = run.episodeId && (await readProjectById(run.projectId));
  if (!project || findEpisode(project, run.episodeId)) return;
  run.episodeId = undefined;
  run.isWholeSeries = true;
}

/** Whether the order of planning holds for the step in this run. */
function isBound(run: DelegationRun, step: PlanPrimitiveId): boolean {
  return isInChain(run, step) && !run.isWholeSeries;
}

interface StepFacts {
  /** Agents that write no plan file have none. */
  fileName?: string;
  content?: string;
  isGood: boolean;
  /** What is wrong with it, if it isn't. */
  fault: string;
  outputFormat: string;
}

async function readFacts({ projectId, episodeId }: DelegationRun, key: string): Promise<StepFacts> {
  const options = { episodeIdHint: episodeId };
  const { projectType } = await readProjectTypeAndAspectRatio(projectId);
  const fileName = getPlanArtifactSpec(key)?.fileName;
  const verdict = await validatePlanStep(projectId, key, options);
  return {
    fileName,
    content: fileName && (await readPlanArtifact(projectId, fileName, options)).content,
    isGood: verdict.ok,
    fault: verdict.ok ? '' : verdict.feedback,
    outputFormat: buildPlanArtifactOutputFormat(key, projectType),
  };
}

/** What the agent is told, and how many steps it has. */
function instruct(run: DelegationRun, key: string, prompt: string, facts: StepFacts) {
  const { fileName, content = '', isGood, fault, outputFormat } = facts;
  const whole = { maxSteps: SUB_AGENT_MAX_STEPS };
  // To edit a film or to write a text is a whole piece of work each time.
  if (!fileName || (run.isWholeSeries && SERIES_WRITERS.includes(key))) return { ...whole, prompt };
  const retry = isPlanPrimitive(key) ? run.retries.get(key) : undefined;
  if (retry) {
    const saved = { fileName, savedContent: content };
    return { ...whole, prompt: buildDelegationRetryPrompt({ prompt, ...retry, ...saved, outputFormat }) };
  }
  if (isGood && !isRedone(prompt)) {
    return { prompt: prompt + buildIncrementalBlock(fileName, content), maxSteps: INCREMENTAL_MAX_STEPS };
  }
  const isBegun = !isGood && fileName !== 'canvas.json' && isBegunDocument(content);
  return {
    ...whole,
    prompt: prompt + (isBegun ? buildBegunBlock(fileName, content, fault) : '') + outputFormat,
  };
}

/**
 * What is meant for another episode would be written over the work in this one. Research is done for the whole series, and
 * a run without an episode changes none.
 */
function checkEpisode({ episodeId }: DelegationRun, key: string, prompt: string): string | undefined {
  if (!episodeId || key === 'researcher') return undefined;
  const meant = listMeantEpisodes(prompt);
  return meant.length === 0 || meant.includes(episodeId) ? undefined : refuseOtherEpisodes(episodeId, meant);
}

/** A series made from source material is planned only once the user has decided how to adapt it. */
async function checkWholeSeries(run: DelegationRun, key: string): Promise<string | undefined> {
  if (!run.isWholeSeries) return undefined;
  if (key === 'storyboardMaster' || key === 'assetGraphBuilder') return buildWholeSeriesRefusal(key);
  if (!SERIES_WRITERS.includes(key)) return undefined;
  const project = await readProjectById(run.projectId);
  return awaitsAdaptation(project?.shortDramaProfile) ? ADAPTATION_GATE : undefined;
}

/** Starts the step in the plan, or says why it may not start. A finished step is reopened when that is wanted. */
function enterChain(run: DelegationRun, step: PlanPrimitiveId, prompt: string): string | undefined {
  const { plan } = run;
  let verdict = plan.canStart(step);
  if (!verdict.allowed && verdict.reason !== 'run aborted' && mayReopen(run, step, prompt)) {
    reopenStep(run, step);
    changesOf(run, step).reopened += 1;
    verdict = plan.canStart(step);
  }
  if (!verdict.allowed) {
    if (verdict.reason === 'plan chain complete') run.summaryDue = true;
    const isOld = plan.stage(step).status === 'baseline_validated';
    return buildPlanOrderGateMessage(
      step,
      verdict,
      plan.isSettled(step) ? (isOld ? 'before' : 'now') : undefined,
      run.hasSingleMedia,
    );
  }
  try {
    plan.markStarted(step);
    return undefined;
  } catch (error) {
    return `无法启动规划委派：${messageOf(error)}`;
  }
}

function mayReopen(run: DelegationRun, step: PlanPrimitiveId, prompt: string): boolean {
  if (!run.plan.isSettled(step) || changesOf(run, step).reopened >= MOST_REOPENINGS) return false;
  return MODE.test(prompt) || run.mentionedAgents.has(step);
}

/** Opens a delegation everywhere it is seen. */
export function beginDelegation(
  run: DelegationRun,
  { agentKey, toolCallId, runId }: Omit<Request, 'prompt'>,
  begun: Omit<BegunDelegation, 'agentKey'>,
): void {
  run.begun.set(toolCallId, { agentKey, ...begun });
  run.tracker.onDelegationStart(agentKey);
  run.bridge.open({ agentKey, toolCallId, runId });
  run.setActiveAgent(agentKey);
  run.tell(runId, { agentId: agentKey, status: 'start' });
  run.showMilestone(buildRunningMilestone(agentKey));
}

/** A delegation that waited for the user goes on. What an earlier process began is opened here anew. */
export function resumeDelegation(
  run: DelegationRun,
  request: Omit<Request, 'prompt'> & { restored: boolean },
): void {
  if (!request.restored) return;
  const key = toSubAgentKey(request.agentKey);
  if (isPlanPrimitive(key) && isBound(run, key)) run.plan.restoreRunning(key);
  beginDelegation(run, request, {});
}
