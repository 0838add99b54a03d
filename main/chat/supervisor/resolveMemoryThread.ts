import { AGENT_TABLES } from '../../../platform/agents';
import type { Database } from '../../../platform/database';

const MEBI = 1024 * 1024;
const LARGEST_THREAD = 20 * MEBI;
const LARGEST_MESSAGE = 2 * MEBI;
const SAFE_THREAD_SUFFIX = ':safe';

/** The memory thread of a chat. One that has grown beyond measure is left behind for good, for a second one. */
export function resolveMemoryThread(database: Database, projectId: string, stageId: string): string {
  const [thread, safe] = memoryThreadsOf(projectId, stageId);
  if (isBegun(database, safe)) return safe;
  const { total, longest } = measure(database, thread);
  return total > LARGEST_THREAD || longest > LARGEST_MESSAGE ? safe : thread;
}

/** The memory thread of a chat, and the one that may follow it. */
export function memoryThreadsOf(projectId: string, stageId: string): [string, string] {
  const thread = `${projectId}/${stageId}`;
  return [thread, thread + SAFE_THREAD_SUFFIX];
}

/** The stage of a thread of the project; empty for any other thread. */
export function stageOfMemoryThread(projectId: string, threadId: string): string {
  const start = `${projectId}/`;
  if (!threadId.startsWith(start)) return '';
  const stageId = threadId.slice(start.length);
  return stageId.endsWith(SAFE_THREAD_SUFFIX) ? stageId.slice(0, -SAFE_THREAD_SUFFIX.length) : stageId;
}

function isBegun(database: Database, threadId: string): boolean {
  const sql = `SELECT 1 FROM ${AGENT_TABLES.messages} WHERE thread_id = ? LIMIT 1`;
  return database.execute({ sql, args: [threadId] }).rows.length > 0;
}

/** In characters. */
function measure(database: Database, threadId: string) {
  return database.execute<{ total: number; longest: number }>({
    sql: `SELECT COALESCE(SUM(LENGTH(content)), 0) AS total, COALESCE(MAX(LENGTH(content)), 0) AS longest
          FROM ${AGENT_TABLES.messages} WHERE thread_id = ?`,
    args: [threadId],
  }).rows[0]!;
}
