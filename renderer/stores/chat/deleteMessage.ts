import type { ChatMessage } from '../../../common/chat';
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
  const change = (chat: ChatSessionFacts, edit: (messages: ChatMessage[]) => ChatMessage[]) => ({
    ...withStageMessages(chat, stageId, edit(messagesOfStage(chat, stageId))),
    // While a question waits, this is the talk that the user sees.
    ...(stageId === 'topic' && {
      frozenOrchestratorMessages: chat.frozenOrchestratorMessages && edit(chat.frozenOrchestratorMessages),
    }),
  });
  deletedMessageIds.add(messageId);
  set((chat) => change(chat, (messages) => messages.filter(({ id }) => id !== messageId)));
  try {
    const answer = await appBridge.chat.deleteMessage({ projectId, stageId, messageId });
    if (!answer.success) throw new Error(answer.error || 'Failed to delete message');
  } catch (error) {
    deletedMessageIds.delete(messageId);
    console.error('[useChatSessionStore] A message was not deleted:', error);
    useToastStore.getState().addToast({ message: t('chat.notDeleted', { reason: messageOf(error) }) });
    if (get().projectId !== projectId) return;
    // What came meanwhile stays.
    set((chat) =>
      change(chat, (messages) => {
        const next = messages.findIndex(({ id }) => id === before[at + 1]?.id);
        return messages.toSpliced(next < 0 ? messages.length : next, 0, before[at]!);
      }),
    );
  }
}
