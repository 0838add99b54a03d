import type { AnswerOf, AskOf } from '../../../bridge';
import type { PendingGate, ProjectRunState } from '../../../common/chat';
import { messageOf } from '../../../common/errors';
import { findStageByStageId } from '../../../common/pipeline';
import { saveOpenCanvas } from '../canvas/saveOpenCanvas';
import { usePipelineStore } from '../pipeline/usePipelineStore';
import { isOnScreen } from '../projects/place';
import { useProjectStore } from '../projects/useProjectStore';
import {
  type ChatSessionFacts,
  type ChatStoreAccess,
  type GateKind,
  NO_CHAT_SESSION,
  type PendingMerge,
} from './chatSessionFacts';
import { agentReplyOf, withReplyChunks } from './liveReplies';

type Answer = AnswerOf<'chat:toolApprovalResponse'>;
type SuspendAnswer = AskOf<'chat:supervisorSuspendResponse'>['resumeData'];

export interface QuestionVerbs {
  /** Allows a tool call of the stage's agent, or refuses it. */
  respondToApproval(stageId: string, approved: boolean): Promise<void>;
  /** Answers in the user's words. */
  respondToSupervisorSuspend(text: string): Promise<void>;
  respondToSupervisorSuspendWithResumeData(
    question: { streamId: string; runId: string },
    resumeData: SuspendAnswer,
  ): Promise<void>;
  /** The feedback counts for "revise" only. */
  respondToStageApproval(action: 'approve' | 'revise', feedback?: string): Promise<void>;
  /** Turns the stage editor to the document that waits. */
  openStageApprovalEditor(): void;
  /** What is written in answer stays while the user looks at the document, or at another project. */
  setAnswerDraft(to: string, text: string): void;
}

const MERGE_DELAY_MS = 300;

/**
 * The questions of the runs. While one of the orchestrator's waits, the gate is open: the talk stands still, and what
 * other agents do is kept for later. An answered question leaves at once, and comes back if the answer is refused.
 */
export function createQuestions(
  { get, set }: ChatStoreAccess,
  /** `settle` shows at once what the streams have sent. */
  { settle, merge }: { settle: () => void; merge: (due: PendingMerge) => unknown },
) {
  let mergesDue: PendingMerge[] = [];
  let mergeTimer: ReturnType<typeof setTimeout> | undefined;

  function openGate(): void {
    const kind = gateKindOf(get());
    if (!kind || kind === get().interactionGate.kind) return;
    // The words before the question belong to what the user reads.
    settle();
    set(({ frozenOrchestratorMessages, orchestratorMessages }) => ({
      interactionGate: { active: true, kind },
      frozenOrchestratorMessages: frozenOrchestratorMessages ?? orchestratorMessages,
    }));
  }

  /** After a question has left: on to the next one, or back to the talk. */
  function releaseGate(): void {
    openGate();
    if (gateKindOf(get()) || !get().interactionGate.active) return;
    const { pendingWorkflowChunks, pendingMerges } = get();
    set((chat) => {
      const { interactionGate, frozenOrchestratorMessages } = NO_CHAT_SESSION;
      let next: ChatSessionFacts = {
        ...chat,
        interactionGate,
        frozenOrchestratorMessages,
        pendingWorkflowChunks: [],
        pendingMerges: [],
      };
      for (const event of pendingWorkflowChunks) {
        next = { ...next, ...withReplyChunks(next, agentReplyOf(event), [event.chunk]) };
      }
      return next;
    });
    scheduleMerges(pendingMerges);
  }

  /** Once for many calls in a row. */
  function scheduleMerges(merges: readonly PendingMerge[]): void {
    if (merges.length === 0) return;
    mergesDue.push(...merges);
    clearTimeout(mergeTimer);
    mergeTimer = setTimeout(() => {
      const due = mergesDue;
      mergesDue = [];
      for (const stageId of new Set(due.map((one) => one.stageId))) {
        const changedIds = due.flatMap((one) => (one.stageId === stageId ? one.changedIds : []));
        void merge({ stageId, changedIds });
      }
    }, MERGE_DELAY_MS);
  }

  /** Puts a question before the user. */
  function show(question: PendingGate): void {
    const { kind, payload } = question;
    if (kind === 'tool') {
      const stageId = payload.stageId || 'topic';
      set(({ pendingApprovals }) => ({ pendingApprovals: { ...pendingApprovals, [stageId]: payload } }));
    } else if (kind === 'supervisor_suspend') {
      set({ pendingSupervisorSuspend: payload });
    } else {
      // The agent who has written it stands beside the question, also for who comes back to it.
      set({ pendingStageApproval: payload, activeSubAgentStageId: payload.stageId });
      showStep(payload, 'awaiting_approval');
    }
    openGate();
  }

  /** In the stage bar, which is that of the open episode. */
  function showStep(
    { projectId, stepId }: { projectId: string; stepId: string },
    status: 'awaiting_approval' | 'done',
    episodeId = get().workedEpisodeId,
  ): void {
    if (isOnScreen({ projectId, episodeId })) {
      usePipelineStore.getState().updateWorkflowStepStatus(stepId, status);
    }
  }

  /** Takes away this question alone: another may have come since. */
  function remove({ kind, payload }: PendingGate): void {
    set((chat) => {
      if (kind === 'tool') {
        const left = Object.entries(chat.pendingApprovals).filter(([, waiting]) => waiting !== payload);
        return { pendingApprovals: Object.fromEntries(left) };
      }
      const slot = kind === 'stage' ? 'pendingStageApproval' : 'pendingSupervisorSuspend';
      return chat[slot] === payload ? { [slot]: null } : {};
    });
    releaseGate();
  }

  /** Whether the answer was taken. */
  async function answer(question: PendingGate, send: () => Promise<Answer>): Promise<boolean> {
    const { projectId } = question.payload;
    const { answerDraft } = get();
    set({ answerError: null, answerDraft: null });
    remove(question);
    let refusal: string;
    try {
      // Whoever goes on after the answer may read it.
      await saveOpenCanvas().catch(() => undefined);
      const result = await send();
      if (result.success) return true;
      refusal = result.error;
    } catch (error) {
      refusal = messageOf(error);
    }
    console.error('[chat] An answer was refused:', refusal);
    if (get().projectId !== projectId || !(await stillWaits(question))) return false;
    show(question);
    set({ answerError: refusal || null, answerDraft });
    return false;
  }

  /** A question that its run has given up must not lock the composer for good. */
  async function stillWaits({ kind, payload }: PendingGate): Promise<boolean> {
    if (kind === 'tool' && payload.stageId && payload.stageId !== 'topic') return true;
    const { projectId } = payload;
    const sync = await appBridge.chat.syncProjectRunState({ projectId }).catch(() => undefined);
    if (get().projectId !== projectId) return false;
    if (!sync?.success) return true;
    const waiting = sync.data?.pendingGate;
    return waiting?.kind === kind && waiting.payload.streamId === payload.streamId;
  }

  const verbs: QuestionVerbs = {
    async respondToApproval(stageId, approved) {
      const payload = get().pendingApprovals[stageId];
      if (!payload) return;
      const { projectId, streamId, toolCallId } = payload;
      await answer({ kind: 'tool', payload }, () =>
        appBridge.chat.respondToApproval({ toolCallId, runId: '', approved, projectId, streamId }),
      );
    },
    async respondToSupervisorSuspend(text) {
      const question = get().pendingSupervisorSuspend;
      const userInput = text.trim();
      if (!question) return;
      await verbs.respondToSupervisorSuspendWithResumeData(question, {
        confirmed: userInput !== '',
        userInput,
      });
    },
    async respondToSupervisorSuspendWithResumeData({ streamId, runId }, resumeData) {
      const send = () => appBridge.chat.respondToSupervisorSuspend({ streamId, runId, resumeData });
      const payload = get().pendingSupervisorSuspend;
      if (payload?.runId === runId) await answer({ kind: 'supervisor_suspend', payload }, send);
      else await send().catch((error) => console.error('[chat] An answer was refused:', error));
    },
    async respondToStageApproval(action, feedback) {
      const payload = get().pendingStageApproval;
      if (payload) await answerStage(payload, action, feedback);
    },
    openStageApprovalEditor() {
      const { pendingStageApproval: waiting, projectId } = get();
      if (!waiting || !projectId) return;
      const { stageId } = waiting;
      const stageName = findStageByStageId(stageId)?.stepName ?? stageId;
      useProjectStore.getState().setEditingStage({ stageId, stageName });
    },
    setAnswerDraft: (to, text) => set({ answerDraft: { to, text } }),
  };

  async function answerStage(
    payload: (PendingGate & { kind: 'stage' })['payload'],
    action: 'approve' | 'revise',
    feedback?: string,
  ): Promise<void> {
    const { projectId, streamId, runId, stageId, stepId } = payload;
    const { workedEpisodeId: episodeId } = get();
    const isTaken = await answer({ kind: 'stage', payload }, () =>
      appBridge.chat.respondToStageApproval({
        projectId,
        streamId,
        runId,
        stageId,
        action,
        ...(action === 'revise' && { feedback }),
      }),
    );
    if (isTaken && action === 'approve' && get().projectId === projectId) {
      showStep({ projectId, stepId }, 'done', episodeId);
    }
  }

  return {
    verbs,
    show,
    /** One that a run asks now. A project that approves by itself does so here too, and asks only when that fails. */
    receive(question: PendingGate): void {
      if (question.payload.projectId !== get().projectId) return;
      set({ answerError: null });
      const { activeProject } = useProjectStore.getState();
      const approves = activeProject?.id === question.payload.projectId && activeProject.autoApprove;
      if (question.kind === 'stage' && approves) void answerStage(question.payload, 'approve');
      else show(question);
    },
    /** What a run no longer asks, whoever has answered or ended it. */
    followRunState({ phase, awaitingKind }: Pick<ProjectRunState, 'phase' | 'awaitingKind'>): void {
      const asks = phase === 'awaiting_user' ? awaitingKind : undefined;
      const { pendingApprovals, pendingSupervisorSuspend, pendingStageApproval } = get();
      const approval = pendingApprovals.topic;
      if (approval && asks !== 'tool') remove({ kind: 'tool', payload: approval });
      if (pendingStageApproval && asks !== 'stage') remove({ kind: 'stage', payload: pendingStageApproval });
      if (pendingSupervisorSuspend && asks !== 'supervisor_suspend') {
        remove({ kind: 'supervisor_suspend', payload: pendingSupervisorSuspend });
      }
    },
    /** The chat with one agent has ended. */
    closeApprovalsOf(streamId: string): void {
      for (const payload of Object.values(get().pendingApprovals)) {
        if (payload.streamId === streamId) remove({ kind: 'tool', payload });
      }
    },
    /** Keeps it until the gate closes; answers whether it is open. */
    defer(due: PendingMerge): boolean {
      const { interactionGate, pendingMerges } = get();
      if (interactionGate.active) set({ pendingMerges: [...pendingMerges, due] });
      return interactionGate.active;
    },
    reset(): void {
      clearTimeout(mergeTimer);
      mergesDue = [];
    },
  };
}

/** Tool calls of other stages are answered beside their chats and stop nothing. */
export function gateKindOf(
  chat: Pick<ChatSessionFacts, 'pendingApprovals' | 'pendingSupervisorSuspend' | 'pendingStageApproval'>,
): GateKind | null {
  if (chat.pendingSupervisorSuspend) return 'supervisor_suspend';
  if (chat.pendingStageApproval) return 'stage_approval';
  return chat.pendingApprovals.topic ? 'tool_approval' : null;
}
