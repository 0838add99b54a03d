import type { EventPayload } from '../../../bridge';
import {
  type ChatMessage,
  endsStream,
  type ProjectRunState,
  type ProjectRunSyncPayload,
  type StreamChunk,
} from '../../../common/chat';
import { messageOf } from '../../../common/errors';
import { tryParseJson } from '../../../common/json';
import { findStageByAgentId, findStageByStageId, normalizeAgentId } from '../../../common/pipeline';
import { adaptationResultSchema } from '../../../common/series/adaptation';
import { isPipelineActive } from '../pipeline/pipelineStatus';
import { chatStageList, useHiddenStagesStore } from '../pipeline/useHiddenStagesStore';
import { usePipelineStore } from '../pipeline/usePipelineStore';
import { agentSteps, useWorkflowRunStore } from '../pipeline/useWorkflowRunStore';
import { isOnScreen } from '../projects/place';
import { useProjectStore } from '../projects/useProjectStore';
import { mergeStored, pipelineKindOf, readHistories, type StoredMessages } from './chatHistory';
import { hasErrorOrWarningPart, mergeMessagesById } from './chatMessages';
import {
  type ChatStoreAccess,
  messagesOfStage,
  NO_CHAT_SESSION,
  withStageMessages,
  withStreamingStage,
} from './chatSessionFacts';
import { readComposerDraft } from './composerDrafts';
import { changeMessage, newReply } from './foldStream';
import { agentReplyOf, createLiveReplies } from './liveReplies';
import { createQuestions } from './questions';

type DelegationPayload = NonNullable<EventPayload<'chat:supervisorStream'>['delegationPayload']>;

const CONNECTING_MS = 900;
const REATTACH_SHOWN_MS = 7000;

export interface SessionVerbs {
  /** Opens the chats of a project, with whatever runs in them. Again for the same project: only after a failure. */
  initForProject(projectId: string): Promise<void>;
  /** No project is open any more. */
  detachSession(): void;
  /** Brings a stage's chat up to date with what is stored, once no question waits. */
  mergeFromDb(stageId: string): Promise<void>;
}

/** Follows the chats of the open project: what is stored, what streams, and what is asked. */
export function createSession(access: ChatStoreAccess) {
  const { get, set } = access;
  let stops: (() => void)[] = [];
  let timers: ReturnType<typeof setTimeout>[] = [];
  const replies = createLiveReplies(access);
  /** The stages of the chats with one agent alone, by stream id. */
  const directChats = new Map<string, string>();
  let olderPieces: AsyncGenerator<StoredMessages> | undefined;
  /** What the main process said last of the project. */
  let runState: ProjectRunState | undefined;
  /** A run that the user has stopped goes on until it has noticed. */
  let stopped: { streamId: string; messageId?: string } | undefined;

  const merge = async (stageId: string, changedId?: string) => {
    const due = { stageId, changedIds: changedId ? [changedId] : [] };
    if (!questions.defer(due)) await mergeStored(access, due, settle);
  };
  /** What is stored may hold already what has streamed by now, and must not be put before it. */
  const { settle } = replies;
  const questions = createQuestions(access, {
    settle,
    merge: (due) => questions.defer(due) || mergeStored(access, due, settle),
  });

  // ---------- The orchestrator's reply ----------

  function follow(streamId: string, messageId: string, begun?: ProjectRunSyncPayload['activeReply']): void {
    if (get().activeOrchestratorStreamId === streamId) return;
    const { orchestratorMessages: before } = get();
    const known = changeMessage(before, messageId, (message) => takenUp(message, begun));
    set((chat) => ({
      ...withStreamingStage(chat, 'topic', true),
      activeOrchestratorStreamId: streamId,
      streamingMessageId: messageId,
      orchestratorMessages: known === before ? [...before, newReply(messageId, begun)] : known,
    }));
    // Asked from another window, or by a connector: the question is stored by now.
    if (known === before) void merge('topic');
  }

  function stopFollowing(run?: typeof stopped): void {
    stopped = run ?? stopped;
    const { streamingMessageId } = get();
    settle();
    replies.drop([streamingMessageId]);
    set((chat) => ({
      ...withStreamingStage(chat, 'topic', false),
      activeOrchestratorStreamId: null,
      streamingMessageId: null,
      orchestratorMessages: changeMessage(chat.orchestratorMessages, streamingMessageId, (message) =>
        message.isStreaming ? { ...message, isStreaming: false } : message,
      ),
    }));
  }

  function hearStream({ projectId, streamId, chunk }: EventPayload<'chat:streamMessage'>): void {
    const { activeOrchestratorStreamId, streamingMessageId: messageId } = get();
    if (projectId !== get().projectId) return;
    hearDirectChat(streamId, chunk);
    if (streamId === stopped?.streamId && chunk.type === 'done') {
      void merge('topic', stopped.messageId);
      stopped = undefined;
      return;
    }
    if (streamId !== activeOrchestratorStreamId || !messageId) return;
    replies.hear({ stageId: 'topic', messageId }, chunk);
    endReattaching();
    if (chunk.type === 'tool-result') void reloadAfterAdaptation(chunk.toolName, chunk.content);
    if (!endsStream(chunk)) return;
    stopFollowing();
    void merge('topic', messageId);
  }

  /**
   * A chat with one agent alone, begun by another program. It shows here once the agent's tool asks the user: as a
   * message of its own while it streams, then as it was stored. No run of the orchestrator stops or waits for it.
   */
  function followDirectChat(streamId: string, stageId: string): void {
    if (directChats.has(streamId)) return;
    const workflowAgentId = findStageByStageId(stageId, pipelineKindOf(get().projectId))?.agentId;
    changeStage(stageId, (messages) => [
      ...messages,
      newReply(streamId, { stage: stageId, workflowAgentId }),
    ]);
    directChats.set(streamId, stageId);
  }

  function hearDirectChat(streamId: string, chunk: StreamChunk): void {
    const stageId = directChats.get(streamId);
    if (stageId) replies.hear({ stageId, messageId: streamId, isAside: true }, chunk);
    if (!endsStream(chunk)) return;
    questions.closeApprovalsOf(streamId);
    if (!stageId) return;
    directChats.delete(streamId);
    changeStage(stageId, (messages) => messages.filter(({ id }) => id !== streamId));
    void merge(stageId, messagesOfStage(get(), stageId).at(-1)?.id);
  }

  function changeStage(stageId: string, change: (messages: ChatMessage[]) => ChatMessage[]): void {
    set((chat) => withStageMessages(chat, stageId, change(messagesOfStage(chat, stageId))));
  }

  /** The project may have become a series of another length by it. */
  async function reloadAfterAdaptation(toolName: string | undefined, result = ''): Promise<void> {
    if (toolName !== 'confirm_short_drama_adaptation') return;
    const { projectId } = get();
    if (!projectId || !adaptationResultSchema.safeParse(tryParseJson(result)).success) return;
    const { openProject, loadProjects } = useProjectStore.getState();
    try {
      await openProject(projectId);
      await loadProjects();
    } catch (error) {
      console.error('[useChatSessionStore] The adapted project was not reloaded:', error);
    }
  }

  // ---------- What the main process says of the run ----------

  function hearRunState(state: ProjectRunState): void {
    if (state.queueLength !== (runState?.queueLength ?? 0)) readQueued();
    runState = state;
    set({ workedEpisodeId: state.episodeId });
    const { activeStreamId, activeAssistantMessageId, phase } = state;
    questions.followRunState(state);
    const { isSendingOrchestrator, activeOrchestratorStreamId } = get();
    if (isSendingOrchestrator && activeStreamId !== activeOrchestratorStreamId) return;
    if (activeStreamId && activeAssistantMessageId) {
      if (activeStreamId !== stopped?.streamId) follow(activeStreamId, activeAssistantMessageId);
    } else if (activeOrchestratorStreamId) {
      const { streamingMessageId } = get();
      stopFollowing();
      void merge('topic', streamingMessageId ?? undefined);
    }
    if (phase !== 'idle') return;
    restPipeline();
    takeBackAnswer();
  }

  /** The question is gone with its run, but not what the user was about to answer. */
  function takeBackAnswer(): void {
    const { answerDraft, draftInput } = get();
    if (!answerDraft?.text.trim()) return;
    set({ answerDraft: null, draftInput: [answerDraft.text, draftInput].filter(Boolean).join('\n\n') });
  }

  /** Another window or a chat program has asked something while the orchestrator works, or has taken it back. */
  function readQueued(): void {
    const first = get().orchestratorMessages.find((message) => message.orchestratorQueueStatus === 'queued');
    void merge('topic', first?.id);
  }

  async function syncRunState(projectId: string): Promise<void> {
    const answer = await appBridge.chat.syncProjectRunState({ projectId }).catch(() => undefined);
    if (get().projectId !== projectId) return;
    const sync = answer?.success ? answer.data : undefined;
    if (sync?.activeStreamId && sync.activeAssistantMessageId) {
      const { activeStreamId: streamId } = sync;
      // What came before this answer is in the reply that it brings.
      if (get().activeOrchestratorStreamId === streamId) set({ activeOrchestratorStreamId: null });
      replies.drop([get().streamingMessageId]);
      follow(streamId, sync.activeAssistantMessageId, sync.activeReply);
      if (get().isReattachingOrchestrator) tellReattaching();
    } else {
      endReattaching();
    }
    if (answer?.success && (!sync || sync.state.phase === 'idle')) takeBackAnswer();
    if (!sync) return;
    for (const message of sync.agentReplies ?? []) takeUpAgentReply(message, message.stage ?? 'topic');
    runState = sync.state;
    set({ workedEpisodeId: sync.state.episodeId });
    questions.followRunState(sync.state);
    if (sync.pendingGate) {
      questions.show(sync.pendingGate);
      endReattaching();
    }
  }

  function tellReattaching(): void {
    set({ reattachPhase: 'connecting' });
    after(
      CONNECTING_MS,
      () => get().reattachPhase === 'connecting' && set({ reattachPhase: 'waiting-first-chunk' }),
    );
    after(REATTACH_SHOWN_MS, endReattaching);
  }

  function endReattaching(): void {
    if (get().isReattachingOrchestrator) set({ isReattachingOrchestrator: false, reattachPhase: null });
  }

  /** Nobody works any more, unless a workflow does so on its own. One that was stopped waits. */
  function restPipeline(): void {
    const { pipelineStatus, setWorkflowRested, hydrateWorkflowRun } = usePipelineStore.getState();
    const { runs } = useWorkflowRunStore.getState();
    const own = runs.filter(({ plan }) => isOnScreen(plan));
    if (!isPipelineActive(pipelineStatus) || own.some(({ status }) => status === 'running')) return;
    const stopped = own.find(({ status }) => status === 'suspended');
    if (stopped) hydrateWorkflowRun(stopped, pipelineKindOf(get().projectId));
    else setWorkflowRested();
  }

  // ---------- The agents' chats ----------

  function hearWorkflowChunk(event: EventPayload<'chat:workflow-chunk'>): void {
    const { projectId, stageId, messageId, chunk } = event;
    if (projectId !== get().projectId) return;
    const isOver = endsStream(chunk);
    if (get().interactionGate.active) {
      set((chat) => ({
        pendingWorkflowChunks: [...chat.pendingWorkflowChunks, event],
        ...(isOver && withStreamingStage(chat, stageId, false)),
      }));
      return;
    }
    replies.hear(agentReplyOf(event), chunk);
    if (isOver) void merge(stageId, messageId);
  }

  function hearDelegation(event: EventPayload<'chat:supervisorStream'>): void {
    const { projectId, type, delegationPayload: delegation } = event;
    if (projectId !== get().projectId || type !== 'delegation' || !delegation) return;
    const kind = pipelineKindOf(projectId);
    const agentId = normalizeAgentId(delegation.agentId);
    const stage = findStageByAgentId(agentId, kind);
    if (!stage) return;
    const { stageId, stepId } = stage;
    if (isOnScreen(event)) showStep(stepId, delegation, kind);
    if (delegation.status === 'start') {
      set((chat) => ({
        ...withStreamingStage(chat, stageId, true),
        activeSubAgentStageId: stageId,
        lastDelegationAgentId: agentId,
      }));
      return;
    }
    set((chat) => withStreamingStage(chat, stageId, false));
    void merge(stageId);
    void merge('topic');
  }

  function showStep(stepId: string, delegation: DelegationPayload, kind: string | undefined): void {
    const { pipelineStatus, setWorkflowRunning, updateWorkflowStepStatus } = usePipelineStore.getState();
    if (delegation.status === 'start') {
      if (!isPipelineActive(pipelineStatus)) setWorkflowRunning(agentSteps(kind));
      updateWorkflowStepStatus(stepId, 'running');
    }
    // What the user has stopped has not failed.
    else if (delegation.outcome === 'failed' && stopped) updateWorkflowStepStatus(stepId, 'pending');
    else if (delegation.outcome === 'failed') updateWorkflowStepStatus(stepId, 'error', delegation.result);
    // Without automatic approval the user decides whether the step is done.
    else if (useProjectStore.getState().activeProject?.autoApprove) updateWorkflowStepStatus(stepId, 'done');
  }

  /** Replies of workflows that stream since before this window looked. */
  async function resumeWorkflowStreams(projectId: string, defaultStageId: string): Promise<void> {
    const answer = await appBridge.chat.resumeWorkflowStreams(projectId, 'topic');
    if (get().projectId !== projectId || !answer.success) return;
    for (const message of answer.runs.flatMap(({ messages }) => messages)) {
      takeUpAgentReply(message, message.stage || defaultStageId);
    }
  }

  /** One that streams since before this window looked, whole as it is now. What comes from now on follows it. */
  function takeUpAgentReply({ stage: _, ...message }: ChatMessage, stageId: string): void {
    replies.drop([message.id]);
    set((chat) => {
      const before = messagesOfStage(chat, stageId);
      const known = changeMessage(before, message.id, (stored) => ({ ...stored, ...message }));
      return {
        ...withStageMessages(chat, stageId, known === before ? [...before, message] : known),
        ...withStreamingStage(chat, stageId, true),
        pendingWorkflowChunks: chat.pendingWorkflowChunks.filter(({ messageId }) => messageId !== message.id),
      };
    });
  }

  /** Years of talk take a moment: one piece after the other, until somebody reads anew. */
  async function showOlder(projectId: string, pieces: AsyncGenerator<StoredMessages>): Promise<void> {
    olderPieces = pieces;
    try {
      for await (const piece of pieces) {
        if (get().projectId !== projectId || olderPieces !== pieces) return;
        show(piece);
      }
    } catch (error) {
      console.error('[useChatSessionStore] The older messages were not read:', error);
    }
  }

  function show(stored: StoredMessages): void {
    // Something may have streamed meanwhile.
    settle();
    set(({ orchestratorMessages, frozenOrchestratorMessages: frozen, subAgentMessages }) => ({
      orchestratorMessages: mergeMessagesById(stored.orchestratorMessages, orchestratorMessages),
      frozenOrchestratorMessages: frozen && mergeMessagesById(stored.orchestratorMessages, frozen),
      subAgentMessages: mergeStages(stored.subAgentMessages, subAgentMessages),
    }));
  }

  /** What a lost run has left in files is stored as its reply when somebody asks for it. */
  async function recoverLostReply(projectId: string): Promise<void> {
    const answer = await appBridge.chat.recoverOrchestratorHistory({ projectId });
    if (answer.success && answer.data && get().projectId === projectId) await merge('topic');
  }

  // ---------- From project to project ----------

  function attach(): void {
    const { chat } = appBridge;
    stops = [
      chat.onStreamMessage(hearStream),
      chat.onWorkflowChunk(hearWorkflowChunk),
      chat.onSupervisorStream(hearDelegation),
      chat.onProjectRunStateChanged(({ projectId, state }) => {
        if (projectId === get().projectId) hearRunState(state);
      }),
      chat.onZeravuraruRenderReady(({ projectId, stageId, messageId }) => {
        if (projectId === get().projectId) void merge(stageId, messageId);
      }),
      chat.onToolApprovalRequest((payload) => {
        questions.receive({ kind: 'tool', payload });
        const { projectId, stageId, streamId } = payload;
        if (projectId !== get().projectId || !stageId || stageId === 'topic') return;
        followDirectChat(streamId, stageId);
        void merge(stageId);
      }),
      chat.onSupervisorSuspendRequest((payload) =>
        questions.receive({ kind: 'supervisor_suspend', payload }),
      ),
      chat.onStageApprovalRequest((payload) => questions.receive({ kind: 'stage', payload })),
    ];
  }

  function detach(): void {
    for (const stop of stops) stop();
    for (const timer of timers) clearTimeout(timer);
    replies.drop();
    stops = [];
    timers = [];
    runState = undefined;
    stopped = undefined;
    directChats.clear();
    questions.reset();
  }

  function after(milliseconds: number, act: () => void): void {
    timers.push(setTimeout(act, milliseconds));
  }

  const verbs: SessionVerbs = {
    async initForProject(projectId) {
      if (get().projectId === projectId && !get().historyError) return;
      detach();
      const { init } = useHiddenStagesStore.getState();
      init(projectId);
      const { hiddenIds } = useHiddenStagesStore.getState();
      const defaultStageId = chatStageList(pipelineKindOf(projectId), hiddenIds)[0]?.stageId ?? '';
      set({
        ...NO_CHAT_SESSION,
        ...readComposerDraft(projectId),
        projectId,
        activeSubAgentStageId: defaultStageId,
        isReattachingOrchestrator: true,
        reattachPhase: 'restoring',
      });
      attach();
      const histories = readHistories(projectId);
      try {
        const { value: newest } = await histories.next();
        if (get().projectId !== projectId) return;
        if (newest) show(newest);
      } catch (error) {
        console.error('[useChatSessionStore] initForProject failed:', error);
        if (get().projectId === projectId) set({ historyError: messageOf(error) });
        endReattaching();
        return;
      }
      void syncRunState(projectId);
      void showOlder(projectId, histories);
      recoverLostReply(projectId).catch((error) =>
        console.error('[useChatSessionStore] No lost reply was looked for:', error),
      );
      resumeWorkflowStreams(projectId, defaultStageId).catch((error) =>
        console.error('[useChatSessionStore] initForProject background fetch failed:', error),
      );
    },
    detachSession() {
      detach();
      set(NO_CHAT_SESSION);
    },
    mergeFromDb: merge,
  };

  return {
    verbs,
    questions,
    stopFollowing,
    showOlder,
    /** What works or asks in the project, as the main process has it. */
    syncRunState,
    /** Back to what the main process said last. */
    followActiveRun: () => runState && hearRunState(runState),
  };
}

function takenUp(message: ChatMessage, begun: ProjectRunSyncPayload['activeReply']): ChatMessage {
  const { orchestratorQueueStatus: _, ...rest } = message;
  const next = { ...rest, ...begun };
  return { ...next, isStreaming: !hasErrorOrWarningPart(next.parts) };
}

function mergeStages(
  stored: Record<string, ChatMessage[]>,
  live: Record<string, ChatMessage[]>,
): Record<string, ChatMessage[]> {
  const ids = new Set([...Object.keys(stored), ...Object.keys(live)]);
  return Object.fromEntries([...ids].map((id) => [id, mergeMessagesById(stored[id] ?? [], live[id] ?? [])]));
}
