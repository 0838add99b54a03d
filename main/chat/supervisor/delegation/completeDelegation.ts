import { buildCompleteMilestone, buildErrorMilestone } from '../../../../common/chat';
import { messageOf } from '../../../../common/errors';
import { toSubAgentKey } from '../../../../common/pipeline';
import { isPlanPrimitive } from '../../../../common/storyboard';
import type { DelegationReport } from '../../../../platform/agents';
import { translateMain } from '../../../requests';
import { checkEditDelegationProof, listSuccessfulToolNames, selectDelegationProof } from '../../../tools';
import { readProjectAutoApprove } from '../readProjectAutoApprove';
import { completePlanStep, failPlanStep } from './completePlanStep';
import { type BegunDelegation, type DelegationRun, type DelegationVerdict, failed } from './DelegationRun';
import { buildConfirmationFeedback, RUN_STOPPED } from './texts';

const ASKS_FOR_CONFIRMATION = /待确认|请确认|需要确认|需要你确认|等你确认|请你拍板|请拍板/;
const TRANSIENT = /ECONNREFUSED|ENOTFOUND|timeout|rate.?limit|429|503|temporary|network/i;
const SHOWN_RESULT = 200;

/** Judges what an agent has done, closes the delegation everywhere, and says what the orchestrator should know. */
export async function completeDelegation(
  run: DelegationRun,
  report: DelegationReport,
): Promise<{ feedback?: string } | undefined> {
  const begun = run.begun.get(report.toolCallId);
  // What never began was refused, and the refusal says it all.
  if (!begun) return undefined;
  let verdict = failed('委派未正常结束');
  try {
    verdict = await judge(run, begun, report);
    return verdict.feedback ? { feedback: verdict.feedback } : undefined;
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
  const isPlanStep = isPlanPrimitive(key) && !(run.isWholeSeries && key !== 'researcher');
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

  const said = run.bridge.textOf(report.toolCallId);
  const text = said.length > report.text.length ? said : report.text;
  const isAsking = ASKS_FOR_CONFIRMATION.test(report.text);
  const confirmation = isAsking
    ? buildConfirmationFeedback(agentKey, await readProjectAutoApprove(run.projectId))
    : undefined;
  if (isPlanStep) return completePlanStep(run, { key, begun, report, text, confirmation });
  if (confirmation) {
    run.showMilestone(buildCompleteMilestone(agentKey));
    return { outcome: 'success', text: confirmation, feedback: confirmation };
  }

  if (key === 'videoEditor') {
    const { toolResults, proof: preferred } = report;
    const proof = selectDelegationProof({ preferred, toolResults });
    const check = checkEditDelegationProof({ proof, text, toolNames: listSuccessfulToolNames(toolResults) });
    if (!check.ok) {
      const told = translateMain('chatRuns.nothingEdited');
      run.showMilestone(buildErrorMilestone(agentKey, told));
      return failed(told, check.reason);
    }
  }
  run.showMilestone(buildCompleteMilestone(agentKey));
  return { outcome: 'success', text };
}

function describeFailure(agentKey: string, message: string): string {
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
  const error = outcome === 'failed' ? text || 'delegation failed' : undefined;
  run.begun.delete(toolCallId);
  if (run.signal.aborted) run.tracker.onSupervisorDone('aborted');
  else run.tracker.onDelegationComplete(agentKey, error, outcome === 'success' ? verdict.proof : undefined);
  await run.bridge.close(toolCallId, error);
  run.tell(runId, { agentId: agentKey, status: 'complete', outcome, result: text.slice(0, SHOWN_RESULT) });
}
