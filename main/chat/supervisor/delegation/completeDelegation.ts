/*
 * Takes the report of an agent that has ended, judges it and closes the delegation. Judging goes
 * from the general to the particular: a stopped run, an error, a step of the plan, an edit of the
 * film, and last an agent whose words are its work. The verdict's feedback goes back to the
 * orchestrator, while its text goes to the windows and, after a failure, to the tracker and the
 * bridge. Closing runs in a finally block, so a delegation that began is also closed when judging
 * throws.
 */
import { buildCompleteMilestone, buildErrorMilestone } from '../../../../common/chat';
import { messageOf } from '../../../../common/errors';
import { toSubAgentKey } from '../../../../common/pipeline';
import { isPlanPrimitive } from '../../../../common/storyboard';
import type { DelegationReport } from '../../../../platform/agents';
import { keepBriefedFiles, selectArtifactWriteProof } from '../../../tools';
import { explainCutText } from '../../explainCut';
import { changedNothing } from './changedNothing';
import { completePlanStep, failPlanStep } from './completePlanStep';
import { type BegunDelegation, type DelegationRun, type DelegationVerdict, failed } from './DelegationRun';
import { judgeEdit } from './judgeEdit';
import { RUN_STOPPED } from './texts';

const TRANSIENT = /ECONNREFUSED|ENOTFOUND|timeout|rate.?limit|429|503|temporary|network/i;
const SHOWN_RESULT = 200;

/** Judges what an agent has done, closes the delegation everywhere, and says what the orchestrator should know. */
export async function completeDelegation(
  run: DelegationRun,
  report: DelegationReport,
): Promise<{ feedback?: string; success: boolean; isUnchanged: boolean } | undefined> {
  const begun = run.begun.get(report.toolCallId);
  // What never began was refused, and the refusal says it all.
  if (!begun) return undefined;
  // Stands until judge has returned. If judge throws, the delegation is closed with this failure
  // and the error still reaches the caller; if only changedNothing throws, the real verdict is
  // used for closing.
  let verdict = failed('委派未正常结束');
  try {
    verdict = await judge(run, begun, report);
    const isUnchanged = await changedNothing(run, begun, report);
    return { feedback: verdict.feedback, success: verdict.outcome === 'success', isUnchanged };
  } finally {
    await closeDelegation(run, report, verdict);
  }
}

async function judge(
  run: DelegationRun,
  begun: BegunDelegation,
  report: DelegationReport,
): Promise<DelegationVerdict> {
  const { agentKey, error } = report;
  const key = toSubAgentKey(agentKey);
  // When a whole series is planned, only the researcher is judged as a step of the plan; a
  // viralWriter then falls through to the last case below.
  const isPlanStep = isPlanPrimitive(key) && !(run.isWholeSeries && key !== 'researcher');
  // Comes before the error, since a stopped agent may report one as well: the step is then marked
  // as aborted, and neither an error milestone nor a failed attempt is recorded.
  if (run.signal.aborted) {
    if (isPlanStep) run.plan.markAborted(key);
    return { outcome: 'failed', text: RUN_STOPPED };
  }
  if (error) {
    const message = messageOf(error);
    run.showMilestone(buildErrorMilestone(agentKey, message));
    if (isPlanStep) await failPlanStep(run, key, { text: message });
    return failed(message, describeFailure(agentKey, message));
  }

  // The longer of the streamed and the reported text is taken; at equal length, the report's.
  const said = run.bridge.textOf(report.toolCallId);
  const text = said.length > report.text.length ? said : report.text;
  if (isPlanStep) return completePlanStep(run, { key, begun, report, text });

  const { toolResults, proof: preferred } = report;
  if (key === 'videoEditor') return judgeEdit(run, begun, report, text);
  // A reason for a cut-off end counts only without proof of a written artifact; with such proof
  // the delegation succeeds.
  if (!selectArtifactWriteProof({ preferred, toolResults })) {
    // Its words are its work. The orchestrator hears the reason with them.
    const cut = report.end && explainCutText(report.end);
    if (cut) {
      run.showMilestone(buildErrorMilestone(agentKey, cut));
      return { outcome: 'failed', text: cut };
    }
  }
  // Only a step of the plan leaves its file.
  run.showMilestone({ ...buildCompleteMilestone(agentKey), fileName: undefined });
  return { outcome: 'success', text };
}

function describeFailure(agentKey: string, message: string): string {
  // The orchestrator is told to repeat the same delegation, or to skip it if that is no use; any
  // other error is logged and the step given up. "Rate limit", "rate_limit" and "ratelimit" all
  // match.
  if (TRANSIENT.test(message)) {
    return `${agentKey} 遇到临时错误(${message})。请重试相同的委托，或如不可行则跳过此步骤。`;
  }
  console.error(`[supervisor:delegate:error:fatal] agent=${agentKey} | error=${message}`);
  return `${agentKey} 失败(${message})。请跳过此步骤并使用已有信息继续。`;
}

async function closeDelegation(
  run: DelegationRun,
  { agentKey, toolCallId, runId }: DelegationReport,
  verdict: DelegationVerdict,
): Promise<void> {
  const { outcome, text } = verdict;
  // An undefined error stands for success here, so a failed verdict with an empty text still gets
  // a message.
  const error = outcome === 'failed' ? text || 'delegation failed' : undefined;
  // From here on a second report for the same call finds nothing begun and is ignored.
  // returnAttempts, too, does nothing until this map is empty.
  run.begun.delete(toolCallId);
  keepBriefedFiles(run.plan.planExecutionId, new Map());
  if (run.signal.aborted) run.tracker.onSupervisorDone('aborted');
  else run.tracker.onDelegationComplete(agentKey, error, outcome === 'success' ? verdict.proof : undefined);
  // A stop is no failure of the agent.
  await run.bridge.close(toolCallId, run.signal.aborted ? undefined : error, run.signal.aborted);
  run.tell(runId, { agentId: agentKey, status: 'complete', outcome, result: text.slice(0, SHOWN_RESULT) });
}
