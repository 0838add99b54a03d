import { buildCompleteMilestone, buildErrorMilestone, buildFileMilestone } from '../../../../common/chat';
import { messageOf } from '../../../../common/errors';
import {
  buildPlanArtifactRepairInstructions,
  getPlanArtifactSpec,
  isPlanMarkdownPath,
  type PlanPrimitiveId,
} from '../../../../common/storyboard';
import type { DelegationReport } from '../../../../platform/agents';
import { listUnbegunShots } from '../../../canvas';
import { readPlanArtifact, takeStaleMark, validatePlanStep } from '../../../projects';
import { translateMain } from '../../../requests';
import {
  type ArtifactWriteProof,
  endsInCutWrite,
  findPlanDraft,
  findWriteRefusal,
  listSuccessfulToolNames,
  selectArtifactWriteProof,
  sha256Of,
  TOOL_IDS,
  verifyArtifactWriteProof,
} from '../../../tools';
import { describeNextPress } from '../describeFilm';
import { type KnownFiles, keepPlanOrigin } from '../planOrigins';
import { readProjectAutoApprove } from '../readProjectAutoApprove';
import { askForStageApproval, readFacts } from './askForStageApproval';
import {
  type BegunDelegation,
  changesOf,
  type DelegationRun,
  type DelegationVerdict,
  failed,
  isInChain,
  NOT_FINISHED,
  NOT_WRITTEN,
  SERIES_WRITERS,
} from './DelegationRun';
import {
  askUserHint,
  buildSeriesFilesFeedback,
  buildStaleFilesNotice,
  buildStillUnchangedFeedback,
  buildUnchangedFeedback,
  CANVAS_UPDATED_GUIDANCE,
  cutWorkText,
  describeCanvas,
  missingProofText,
  tellUnbegunShots,
} from './texts';

interface FinishedStep {
  key: PlanPrimitiveId;
  begun: BegunDelegation;
  report: DelegationReport;
  /** All that the agent said. */
  text: string;
}

type PlanFile = Awaited<ReturnType<typeof readPlanArtifact>>;

/** A step is done when this run's own write of its file is proven and the file is good. What the agent says proves nothing. */
export async function completePlanStep(run: DelegationRun, step: FinishedStep): Promise<DelegationVerdict> {
  const { key, report } = step;
  const { toolResults, proof: preferred } = report;
  // An agent may write its file several times; the last write is the one on the disk.
  const proof = selectArtifactWriteProof({ preferred, toolResults: toolResults.toReversed() });
  const fileName = getPlanArtifactSpec(key)?.fileName ?? '';
  const episodeIdHint = run.episodeId ?? proof?.artifact.episodeId;
  const file = await readPlanArtifact(run.projectId, fileName, { episodeIdHint });
  const fault =
    (await findRest(run, step, file, proof !== undefined)) ??
    (proof
      ? await findFault(run, step, proof, file)
      : await withStandingFault(run, key, findMissingProof(key, report), file));

  if (!fault) return succeed(run, step, proof as ArtifactWriteProof, file);
  // One whose write was cut off or refused wanted to change it.
  if (fault.reason === NOT_WRITTEN && !proof) {
    if (hasWorkedForSeries(run, step)) return leaveToEpisode(run, step, file);
    if (isUntouched(step.begun, file)) return leaveUnchanged(run, step, file);
  }

  const { rest } = fault;
  const hasGoneOn = rest !== undefined && rest < (run.retries.get(key)?.rest ?? Number.POSITIVE_INFINITY);
  run.retries.set(key, { reason: fault.reason, feedback: fault.text, rest });
  const told = fault.told ?? translateMain('chatRuns.writeRefused', { reason: fault.text });
  run.showMilestone(buildErrorMilestone(key, told));
  const outcome = hasGoneOn ? goOn(run, key, fault) : await failPlanStep(run, key, fault);
  if (outcome === 'exhausted') {
    run.failedStep = key;
    report.stopLoop();
  }
  const feedback = fault.advice ?? fault.text;
  return failed(told, feedback + CLOSING_WORDS[outcome]);
}

const CLOSING_WORDS = {
  retry: '',
  kept: ' 重试次数已耗尽；磁盘上的文件仍是有效版本，可在其基础上继续后续环节，并如实告知用户本次修改未完成。',
  exhausted: ' 重试次数已耗尽，停止继续委派。',
};

interface Fault {
  reason?: string;
  text: string;
  /** What to do about it, when that is more than the text says. */
  advice?: string;
  /** For the user, where the text helps only agents. */
  told?: string;
  /** Of work that was written in part: less than before means that it goes on. */
  rest?: number;
}

/** Work that breaks off in the middle of writing is not done, whatever was written before. Closing words may be cut off. */
async function findRest(
  { projectId, episodeId, plan }: DelegationRun,
  { key, report }: FinishedStep,
  { absolutePath }: PlanFile,
  hasWritten: boolean,
): Promise<(Fault & { reason: string }) | undefined> {
  const draft = findPlanDraft(plan.planExecutionId, absolutePath);
  if (!draft?.isOpen && !endsInCutWrite(report.toolResults)) return undefined;
  const unbegun = key === 'assetGraphBuilder' ? await listUnbegunShots(projectId, episodeId) : [];
  const text = unbegun.length > 0 ? tellUnbegunShots(unbegun) : cutWorkText(key);
  const rest = draft ? -draft.content.length : hasWritten ? unbegun.length : undefined;
  return { reason: NOT_FINISHED, text, told: translateMain('chatRuns.workCut'), rest };
}

function findMissingProof(
  key: PlanPrimitiveId,
  { end, toolResults }: DelegationReport,
): Fault & { reason: string } {
  if (end === 'cut') {
    return { reason: NOT_FINISHED, text: cutWorkText(key), told: translateMain('chatRuns.workCut') };
  }
  const refusal = findWriteRefusal(toolResults);
  if (refusal) {
    const advice = `${refusal}\n\n${missingProofText(key)}`;
    return { reason: 'format', text: refusal, advice };
  }
  const text = missingProofText(key);
  const told = translateMain('chatRuns.nothingWritten');
  return { reason: NOT_WRITTEN, text, advice: text + askUserHint(key), told };
}

/** An agent that hands in a faulty file once more, just as it was, has written nothing: it must hear what is wrong with it. */
async function withStandingFault(
  { projectId }: DelegationRun,
  key: PlanPrimitiveId,
  missing: Fault & { reason: string },
  { content, episodeId }: PlanFile,
): Promise<Fault & { reason: string }> {
  if (missing.reason !== NOT_WRITTEN || !content?.trim()) return missing;
  const verdict = await validatePlanStep(projectId, key, { episodeIdHint: episodeId });
  if (verdict.ok || !verdict.feedback) return missing;
  const { feedback } = verdict;
  const { text, advice } = missing;
  const told = translateMain('chatRuns.writeRefused', { reason: feedback });
  return { ...missing, text: `${feedback}\n${text}`, advice: `${feedback}\n${advice}`, told };
}

async function findFault(
  run: DelegationRun,
  { key, report }: FinishedStep,
  proof: ArtifactWriteProof,
  file: PlanFile,
): Promise<(Fault & { reason: string }) | undefined> {
  const { projectId, plan } = run;
  const episodeId = run.episodeId ?? proof.artifact.episodeId;
  const written = await verifyArtifactWriteProof({
    proof,
    primitiveId: key,
    projectId,
    planExecutionId: plan.planExecutionId,
    expectedAbsolutePath: file.absolutePath,
    expectedRelativePath: file.relativePath,
    episodeId,
    toolResults: report.toolResults,
    trustedStoredProof: false,
  });
  if (!written.ok) return { reason: 'format', text: `规划产物 proof 校验失败：${written.reason}` };
  const verdict = await validatePlanStep(projectId, key, { episodeIdHint: episodeId });
  if (verdict.ok) return undefined;
  const text = verdict.feedback || '磁盘产物未通过语义校验';
  return {
    reason: verdict.reason,
    text,
    advice: buildPlanArtifactRepairInstructions(key, text, verdict.reason),
  };
}

/**
 * Counts a failure. When no attempt is left but the file on disk is good all the same, the plan goes on with it: a good
 * file must not block what builds on it.
 */
export async function failPlanStep(
  run: DelegationRun,
  key: PlanPrimitiveId,
  { text }: Fault,
): Promise<keyof typeof CLOSING_WORDS> {
  const { plan, projectId, episodeId } = run;
  if (mayFailAgain(run, key, text)) return 'retry';
  const verdict = await validatePlanStep(projectId, key, { episodeIdHint: episodeId });
  if (!verdict.ok) return 'exhausted';
  if (isInChain(run, key)) plan.settleUnchanged(key);
  run.retries.delete(key);
  changesOf(run, key).isWanted = false;
  return 'kept';
}

/** What comes nearer to its end has not been tried in vain, however many parts it takes. */
function goOn(run: DelegationRun, key: PlanPrimitiveId, { text }: Fault): 'retry' {
  mayFailAgain(run, key, text);
  if (isInChain(run, key)) run.plan.returnAttempt(key);
  else changesOf(run, key).failures -= 1;
  return 'retry';
}

function mayFailAgain(run: DelegationRun, key: PlanPrimitiveId, text: string): boolean {
  const { plan } = run;
  if (!isInChain(run, key)) {
    const changes = changesOf(run, key);
    changes.failures += 1;
    return changes.failures < plan.maxRetriesPerPrimitive;
  }
  try {
    plan.markFailed(key, text);
  } catch (error) {
    console.warn(`[supervisor:plan-stage] ${messageOf(error)}`);
  }
  return plan.stage(key).status !== 'fatal_failed';
}

function isUntouched({ goodFileHash }: BegunDelegation, { content }: PlanFile): boolean {
  return goodFileHash !== undefined && content !== undefined && sha256Of(content) === goodFileHash;
}

/** The bible and the cards are everybody's: who was sent for them has written them, and no file of the episode. */
function hasWorkedForSeries({ episodeId }: DelegationRun, { key, report }: FinishedStep): boolean {
  const used = listSuccessfulToolNames(report.toolResults);
  const hasWritten = used.includes(TOOL_IDS.writeFile) || used.includes(TOOL_IDS.editFile);
  return episodeId !== undefined && SERIES_WRITERS.includes(key) && hasWritten;
}

/** The step is where it was before. */
function leaveToEpisode(
  run: DelegationRun,
  { key, begun, text }: FinishedStep,
  file: PlanFile,
): DelegationVerdict {
  if (isUntouched(begun, file)) run.plan.settleUnchanged(key);
  else run.plan.reopen(key);
  run.retries.delete(key);
  changesOf(run, key).isWanted = false;
  run.showMilestone({ ...buildCompleteMilestone(key), fileName: undefined });
  return { outcome: 'success', text, feedback: buildSeriesFilesFeedback(key, file.relativePath) };
}

/** The agent found nothing to do. Once it is sent back for a change that the user wants. */
async function leaveUnchanged(
  run: DelegationRun,
  { key, begun: { known } }: FinishedStep,
  file: PlanFile,
): Promise<DelegationVerdict> {
  const { relativePath, content = '', episodeId } = file;
  const changes = changesOf(run, key);
  run.retries.delete(key);
  if (changes.isWanted && isInChain(run, key)) {
    run.plan.reopen(key);
    changes.isWanted = false;
    const feedback = buildStillUnchangedFeedback(key, relativePath);
    const told = translateMain('chatRuns.writeRefused', { reason: feedback });
    run.showMilestone(buildErrorMilestone(key, told));
    return failed(told, feedback);
  }
  await keepOrigin(run, key, file, { known, isUnchanged: true });
  if (isInChain(run, key)) run.plan.settleUnchanged(key);
  run.showMilestone({ ...buildFileMilestone(key, content, episodeId), isUnchanged: true });
  const feedback = buildUnchangedFeedback(relativePath);
  return { outcome: 'success', text: feedback, feedback };
}

async function succeed(
  run: DelegationRun,
  { key, begun, report, text }: FinishedStep,
  proof: ArtifactWriteProof,
  file: PlanFile,
): Promise<DelegationVerdict> {
  const { plan } = run;
  const { content = '', relativePath, episodeId } = file;
  await keepOrigin(run, key, file, begun);
  if (isInChain(run, key)) {
    try {
      plan.markCommitted(key, proof);
      plan.markValidated(key);
      plan.markSucceeded(key);
    } catch (error) {
      const message = messageOf(error);
      await failPlanStep(run, key, { text: message });
      return failed(message);
    }
  }
  run.retries.delete(key);
  Object.assign(changesOf(run, key), { isWanted: false, failures: 0 });
  logSuccess(run, key, proof);
  run.showMilestone(buildFileMilestone(key, content, episodeId));

  const isCanvas = key === 'assetGraphBuilder';
  const canvasReport = isCanvas ? await checkCanvas(run) : '';
  // While the user reads what it has written, the agent is not at work any more.
  await run.bridge.close(report.toolCallId);
  const answer = await askForStageApproval(run, key, file, report.runId, begun.canvas);
  if (isCanvas && !answer) run.summaryDue = true;
  const later = plan.settledAfter(key).flatMap((step) => getPlanArtifactSpec(step)?.fileName ?? []);
  const isDone = answer?.outcome !== 'revise';
  const feedback = [
    answer?.feedback,
    isDone &&
      later.length > 0 &&
      buildStaleFilesNotice(relativePath, later, await readProjectAutoApprove(run.projectId)),
    isCanvas && describeCanvas(content, await readFacts(run)),
    canvasReport,
    isDone && isCanvas && CANVAS_UPDATED_GUIDANCE,
    isDone && isCanvas && (await describeNextPress(run).catch(() => undefined)),
  ]
    .filter(Boolean)
    .join('\n\n');
  return { outcome: 'success', text: text || feedback, feedback, proof };
}

/**
 * From here on the file fits the earlier ones, whatever its header says. Without it nobody is told of later changes; the
 * step is done all the same.
 */
async function keepOrigin(
  run: DelegationRun,
  key: PlanPrimitiveId,
  { absolutePath, episodeId }: PlanFile,
  { known, isUnchanged }: { known?: KnownFiles; isUnchanged?: boolean },
): Promise<void> {
  const fileName = getPlanArtifactSpec(key)?.fileName ?? '';
  const place = run.episodeId ?? episodeId;
  await keepPlanOrigin(run.projectId, fileName, place, { isUnchanged, known }).catch(console.warn);
  if (isPlanMarkdownPath(fileName)) await takeStaleMark(absolutePath).catch(console.warn);
}

async function checkCanvas(run: DelegationRun): Promise<string> {
  try {
    return await run.checkCanvas();
  } catch (error) {
    console.error('[supervisor:delegate:integrity]', error);
    return '';
  }
}

function logSuccess(
  { plan }: DelegationRun,
  key: PlanPrimitiveId,
  { artifact, paths }: ArtifactWriteProof,
): void {
  const facts = {
    runId: plan.planExecutionId,
    primitive: key,
    outcome: 'succeeded',
    path: artifact.relativePath,
    hash: paths[0].sha256,
    toolCallId: artifact.toolCallId,
    validator: artifact.validatorId,
  };
  const told = Object.entries(facts).map(([name, value]) => `${name}=${value}`);
  console.info(`[supervisor:plan-stage] ${told.join(' ')}`);
}
