/*
 * Lists at most three recent completions from the agent status store, in the order the store holds
 * them, each as a translated sentence with the agent and the reason. With no completions it draws
 * nothing.
 */
import { type AgentCompletion, explainModelError } from '../../../common/chat';
import { useTranslation } from '../../language';
import { useAgentStatus, useAgentStatusStore } from '../../stores';
import { labelKeyOfAgent } from '../agentNames';

const SHOWN_COMPLETIONS = 3;

/**
 * Typed over the whole status union, so a new status does not compile until it has a text.
 */
const ENDS: Record<AgentCompletion['status'], string> = {
  completed: 'pipeline.agentDone',
  error: 'pipeline.agentFailed',
  cancelled: 'pipeline.agentCancelled',
};

/** Mentions the agents that have just ended. */
export function AgentStatusBar() {
  const completions = useAgentStatusStore((state) => state.recentCompletions);
  // Called for its effect alone, and above the early return, so that it also runs while there is
  // nothing to show.
  useAgentStatus();
  const { t } = useTranslation();
  if (completions.length === 0) return null;
  return (
    <ul className="agent-status" aria-live="polite">
      {completions.slice(0, SHOWN_COMPLETIONS).map((completion) => (
        <li
          key={`${completion.agentId} ${completion.timestamp}`}
          className={`agent-status__entry agent-status__entry--${completion.status}`}
        >
          {t(ENDS[completion.status], {
            agent: t(labelKeyOfAgent(completion.agentId)),
            reason: explainModelError(completion.message, t),
          })}
        </li>
      ))}
    </ul>
  );
}
