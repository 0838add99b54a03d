import type { AgentCompletion } from '../../../common/chat';
import { useAgentStatus, useAgentStatusStore } from '../../stores';

const SHOWN_COMPLETIONS = 3;

/** Mentions the agents that have just ended. */
export function AgentStatusBar() {
  const completions = useAgentStatusStore((state) => state.recentCompletions);
  useAgentStatus();
  if (completions.length === 0) return null;
  return (
    <ul className="agent-status" aria-live="polite">
      {completions.slice(0, SHOWN_COMPLETIONS).map((completion) => (
        <li
          key={`${completion.agentId} ${completion.timestamp}`}
          className={`agent-status__entry agent-status__entry--${completion.status}`}
        >
          {describeCompletion(completion)}
        </li>
      ))}
    </ul>
  );
}

function describeCompletion({ agentId, status, message }: AgentCompletion): string {
  if (status === 'error') return `✗ ${agentId} failed: ${message}`;
  return status === 'cancelled' ? `○ ${agentId} cancelled` : `✓ ${agentId} completed`;
}
