import type { ChatSessionEntry, MemoryThreadEntry, StageThreadEntry, ThreadMessage } from '../../../bridge';
import { isPlainObject, textOf, tryParseJson } from '../../../common/json';
import { AGENT_TABLES } from '../../../platform/agents';
import type { Database } from '../../../platform/database';

const CHAT_SESSIONS = `
SELECT id, project_id AS projectId, stage_id AS stageId, thread_id AS threadId, created_at AS createdAt,
  updated_at AS updatedAt, is_compacted = 1 AS isCompacted,
  (SELECT COUNT(*) FROM chat_messages WHERE session_id = chat_sessions.id) AS messageCount
FROM chat_sessions`;

export function listSessions(database: Database, { projectId }: { projectId: string }): ChatSessionEntry[] {
  const sql = `${CHAT_SESSIONS} WHERE project_id = ? ORDER BY updated_at DESC`;
  const { rows } = database.execute<ChatSessionEntry>({ sql, args: [projectId] });
  return rows.map((row) => ({ ...row, isCompacted: Boolean(row.isCompacted) }));
}

/** What the agents remember of a thread, else what its chat shows. */
export function getMessages(database: Database, { threadId }: { threadId: string }): ThreadMessage[] {
  const remembered = unlessBroken(() => listRemembered(database, threadId));
  return remembered.length > 0 ? remembered : unlessBroken(() => listChatMessages(database, threadId));
}

function listRemembered(database: Database, threadId: string): ThreadMessage[] {
  const sql = `SELECT id, thread_id AS threadId, role, content, createdAt FROM ${AGENT_TABLES.messages}
    WHERE thread_id = ? ORDER BY createdAt`;
  return database.execute<ThreadMessage>({ sql, args: [threadId] }).rows;
}

function listChatMessages(database: Database, threadId: string): ThreadMessage[] {
  const sql = `SELECT m.id, s.thread_id AS threadId, m.role, m.content, m.timestamp AS createdAt, m.parts_json AS parts
    FROM chat_sessions s JOIN chat_messages m ON m.session_id = s.id WHERE s.thread_id = ? ORDER BY m.sort_order`;
  const { rows } = database.execute<ThreadMessage & { parts: string | null }>({ sql, args: [threadId] });
  return rows.map(({ parts, ...message }) => ({
    ...message,
    content: message.content || textOfParts(parts),
  }));
}

function textOfParts(json: string | null): string {
  const parts = tryParseJson(json ?? '');
  if (!Array.isArray(parts)) return '';
  const texts = parts.map((part) => isPlainObject(part) && (textOf(part.content) ?? textOf(part.text)));
  return texts.filter(Boolean).join('\n');
}

/** The threads of all projects, newest first. A chat stands in for the remembered thread of its id. */
export function listAllThreads(database: Database): StageThreadEntry[] {
  const threads = [
    ...unlessBroken(() => listRememberedThreads(database)),
    ...unlessBroken(() => listChatThreads(database)),
  ];
  return [...new Map(threads.map((thread) => [thread.id, thread])).values()]
    .sort((one, other) => timeOf(other.updatedAt) - timeOf(one.updatedAt))
    .map((thread) => ({ ...thread, ...stageOf(thread.resourceId) }));
}

function listRememberedThreads(database: Database): MemoryThreadEntry[] {
  const { threads, messages } = AGENT_TABLES;
  const sql = `SELECT id, resourceId, title, createdAt, updatedAt,
      (SELECT COUNT(*) FROM ${messages} WHERE thread_id = ${threads}.id) AS messageCount
    FROM ${threads}`;
  return database.execute<MemoryThreadEntry>(sql).rows;
}

function listChatThreads(database: Database): MemoryThreadEntry[] {
  return database.execute<ChatSessionEntry>(CHAT_SESSIONS).rows.map((session) => ({
    id: session.threadId,
    resourceId: `${session.projectId}_${session.stageId}`,
    title: session.stageId,
    createdAt: session.createdAt,
    updatedAt: session.updatedAt,
    messageCount: session.messageCount,
  }));
}

function stageOf(resourceId: string): Pick<StageThreadEntry, 'stageId' | 'stageLabel'> {
  const [, ...rest] = resourceId.split('_');
  const stage = rest.join('_');
  return rest.length > 0 ? { stageId: stage, stageLabel: stage } : {};
}

function timeOf(date: string): number {
  return Date.parse(date) || 0;
}

/** The agents' tables belong to their framework: one that cannot be read costs its own rows only. */
function unlessBroken<Row>(read: () => Row[]): Row[] {
  try {
    return read();
  } catch (error) {
    console.warn('[memory] Threads cannot be read:', error);
    return [];
  }
}
