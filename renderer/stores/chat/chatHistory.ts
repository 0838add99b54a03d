import type { ChatMessage } from '../../../common/chat';
import { getPipelineStages } from '../../../common/pipeline';
import { dataOf } from '../dataOf';
import { useProjectStore } from '../projects/useProjectStore';
import { appendMessageDelta, mergeMessagesById } from './chatMessages';
import {
  type ChatSessionFacts,
  type ChatStoreAccess,
  messagesOfStage,
  type PendingMerge,
  withStageMessages,
} from './chatSessionFacts';
import { inStoredOrder, normalizeHistory, splitHistoryByAgent } from './foldStream';

/** What the user has deleted here: a read that began before must not bring it back. */
export const deletedMessageIds = new Set<string>();

function kept(messages: readonly ChatMessage[] | undefined): ChatMessage[] {
  return normalizeHistory(messages).filter(({ id }) => !deletedMessageIds.has(id));
}

/** The kind of the open project, which says which stages it has. */
export function pipelineKindOf(projectId: string | null): string | undefined {
  const { activeProject } = useProjectStore.getState();
  return activeProject?.id === projectId ? activeProject?.pipelineKind : undefined;
}

/** Stored messages, each where it is shown. */
export type StoredMessages = Pick<ChatSessionFacts, 'orchestratorMessages' | 'subAgentMessages'>;

/** So many messages of each chat are in sight, or nearly. */
const IN_SIGHT = 40;
/** Read at once of what is older: a piece that nobody notices. */
const PIECE = 100;

/**
 * The stored chats of a project: what is in sight first, then piece by piece what is older. Those of hidden stages as
 * well: the user may bring one back at any time.
 */
export async function* readHistories(projectId: string): AsyncGenerator<StoredMessages> {
  const stages = getPipelineStages(pipelineKindOf(projectId));
  const stageIds = [...new Set(['topic', ...stages.map(({ stageId }) => stageId)])];
  const read = async (part: { stageIds: string[]; newest: number; before?: number }) => {
    const answer = await appBridge.chat.getProjectHistories({ projectId, ...part });
    return dataOf(answer, 'Failed to load project chat histories').histories;
  };
  const newest = await read({ stageIds, newest: IN_SIGHT });
  yield arrange(projectId, newest);
  for (const stageId of stageIds) {
    for (let before = placeOf(newest[stageId]); before > 0; ) {
      const older = (await read({ stageIds: [stageId], newest: PIECE, before }))[stageId];
      if (!older?.length || placeOf(older) >= before) break;
      before = placeOf(older);
      yield arrange(projectId, { [stageId]: older });
    }
  }
}

const placeOf = ([first]: readonly ChatMessage[] = []) => first?.sortOrder ?? 0;

function arrange(projectId: string, histories: Record<string, ChatMessage[]>): StoredMessages {
  const { orchestratorMessages, subAgentMessagesByStage } = splitHistoryByAgent(
    kept(histories.topic),
    pipelineKindOf(projectId),
  );
  const stageIds = new Set([...Object.keys(histories), ...Object.keys(subAgentMessagesByStage)]);
  const subAgentMessages = Object.fromEntries(
    [...stageIds]
      .filter((id) => id !== 'topic')
      .map((id) => [id, mergeMessagesById(kept(histories[id]), subAgentMessagesByStage[id] ?? [])]),
  );
  return { orchestratorMessages, subAgentMessages };
}

/** Brings a stage's messages up to date with what is stored; `settle` shows before what has streamed. Never rejects. */
export async function mergeStored(
  { get, set }: ChatStoreAccess,
  { stageId, changedIds }: PendingMerge,
  settle: () => void,
): Promise<void> {
  const { projectId } = get();
  if (!projectId) return;
  const known = messagesOfStage(get(), stageId);
  const last = known.reduce((highest, { sortOrder = -1 }) => Math.max(highest, sortOrder), -1);
  const changed = known.filter(({ id }) => changedIds.includes(id));
  const afterSortOrder = Math.min(last, ...changed.map(({ sortOrder = last + 1 }) => sortOrder - 1));
  try {
    const answer = await appBridge.chat.getHistorySince({ projectId, stageId, afterSortOrder });
    if (!answer.success || answer.data.length === 0 || get().projectId !== projectId) return;
    const stored = shownIn(stageId, kept(answer.data), projectId);
    settle();
    set((chat) => {
      const messages = appendMessageDelta(messagesOfStage(chat, stageId), stored);
      return withStageMessages(chat, stageId, inStoredOrder(messages));
    });
  } catch (error) {
    console.error('[useChatSessionStore] mergeFromDb failed:', error);
  }
}

/** What agents wrote into the orchestrator's chat shows in their own. */
function shownIn(stageId: string, messages: ChatMessage[], projectId: string): ChatMessage[] {
  if (stageId !== 'topic') return messages;
  return splitHistoryByAgent(messages, pipelineKindOf(projectId)).orchestratorMessages;
}
