import type { Forgotten } from '../../../platform/agents';
import { findSaid } from '../sessions/findSaid';
import { withTheirPictures } from '../sessions/forgetPictures';
import {
  applyRevert,
  justAfter,
  planRevert,
  type RevertPlan,
  type RevertScope,
} from '../sessions/revertMessages';
import { memoryThreadsOf } from '../supervisor/resolveMemoryThread';
import type { ChatServices } from './ChatServices';

type Services = Pick<ChatServices, 'chat' | 'runs' | 'directChats' | 'memory'>;

const BEGINNING_OF_TIME = new Date(0).toISOString();

interface MessagePlace {
  projectId: string;
  stageId: string;
  messageId: string;
}

/**
 * Takes a message back with all that followed. Whatever still works on it is ended first, or it would write its
 * reply back; and the agents forget it.
 */
export async function revertChat(
  services: Services,
  { scope = 'all', ...place }: MessagePlace & { scope?: RevertScope },
): Promise<void> {
  const { chat, runs, directChats, memory } = services;
  const { database } = chat.sessions;
  const { messageIds } = planRevert(database, place);
  await directChats.endChatsOf(messageIds);
  await runs.withoutRunsOf(place.projectId, messageIds, async (spared) => {
    // The run that was ended has had its last word by now.
    const plan = planRevert(database, place);
    // A run that goes on is older than all that is taken back, and nothing of this has begun.
    if (!spared) await forget(memory, place, plan, scope);
    const sparedRunIds = [...(spared?.runId ? [spared.runId] : []), ...chat.workflowMessages.runsAtWork()];
    await withTheirPictures(database, place.projectId, () =>
      applyRevert(database, plan, scope, sparedRunIds),
    );
  });
}

async function forget(
  memory: Services['memory'],
  { projectId, stageId }: MessagePlace,
  { threadId, since, keptRequestId, messageIds }: RevertPlan,
  scope: RevertScope,
): Promise<void> {
  // The agents keep in mind what stays in their chats.
  const withSubAgents = scope === 'all';
  const turns = messageIds.map((id): Turn => ({ id }));
  if (keptRequestId) turns.push({ id: keptRequestId, role: 'assistant' });
  for (const id of [...memoryThreadsOf(projectId, stageId), threadId]) {
    // A reply is taken back, and its question stays: the agent must know it as well.
    const [first] = keptRequestId
      ? memory.storage.messagesBetween(id, justBefore(since), '~', { from: 'oldest', limit: 1 })
      : [];
    const from = first?.role === 'user' ? justAfter(first.createdAt) : since;
    await memory.forget(id, { turns, from }, { withSubAgents });
  }
}

type Turn = NonNullable<Forgotten['turns']>[number];

function justBefore(time: string): string {
  return justAfter(time, -1);
}

export async function deleteChat(
  { chat, runs, directChats, memory }: Services,
  projectId: string,
  stageId: string,
): Promise<void> {
  const { sessions } = chat;
  const { rows } = sessions.database.execute<{ id: string }>({
    sql: `SELECT m.id FROM chat_messages m JOIN chat_sessions s ON s.id = m.session_id
          WHERE s.project_id = ? AND s.stage_id = ?`,
    args: [projectId, stageId],
  });
  const messageIds = rows.map(({ id }) => id);
  await directChats.endChatsOf(messageIds);
  await runs.withoutRunsOf(projectId, messageIds, async () => {
    for (const id of memoryThreadsOf(projectId, stageId))
      await memory.forget(id, { from: BEGINNING_OF_TIME });
    await withTheirPictures(sessions.database, projectId, () => sessions.deleteSession(projectId, stageId));
  });
}

export async function deleteChatMessage(
  { chat, runs, directChats, memory }: Services,
  { projectId, stageId, messageId }: MessagePlace,
): Promise<void> {
  const { sessions } = chat;
  await directChats.endChatsOf([messageId]);
  await runs.withoutRunsOf(projectId, [messageId], async () => {
    const said = findSaid(sessions.database, { projectId, stageId, messageId });
    if (said) {
      for (const id of [...memoryThreadsOf(projectId, stageId), said.threadId]) {
        // What they were told of it holds the same words.
        await memory.forget(id, said.forgotten, { withSubAgents: true });
      }
    }
    await withTheirPictures(sessions.database, projectId, () =>
      sessions.deleteMessage(projectId, stageId, messageId),
    );
  });
}
