import { parseCanvasDocument } from '../../../../common/canvas';
import { buildRunningMilestone } from '../../../../common/chat';
import { messageOf } from '../../../../common/errors';
import { MAX_DELEGATIONS_PER_RUN, toSubAgentKey } from '../../../../common/pipeline';
import { awaitsAdaptation, findEpisode } from '../../../../common/series';
import { isPlanPrimitive, type PlanPrimitiveId } from '../../../../common/storyboard';
import type { DelegationHooks } from '../../../../platform/agents';
import { listUserWords } from '../../../canvas';
import { beginCut } from '../../../compositions';
import {
  describeEpisode,
  isForWholeSeries,
  listMeantEpisodes,
  refuseOtherEpisodes,
} from '../../../instructions';
import { findPlace, readProjectById } from '../../../projects';
import { keepBriefedFiles, sha256Of } from '../../../tools';
import { describeUserWords, readKnownFiles } from '../planOrigins';
import { askForOpenApprovals } from './askForOpenApprovals';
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
import { instruct, isRedone, MODE, readFacts } from './instruct';
import { readFilmPage } from './readFilmPage';
import {
  ADAPTATION_GATE,
  buildPlanOrderGateMessage,
  buildWholeSeriesRefusal,
  KEEP_USER_WORDS,
  RUN_STOPPED,
} from './texts';

type Request = Parameters<NonNullable<DelegationHooks['onStart']>>[0];
type Verdict = Awaited<ReturnType<NonNullable<DelegationHooks['onStart']>>>;

/** How often the orchestrator may have one finished step changed in one run. */
const MOST_REOPENINGS = 2;
const refuse = (reason: string): Verdict => ({ proceed: false, reason });

/** Decides whether an agent may be given work, and completes what it is told. */
export async function startDelegation(run: DelegationRun, request: Request): Promise<Verdict> {
  if (run.signal.aborted) return refuse(`${RUN_STOPPED}，请立即结束。`);
  run.attempts += 1;
  if (run.attempts > MAX_DELEGATIONS_PER_RUN) return refuse('已达到最大迭代次数，请总结当前结果。');

  await leaveDroppedEpisode(run);
  const key = toSubAgentKey(request.agentKey);
  const step = isPlanPrimitive(key) ? key : undefined;
  const refusal =
    checkEpisode(run, key, request.prompt) ??
    (await checkWholeSeries(run, key)) ??
    (step && isBound(run, step)
      ? ((await askForOpenApprovals(run, step, request.runId)) ?? enterChain(run, step, request.prompt))
      : undefined);
  if (refusal) return refuse(refusal);
  run.isOnHold = false;

  const facts = await readFacts(run, key);
  const { content, isGood } = facts;
  const film = key === 'videoEditor' && {
    keepCut: await beginCut(await findPlace(run.projectId, run.episodeId)),
    page: await readFilmPage(run),
  };
  const canvas = key === 'assetGraphBuilder' ? parseCanvasDocument(content ?? '') : undefined;
  const userWords = canvas && (await listUserWords(run.projectId, run.episodeId).catch(() => []));
  beginDelegation(run, request, {
    known: await briefWithFiles(run, step),
    ...(isGood && content && { goodFileHash: sha256Of(content) }),
    ...(canvas && userWords && { canvas: { nodes: canvas.nodes, userWords } }),
    ...film,
  });
  const { prompt, maxSteps } = await instruct(run, key, request.prompt, facts);
  // The bible and the cards are none of its files.
  const isOfPlan = step && isInChain(run, step) && !isForWholeSeries(request.prompt);
  const isChanged = isGood && !isRedone(request.prompt);
  const own = isOfPlan && (await describeUserWords(run.projectId, run.episodeId));
  return {
    proceed: true,
    maxSteps,
    prompt: [
      prompt,
      await buildProjectFacts(run, request),
      run.episodeId && describeEpisode(run.episodeId, await readProjectById(run.projectId)),
      own && `${own}\n${KEEP_USER_WORDS}`,
      isChanged && isOfPlan && (await describeNewerShots(run, step)),
      !isChanged && isOfPlan && !run.isWholeSeries && (await describeSources(run, step)),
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

/**
 * What is meant for another episode would be written over the work in this one. Research is done for the whole series, and
 * a run without an episode changes none.
 */
function checkEpisode({ episodeId }: DelegationRun, key: string, prompt: string): string | undefined {
  if (!episodeId || key === 'researcher' || isForWholeSeries(prompt)) return undefined;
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
  return MODE.test(prompt) || isForWholeSeries(prompt) || run.mentionedAgents.has(step);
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

/** From here on an agent hears what the user changes in the files that its own is made from. */
async function briefWithFiles(run: DelegationRun, step: PlanPrimitiveId | undefined) {
  const known = step && (await readKnownFiles(run.projectId, run.episodeId, step));
  keepBriefedFiles(run.plan.planExecutionId, known?.texts ?? new Map());
  return known;
}

/** A delegation that waited for the user goes on. What an earlier process began is opened here anew. */
export async function resumeDelegation(
  run: DelegationRun,
  request: Omit<Request, 'prompt'> & { restored: boolean },
): Promise<void> {
  if (!request.restored) return;
  const key = toSubAgentKey(request.agentKey);
  if (isPlanPrimitive(key) && isBound(run, key)) run.plan.restoreRunning(key);
  beginDelegation(run, request, { known: await briefWithFiles(run, isPlanPrimitive(key) ? key : undefined) });
}
