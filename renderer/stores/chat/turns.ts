import type { ChatMessage, ContextUsageRequest } from '../../../common/chat';
import { messageOf } from '../../../common/errors';
import { episodeOf, placeAtWork, placeFields } from '../../../common/project';
import { saveOpenCanvas } from '../canvas/saveOpenCanvas';
import { tellUnsavedTexts } from '../documents/tellUnsavedTexts';
import { usePipelineStore } from '../pipeline/usePipelineStore';
import { isOnScreen } from '../projects/place';
import { useProjectStore } from '../projects/useProjectStore';
import { resolveProjectChatModel } from '../settings/modelChoice';
import { buildAttachmentBlock, stripAttachmentBlock } from './attachmentBlock';
import { createMessageId, selectIsChatBusy } from './chatActivity';
import { readHistories } from './chatHistory';
import { type ChatStoreAccess, withStreamingStage } from './chatSessionFacts';
import { deleteMessage } from './deleteMessage';
import { changeMessage, newReply } from './foldStream';
import { extractMentions } from './mentions';

export type RevertScope = 'all' | 'orchestrator-only';

export interface TurnVerbs {
  /** Sends what stands in the composer. While the creative choices wait for a word, it answers them. */
  sendOrchestratorMessage(mentionedAgentIds?: readonly string[]): Promise<void>;
  /** Asks again for the reply that failed last. */
  retryOrchestratorStream(): Promise<void>;
  /** Ends the run that replies, or waits for an answer. */
  stopOrchestratorStream(): void;
  deleteOrchestratorMessage(messageId: string): Promise<void>;
  /** Takes back the message and what followed it. Answers whether that was done. */
  revertOrchestratorMessage(messageId: string, scope: RevertScope): Promise<boolean>;
  /** How full the model's window would be with what stands in the composer. */
  estimateContextUsage(): Promise<void>;
}

const ATTACHMENTS_ONLY = 'Please use the attached project files.';

interface Turn {
  user: ChatMessage;
  mentionedAgentIds: readonly string[];
  /** Takes back what the transcript shows of it. */
  undo: (messages: ChatMessage[]) => ChatMessage[];
}

export function createTurns(
  { get, set }: ChatStoreAccess,
  session: {
    answerSuspension: (text: string) => Promise<void>;
    /** No stream is followed any more. The reply of a stopped one is read when its run has ended. */
    stopFollowing: (stopped?: { streamId: string; messageId?: string }) => void;
    closeQuestions: () => void;
    /** The rest of what was read anew. */
    showOlder: (projectId: string, pieces: ReturnType<typeof readHistories>) => Promise<void>;
    /** Follows what the main process works on now. */
    followActiveRun: () => void;
    /** The same for who has lost sight of it: the whole reply so far, and its question. */
    syncRunState: (projectId: string) => Promise<void>;
  },
): TurnVerbs {
  /** Answers why the turn did not begin, if so; the transcript is as before then. */
  async function run({ user, mentionedAgentIds, undo }: Turn): Promise<string | undefined> {
    const { activeProject: project } = useProjectStore.getState();
    const { projectId } = get();
    if (!project || project.id !== projectId) return 'No project is open';
    tellUnsavedTexts(placeFields(placeAtWork(project)));
    const reply = newReply(createMessageId());
    const streamId = createMessageId();
    set((chat) => ({
      ...withStreamingStage(chat, 'topic', true),
      orchestratorMessages: [...chat.orchestratorMessages, reply],
      isSendingOrchestrator: true,
      sendError: null,
      activeOrchestratorStreamId: streamId,
      streamingMessageId: reply.id,
    }));
    const { activeSkills = [] } = user;
    let failure: string;
    try {
      // The canvas tells by itself when it cannot be saved; the talk goes on.
      await saveOpenCanvas().catch(() => undefined);
      const isStopped = get().projectId === projectId && get().activeOrchestratorStreamId !== streamId;
      const answer = await appBridge.chat.enqueueOrchestratorRun({
        projectId,
        episodeId: episodeOf(placeAtWork(project)),
        projectTopic: project.topic,
        projectType: project.projectType,
        publishPlatform: project.publishPlatform,
        stageId: 'topic',
        stage: 'topic',
        streamId,
        userMessageId: user.id,
        assistantMessageId: reply.id,
        message: user.content,
        activeSkills: activeSkills.length > 0 ? activeSkills : undefined,
        mentionedAgentIds: mentionedAgentIds.length > 0 ? [...mentionedAgentIds] : undefined,
        model: resolveProjectChatModel(project) || undefined,
      });
      if (isStopped && answer.success) void appBridge.chat.abortStream({ projectId, streamId });
      if (get().projectId !== projectId) return undefined;
      if (answer.success) {
        set({ isSendingOrchestrator: false });
        if (answer.data.queued) waitInQueue(reply.id, streamId);
        return undefined;
      }
      failure = answer.error;
    } catch (error) {
      failure = messageOf(error);
    }
    console.error('[useChatSessionStore] orchestrator stream failed:', failure);
    if (get().projectId !== projectId) return failure;
    session.stopFollowing();
    set(({ orchestratorMessages }) => ({
      isSendingOrchestrator: false,
      orchestratorMessages: undo(orchestratorMessages.filter(({ id }) => id !== reply.id)),
    }));
    return failure || 'Failed to enqueue orchestrator run';
  }

  /** The reply streams when its turn comes. */
  function waitInQueue(replyId: string, streamId: string): void {
    if (get().activeOrchestratorStreamId === streamId) session.stopFollowing();
    set(({ orchestratorMessages }) => ({
      orchestratorMessages: changeMessage(orchestratorMessages, replyId, (message) => ({
        ...message,
        isStreaming: false,
        orchestratorQueueStatus: 'queued',
      })),
    }));
    session.followActiveRun();
  }

  async function askForEstimate(): Promise<void> {
    const { projectId, draftInput, activeSkills, attachments } = get();
    if (!projectId) return;
    const request: ContextUsageRequest = {
      projectId,
      stageId: 'topic',
      draft: draftInput,
      activeSkillIds: activeSkills.map(({ id }) => id),
      attachmentSummaries: attachments.map(({ id, name, size = 0 }) => ({ id, name, byteSize: size })),
    };
    const answer = await appBridge.chat.estimateContextUsage(request);
    if (get().projectId !== projectId) return;
    if (!answer.success) throw new Error(answer.error || 'Unknown error');
    set({ contextUsageEstimate: answer.data, contextUsageError: null });
  }

  return {
    async sendOrchestratorMessage(mentioned) {
      const { projectId, isSendingOrchestrator, draftInput, attachments, activeSkills } = get();
      const written = draftInput.trim();
      const { activeProject } = useProjectStore.getState();
      if (!projectId || activeProject?.id !== projectId || isSendingOrchestrator) return;
      if (!written && attachments.length === 0) return;
      const text = written || ATTACHMENTS_ONLY;

      const { pendingSupervisorSuspend: question } = get();
      if (question) {
        if (question.toolName !== 'confirm_creative_choices') return;
        set({ draftInput: '', attachments: [] });
        return session.answerSuspension(text);
      }

      const user: ChatMessage = {
        id: createMessageId(),
        role: 'user',
        content: text + buildAttachmentBlock(attachments),
        timestamp: new Date().toISOString(),
        stage: 'topic',
        activeSkills: activeSkills.map(({ id }) => id),
      };
      // Before the composer is emptied: the estimate is for what is sent.
      if (get().contextUsageEstimate) void askForEstimate().catch(() => {});
      set(({ orchestratorMessages }) => ({
        orchestratorMessages: [...orchestratorMessages, user],
        draftInput: '',
        attachments: [],
      }));
      const failure = await run({
        user,
        mentionedAgentIds: mentioned ?? extractMentions(text),
        undo: (messages) => messages.filter(({ id }) => id !== user.id),
      });
      if (failure && get().projectId === projectId) {
        // Whatever was typed since stands behind what did not go out.
        set((chat) => ({
          draftInput: [draftInput, chat.draftInput].filter(Boolean).join('\n'),
          attachments: [...attachments, ...chat.attachments],
          sendError: failure,
        }));
      }
    },

    async retryOrchestratorStream() {
      const { orchestratorMessages: messages, projectId } = get();
      const at = messages.findLastIndex(({ role }) => role === 'user');
      const user = messages[at];
      if (!user || selectIsChatBusy(get())) return;
      // The stored reply gives way as well, and the question stays.
      const failed = messages.slice(at + 1).filter(isFailedReply);
      set({ orchestratorMessages: messages.filter((message) => !failed.includes(message)) });
      const failure = await run({
        user,
        mentionedAgentIds: extractMentions(stripAttachmentBlock(user.content)),
        undo: (rest) => [...rest, ...failed],
      });
      if (failure && get().projectId === projectId) set({ sendError: failure });
    },

    stopOrchestratorStream() {
      const { projectId, activeOrchestratorStreamId, streamingMessageId, orchestratorMessages } = get();
      const { pendingSupervisorSuspend, pendingStageApproval, pendingApprovals, workedEpisodeId } = get();
      // After a restart a question waits without a stream.
      const question = pendingSupervisorSuspend ?? pendingStageApproval ?? pendingApprovals.topic;
      const streamId = activeOrchestratorStreamId ?? question?.streamId;
      const messageId =
        streamingMessageId ??
        orchestratorMessages.findLast(({ workflowRunId: id }) => id && id === question?.runId)?.id;
      session.closeQuestions();
      session.stopFollowing(streamId ? { streamId, messageId } : undefined);
      set(({ orchestratorMessages }) => ({
        isSendingOrchestrator: false,
        streamingStageIds: [],
        orchestratorMessages: orchestratorMessages.map((message) =>
          message.isStreaming ? { ...message, isStreaming: false } : message,
        ),
      }));
      if (!projectId) return;
      // What is made for another episode than the reply's goes on.
      if (isOnScreen({ projectId, episodeId: workedEpisodeId })) {
        void usePipelineStore.getState().pausePipeline(projectId);
      }
      if (!streamId) return;
      appBridge.chat
        .abortStream({ projectId, streamId })
        .catch((error) => console.error('[useChatSessionStore] A run was not stopped:', error));
    },

    deleteOrchestratorMessage: (messageId) => deleteMessage({ get, set }, 'topic', messageId),

    async revertOrchestratorMessage(messageId, scope) {
      const { projectId } = get();
      if (!projectId) return false;
      try {
        if (scope === 'all') {
          // What was begun before this message has nothing to do with it, and may be paid for.
          const messages = get().orchestratorMessages;
          const place = messages.findIndex(({ id }) => id === messageId);
          const times = messages.slice(0, place + 1).map(({ timestamp }) => Date.parse(timestamp) || 0);
          await usePipelineStore.getState().cancelRunningWorkflows(projectId, Math.max(0, ...times));
        }
        const answer = await appBridge.chat.revert({ projectId, stageId: 'topic', messageId, scope });
        if (!answer.success) throw new Error(answer.error);
      } catch (error) {
        console.error('[useChatSessionStore] revertOrchestratorMessage failed:', error);
        return false;
      }
      if (get().projectId !== projectId) return true;
      session.closeQuestions();
      session.stopFollowing();
      try {
        const histories = readHistories(projectId);
        const { value: newest } = await histories.next();
        if (newest && get().projectId === projectId) {
          const { orchestratorMessages, subAgentMessages } = newest;
          set({ orchestratorMessages, ...(scope === 'all' && { subAgentMessages, streamingStageIds: [] }) });
          void session.showOlder(projectId, histories);
        }
      } catch (error) {
        console.error('[useChatSessionStore] The chats were not read after a revert:', error);
      }
      // What an earlier message has begun goes on.
      await session.syncRunState(projectId);
      return true;
    },

    async estimateContextUsage() {
      const { projectId, isSendingOrchestrator } = get();
      if (!projectId || isSendingOrchestrator) return;
      set({ contextUsageLoading: true, contextUsageError: null });
      const error = await askForEstimate().then(() => null, messageOf);
      if (get().projectId === projectId) set({ contextUsageLoading: false, contextUsageError: error });
    },
  };
}

/** Whether a reply ended with a failure, and may be asked for again. */
export function isFailedReply({ role, parts, isStreaming }: ChatMessage): boolean {
  return role === 'assistant' && !isStreaming && (parts?.some(({ type }) => type === 'error') ?? false);
}
