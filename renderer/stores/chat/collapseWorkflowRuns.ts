import type { ChatMessage } from '../../../common/chat';
import { isSubAgentToolName } from '../../../common/pipeline';

/**
 * The messages with one for each workflow run, sorted by time: the one that streams, else the one that says most.
 * Steps that left nothing are seen only when no other did. What an agent was asked by the orchestrator is no step of a
 * workflow, though it has a run: each answer stays, also when the next is a correction of it.
 */
export function collapseWorkflowRunMessages(messages: readonly ChatMessage[]): ChatMessage[] {
  const runs = new Map<string, ChatMessage[]>();
  const shown: ChatMessage[] = [];
  for (const message of messages) {
    const { workflowRunId, workflowStepId = '' } = message;
    if (!workflowRunId || isSubAgentToolName(workflowStepId)) shown.push(message);
    else runs.set(workflowRunId, [...(runs.get(workflowRunId) ?? []), message]);
  }
  for (const run of runs.values()) shown.push(chooseMessage(run));
  return shown.sort((a, b) => Date.parse(a.timestamp) - Date.parse(b.timestamp) || 0);
}

function chooseMessage(run: ChatMessage[]): ChatMessage {
  const filled = run.filter(({ content, parts }) => content.trim() || parts?.length);
  const candidates = filled.length > 0 ? filled : run;
  return (
    candidates.find(({ isStreaming }) => isStreaming) ??
    candidates.reduce((best, message) => {
      const lead = richnessOf(message) - richnessOf(best);
      const isLater = !(Date.parse(message.timestamp) < Date.parse(best.timestamp));
      return lead > 0 || (lead === 0 && isLater) ? message : best;
    })
  );
}

function richnessOf({ content, parts = [] }: ChatMessage): number {
  const weights: Record<string, number> = { 'tool-result': 10, 'tool-call': 3 };
  return parts.reduce(
    (sum, part) => sum + (part.type === 'text' ? (part.content.trim() ? 5 : 0) : (weights[part.type] ?? 0)),
    content.trim().length > 20 ? 100 : 0,
  );
}
