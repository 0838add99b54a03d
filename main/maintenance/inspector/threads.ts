/*
 * Reads threads, sessions and messages from two places in one database: the tables of the agents
 * and those of the chat. For the messages of a thread the agents' table is asked first and the
 * chat is the fallback, whereas in the list of all threads the chat's entry wins. Most of these
 * reads go through `unlessBroken`, so a table that fails yields no rows and the other one is still
 * shown.
 */
import { join } from 'node:path';
import type { ChatSessionEntry, MemoryThreadEntry, StageThreadEntry, ThreadMessage } from '../../../bridge';
import { isPlainObject, textOf, tryParseJson } from '../../../common/json';
import { AGENT_TABLES } from '../../../platform/agents';
import type { Database, RowReader } from '../../../platform/database';
import { readProjectTopicFromDir } from '../../compositions';
import { listSeenFolders } from '../../projects';
import { projectIdFromResourceId } from '../storage/projectResources';

/**
 * Ends before any WHERE, so that `listSessions` can narrow it to a project while `listChatThreads`
 * runs it as it stands.
 */
const CHAT_SESSIONS = `
SELECT id, project_id AS projectId, stage_id AS stageId, thread_id AS threadId, created_at AS createdAt,
  updated_at AS updatedAt, is_compacted = 1 AS isCompacted,
  (SELECT COUNT(*) FROM chat_messages WHERE session_id = chat_sessions.id) AS messageCount
FROM chat_sessions`;

export function listSessions(database: Database, { projectId }: { projectId: string }): ChatSessionEntry[] {
  const sql = `${CHAT_SESSIONS} WHERE project_id = ? ORDER BY updated_at DESC`;
  const { rows } = database.execute<ChatSessionEntry>({ sql, args: [projectId] });
  // The query gives `isCompacted` as a number or NULL, which becomes a real boolean here.
  return rows.map((row) => ({ ...row, isCompacted: Boolean(row.isCompacted) }));
}

/** More at once would hold up the main process, which hands them on. */
const PART_LENGTH = 200_000;

/** What the agents remember of a thread, else what its chat shows. With an offset only as much as is sent at once. */
export function getMessages(
  database: Database,
  { threadId, offset }: { threadId: string; offset?: number },
): ThreadMessage[] {
  // Counts the characters of all text cells, ids and roles included. It is shared by the reads
  // below and not set back between them, as another read follows only when the one before returned
  // no rows.
  let length = 0;
  const part: RowReader = {
    readCell(cell) {
      if (typeof cell === 'string') length += cell.length;
      return cell;
    },
    // An offset of 0 asks for a first part and is limited; only a missing offset reads the whole
    // thread.
    hasEnough: () => offset !== undefined && length >= PART_LENGTH,
  };
  const read = (list: typeof listRemembered, from = 0) =>
    unlessBroken(() => list(database, [threadId, from], part));
  const remembered = read(listRemembered, offset);
  // The end of what is remembered is not the place to go on with the chat.
  const isOver = remembered.length > 0 || (offset && read(listRemembered).length > 0);
  // With 120 remembered messages and an offset of 120 the first read is empty, but the second
  // finds rows from the start on, so the answer is an empty list and not the chat from its message
  // 120 on.
  return isOver ? remembered : read(listChatMessages, offset);
}

type Range = [threadId: string, offset: number];

function listRemembered(database: Database, args: Range, reader: RowReader): ThreadMessage[] {
  // SQLite takes an OFFSET only together with a LIMIT, and -1 means no limit.
  const sql = `SELECT id, thread_id AS threadId, role, content, createdAt FROM ${AGENT_TABLES.messages}
    WHERE thread_id = ? ORDER BY createdAt LIMIT -1 OFFSET ?`;
  return database.execute<ThreadMessage>({ sql, args }, reader).rows;
}

function listChatMessages(database: Database, args: Range, reader: RowReader): ThreadMessage[] {
  const sql = `SELECT m.id, s.thread_id AS threadId, m.role, m.content, m.timestamp AS createdAt, m.parts_json AS parts
    FROM chat_sessions s JOIN chat_messages m ON m.session_id = s.id WHERE s.thread_id = ? ORDER BY m.sort_order
    LIMIT -1 OFFSET ?`;
  const { rows } = database.execute<ThreadMessage & { parts: string | null }>({ sql, args }, reader);
  return rows.map(({ parts, ...message }) => ({
    ...message,
    content: message.content || textOfParts(parts),
  }));
}

function textOfParts(json: string | null): string {
  const parts = tryParseJson(json ?? '');
  if (!Array.isArray(parts)) return '';
  // The `content` of a part goes before its `text`, and parts with neither are dropped:
  // `[{"content":"a"},{"text":"b"},5]` gives "a" and "b" on two lines.
  const texts = parts.map((part) => isPlainObject(part) && (textOf(part.content) ?? textOf(part.text)));
  return texts.filter(Boolean).join('\n');
}

/** The threads of all projects, newest first. A chat stands in for the remembered thread of its id. */
export async function listAllThreads(
  database: Database,
  { projectsDir }: { projectsDir: string },
): Promise<StageThreadEntry[]> {
  const topics = await readTopicsElsewhere(database, projectsDir);
  const threads = [
    ...unlessBroken(() => listRememberedThreads(database)),
    ...unlessBroken(() => listChatThreads(database)),
  ];
  // A map keeps the last value set for a key, so the chat threads must come second in the list to
  // replace the remembered ones.
  return [...new Map(threads.map((thread) => [thread.id, thread])).values()]
    .sort((one, other) => timeOf(other.updatedAt) - timeOf(one.updatedAt))
    .map((thread) => {
      const projectTopic = topics.get(projectIdFromResourceId(thread.resourceId));
      // An empty topic, the fallback for a folder that cannot be read, is left out of the entry.
      return { ...thread, ...stageOf(thread.resourceId), ...(projectTopic && { projectTopic }) };
    });
}

/** Of the projects that were seen last in another folder, as far as it can be read. */
async function readTopicsElsewhere(database: Database, projectsDir: string): Promise<Map<string, string>> {
  const elsewhere = [...listSeenFolders(database)].filter(([, folder]) => folder !== projectsDir);
  const read = elsewhere.map(
    async ([id, folder]) => [id, await readProjectTopicFromDir(join(folder, id), '')] as const,
  );
  return new Map(await Promise.all(read));
}

function listRememberedThreads(database: Database): MemoryThreadEntry[] {
  const { threads, messages } = AGENT_TABLES;
  const sql = `SELECT id, resourceId, title, createdAt, updatedAt,
      (SELECT COUNT(*) FROM ${messages} WHERE thread_id = ${threads}.id) AS messageCount
    FROM ${threads}`;
  return database.execute<MemoryThreadEntry>(sql).rows;
}

function listChatThreads(database: Database): MemoryThreadEntry[] {
  // The resource id is put together as project and stage with "_" between, the form that `stageOf`
  // takes apart again.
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
  // Only the first "_" separates: `p1_plan_b` gives the stage `plan_b`. An id without "_" has no
  // stage, and both fields stay away.
  const [, ...rest] = resourceId.split('_');
  const stage = rest.join('_');
  return rest.length > 0 ? { stageId: stage, stageLabel: stage } : {};
}

function timeOf(date: string): number {
  // A date that cannot be parsed counts as 0 and sorts last. NaN would leave the sort without a
  // consistent order.
  return Date.parse(date) || 0;
}

/** The agents' tables belong to their framework: one that cannot be read costs its own rows only. */
function unlessBroken<Row>(read: () => Row[]): Row[] {
  // Catches only what is thrown while `read` runs, so `read` has to be synchronous; the rejection
  // of a promise would pass by.
  try {
    return read();
  } catch (error) {
    console.warn('[memory] Threads cannot be read:', error);
    return [];
  }
}
