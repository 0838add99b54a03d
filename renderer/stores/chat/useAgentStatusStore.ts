import { useEffect } from 'react';
import { create } from 'zustand';
import type { AgentStatusSnapshot, RunningAgent } from '../../../common/chat';
import { belongsTo } from '../../../common/project';
import { latestOnly } from '../latestOnly';
import { usePlace } from '../projects/place';

/** How long a finished agent is mentioned. */
export const COMPLETION_DISPLAY_MS = 5000;

interface AgentStatus extends AgentStatusSnapshot {
  /**
   * Follows the agents until `disposeListener` was called as often as this: several bars of the frame
   * listen, and hiding one must not silence the others.
   */
  initializeListener(): void;
  disposeListener(): void;
}

/** Which agents work right now, and which have just ended. */
export const useAgentStatusStore = create<AgentStatus>()((set, get) => {
  let listeners = 0;
  let stops: (() => void)[] = [];
  let clearTimer: ReturnType<typeof setTimeout> | undefined;
  const beginRequest = latestOnly();

  async function refreshAgentStatus(): Promise<void> {
    const isLatest = beginRequest();
    const answer = await appBridge.agent.getStatus().catch(() => undefined);
    if (!isLatest() || !answer?.success || !answer.data) return;
    const { runningCount, runningAgents } = answer.data;
    const now = Date.now();
    const recentCompletions = answer.data.recentCompletions.filter(
      ({ timestamp }) => now - Date.parse(timestamp) <= COMPLETION_DISPLAY_MS,
    );
    set({ runningCount, runningAgents, recentCompletions });
    clearTimeout(clearTimer);
    if (runningCount > 0 || recentCompletions.length === 0) return;
    clearTimer = setTimeout(() => {
      if (get().runningCount === 0) set({ recentCompletions: [] });
    }, COMPLETION_DISPLAY_MS);
  }

  return {
    runningCount: 0,
    runningAgents: [],
    recentCompletions: [],
    initializeListener() {
      listeners += 1;
      if (stops.length === 0) {
        const refresh = () => void refreshAgentStatus();
        // The orchestrator ends a turn without a word of its own; the state of the project's run tells it.
        stops = [appBridge.agent.onStatusChange(refresh), appBridge.chat.onProjectRunStateChanged(refresh)];
      }
      void refreshAgentStatus();
    },
    disposeListener() {
      listeners = Math.max(0, listeners - 1);
      if (listeners > 0) return;
      for (const stop of stops) stop();
      stops = [];
      clearTimeout(clearTimer);
    },
  };
});

/** The agents that work for what is on screen. */
export function useAgentsHere(): RunningAgent[] {
  const place = usePlace();
  const agents = useAgentStatusStore((state) => state.runningAgents);
  return place ? agents.filter((agent) => belongsTo(place, agent)) : [];
}

/** Keeps the agents' status up to date while the component is shown. */
export function useAgentStatus(): void {
  useEffect(() => {
    const { initializeListener, disposeListener } = useAgentStatusStore.getState();
    initializeListener();
    return disposeListener;
  }, []);
}
