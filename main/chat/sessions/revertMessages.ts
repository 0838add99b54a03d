import type { Database } from '../../../platform/database';
import { requireSession, touchSession } from './ChatSessions';

export type RevertScope = 'all' | 'orchestrator-only';

export interface RevertPlan {
  projectId: string;
  sessionId: string;
  /** The memory of direct chats in this stage. */
  threadId: string;
  /** The message and all that follow it. */
  messageIds: string[];
  /** The place of the first of them. */
  order: number;
  /** The runs that wrote them. */
  runIds: string[];
  /** ISO time from which on everything belongs to what is taken back. */
  since: string;
  /** The message that the first run of them answered, where it stays in the chat. */
  keptRequestId?: string;
}

interface MessageRow {
  id: string;
  role: string;
  timestamp: string;
  sort_order: number;
  workflow_run_id: string | null;
}

/** Finds out what a revert to a message takes back, and changes nothing. Reads no contents: they may be damaged. */
export function planRevert(
  database: Database,
  { projectId, stageId, messageId }: { projectId: string; stageId: string; messageId: string },
): RevertPlan {
  const { id: sessionId, threadId } = requireSession(database, projectId, stageId);
  const { rows } = database.execute<MessageRow>({
    sql: `SELECT id, role, timestamp, sort_order, workflow_run_id FROM chat_messages
          WHERE session_id = ? ORDER BY sort_order`,
    args: [sessionId],
  });
  const at = rows.findIndex(({ id }) => id === messageId);
  const target = rows[at];
  if (!target) throw new Error(`Chat message not found: ${messageId}`);
  const taken = rows.slice(at);

  // A reply goes with the work that its question began.
  const question = target.role === 'assistant' ? rows.slice(0, at).findLastIndex(isUser) : -1;
  const begin = question < 0 ? at : question;
  const asked = rows[begin]!.timestamp || new Date().toISOString();
  // It may have waited in the queue while earlier work went on, which stays.
  const earlier = rows
    .slice(0, begin)
    .map(({ timestamp }) => timestamp)
    .sort()
    .at(-1);
  return {
    projectId,
    sessionId,
    threadId,
    messageIds: taken.map(({ id }) => id),
    order: target.sort_order,
    runIds: [...new Set(taken.flatMap((row) => row.workflow_run_id || []))],
    since: earlier && earlier >= asked ? justAfter(earlier) : asked,
    keptRequestId: rows[question]?.id,
  };
}

function isUser({ role }: MessageRow): boolean {
  return role === 'user';
}

export function justAfter(time: string, ms = 1): string {
  const at = Date.parse(time);
  return Number.isNaN(at) ? time : new Date(at + ms).toISOString();
}

/**
 * Takes the messages back, all or none. "all" also takes what the agents wrote in the project's other chats since
 * then; `sparedRunIds` name runs that began earlier and still write there.
 */
export function applyRevert(
  database: Database,
  plan: RevertPlan,
  scope: RevertScope,
  sparedRunIds: readonly string[] = [],
): void {
  const { projectId, sessionId, order } = plan;
  database.transaction(() => {
    if (scope === 'all') {
      const isAgentsWork = `session_id IN (SELECT id FROM chat_sessions WHERE project_id = ? AND id <> ?)
        AND COALESCE(workflow_agent_id, '') NOT IN ('', 'orchestrator')
        AND COALESCE(workflow_run_id, '') NOT IN (SELECT value FROM json_each(?))
        AND (timestamp >= ? OR workflow_run_id IN (SELECT value FROM json_each(?)))`;
      const spared = JSON.stringify(sparedRunIds);
      const args = [projectId, sessionId, spared, plan.since, JSON.stringify(plan.runIds)];
      const others = database.execute<{ id: string }>({
        sql: `SELECT DISTINCT session_id AS id FROM chat_messages WHERE ${isAgentsWork}`,
        args,
      }).rows;
      database.execute({ sql: `DELETE FROM chat_messages WHERE ${isAgentsWork}`, args });
      database.execute({
        sql: 'DELETE FROM chat_messages WHERE session_id = ? AND sort_order >= ?',
        args: [sessionId, order],
      });
      for (const { id } of others) renumber(database, id);
    } else {
      database.execute({
        sql: `DELETE FROM chat_messages WHERE session_id = ? AND sort_order >= ?
                AND COALESCE(workflow_agent_id, '') IN ('', 'orchestrator')`,
        args: [sessionId, order],
      });
      renumber(database, sessionId);
    }
    touchSession(database, sessionId);
  });
}

function renumber(database: Database, sessionId: string): void {
  database.execute({
    sql: `UPDATE chat_messages SET sort_order = placed.place
          FROM (SELECT id, ROW_NUMBER() OVER (ORDER BY sort_order, timestamp, id) - 1 AS place
                FROM chat_messages WHERE session_id = ?) AS placed
          WHERE chat_messages.id = placed.id`,
    args: [sessionId],
  });
}
