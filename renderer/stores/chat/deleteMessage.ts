/*
 * Judges what deleting a chat message would cost, and carries the deletion out. The loss check
 * only reads the session facts. The deletion is optimistic: the message leaves the lists first,
 * then the bridge is asked, and a refusal or a thrown error puts it back and raises a toast. Each
 * edit is applied to the chat as it is at that moment, so messages that arrive during the request
 * survive.
 */
import {
  type ChatMessage,
  isFinishedCanvas,
  type MessagePart,
  parsePhaseMilestone,
} from '../../../common/chat';
import { messageOf } from '../../../common/errors';
import { t } from '../../language';
import { useToastStore } from '../../widgets';
import { deletedMessageIds } from './chatHistory';
import {
  type ChatSessionFacts,
  type ChatStoreAccess,
  messagesOfStage,
  withStageMessages,
} from './chatSessionFacts';

/** What is gone for good with a message of the orchestrator's talk: work that goes on, or the way to make its media. */
export function lossWith(
  message: ChatMessage,
  { orchestratorMessages: messages, streamingMessageId, ...chat }: ChatSessionFacts,
): 'work' | 'card' | undefined {
  const { pendingSupervisorSuspend, pendingStageApproval, pendingApprovals } = chat;
  const question = pendingSupervisorSuspend ?? pendingStageApproval ?? pendingApprovals.topic;
  const isAtWork = ({ id, isStreaming, orchestratorQueueStatus, workflowRunId }: ChatMessage) =>
    isStreaming ||
    id === streamingMessageId ||
    orchestratorQueueStatus === 'queued' ||
    (question !== undefined && workflowRunId === question.runId);
  // A user message stands for the replies up to the next user message: at index 2, with the next
  // one at 5, messages 3 and 4 are checked. Without a next one, the slice runs to the end.
  const at = messages.findIndex(({ id }) => id === message.id);
  const next = messages.findIndex(({ role }, index) => index > at && role === 'user');
  const replies = message.role === 'user' ? messages.slice(at + 1, next < 0 ? undefined : next) : [message];
  // Work outranks a card. An unknown message has index -1, and its slice would begin at the first
  // message, hence the guard.
  if (at >= 0 && replies.some(isAtWork)) return 'work';
  return message.parts?.some(isWayOn) ? 'card' : undefined;
}

function isWayOn({ type, content }: MessagePart): boolean {
  if (type === 'zeravuraru-render-ready') return true;
  const milestone = type === 'phase-milestone' ? parsePhaseMilestone(content) : undefined;
  return milestone !== undefined && isFinishedCanvas(milestone);
}

/** Takes a message out of a stage's chat at once. One that could not be deleted returns to its place. Never rejects. */
export async function deleteMessage(
  { get, set }: ChatStoreAccess,
  stageId: string,
  messageId: string,
): Promise<void> {
  const { projectId } = get();
  const before = messagesOfStage(get(), stageId);
  const at = before.findIndex(({ id }) => id === messageId);
  if (!projectId || at < 0) return;
  // Edits the stage's list and, for "topic", the frozen copy too; a null copy stays null.
  const change = (chat: ChatSessionFacts, edit: (messages: ChatMessage[]) => ChatMessage[]) => ({
    ...withStageMessages(chat, stageId, edit(messagesOfStage(chat, stageId))),
    // While a question waits, this is the talk that the user sees.
    ...(stageId === 'topic' && {
      frozenOrchestratorMessages: chat.frozenOrchestratorMessages && edit(chat.frozenOrchestratorMessages),
    }),
  });
  // Marked before the request starts, and unmarked only if it fails.
  deletedMessageIds.add(messageId);
  set((chat) => change(chat, (messages) => messages.filter(({ id }) => id !== messageId)));
  try {
    const answer = await appBridge.chat.deleteMessage({ projectId, stageId, messageId });
    // A refusal becomes an exception, so both kinds of failure share one way back.
    if (!answer.success) throw new Error(answer.error || 'Failed to delete message');
  } catch (error) {
    deletedMessageIds.delete(messageId);
    console.error('[useChatSessionStore] A message was not deleted:', error);
    useToastStore.getState().addToast({ message: t('chat.notDeleted', { reason: messageOf(error) }) });
    // Another project may have been opened during the request, and its lists must not receive this
    // message.
    if (get().projectId !== projectId) return;
    // What came meanwhile stays.
    set((chat) =>
      change(chat, (messages) => {
        // With b taken from [a, b, c], c is found at 1 and b goes in before it. If the old
        // neighbour is gone, or there was none, it goes to the end.
        const next = messages.findIndex(({ id }) => id === before[at + 1]?.id);
        return messages.toSpliced(next < 0 ? messages.length : next, 0, before[at]!);
      }),
    );
  }
}
