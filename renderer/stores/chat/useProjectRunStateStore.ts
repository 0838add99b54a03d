import { create } from 'zustand';
import type { ProjectRunState } from '../../../common/chat';

interface ProjectRunStates {
  statesByProjectId: Record<string, ProjectRunState>;
  /** Whether the store follows the main process. */
  initialized: boolean;
  /** Starts following; the returned function ends it. Only the first caller's does. */
  init(): () => void;
  refresh(): Promise<void>;
}

/** What the agents do for each project, for the badges on the home page. */
export const useProjectRunStateStore = create<ProjectRunStates>()((set, get) => ({
  statesByProjectId: {},
  initialized: false,
  init() {
    if (get().initialized) return () => {};
    set({ initialized: true });
    const unsubscribe = appBridge.chat.onProjectRunStateChanged(({ projectId, state }) =>
      set(({ statesByProjectId }) => ({ statesByProjectId: { ...statesByProjectId, [projectId]: state } })),
    );
    void get().refresh();
    return () => {
      unsubscribe();
      set({ initialized: false, statesByProjectId: {} });
    };
  },
  async refresh() {
    const wasFollowing = get().initialized;
    const answer = await appBridge.chat.getProjectRunStates().catch(() => undefined);
    // Whoever has stopped following meanwhile wants no states any more.
    if (!answer?.success || (wasFollowing && !get().initialized)) return;
    set({
      statesByProjectId: Object.fromEntries(answer.data.states.map((state) => [state.projectId, state])),
    });
  },
}));

export type ProjectRunBadgeKind = 'running' | 'awaiting' | 'queued';

export function getProjectRunBadgeKind(state: ProjectRunState | undefined): ProjectRunBadgeKind | undefined {
  if (!state) return undefined;
  if (state.phase === 'awaiting_user') return 'awaiting';
  const isAtWork = state.phase === 'running' || state.hasWorkflowAtWork;
  if (isAtWork || (state.activeMediaTaskCount ?? 0) > 0) return 'running';
  return state.queueLength > 0 ? 'queued' : undefined;
}
