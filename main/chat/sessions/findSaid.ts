import type { Forgotten } from '../../../platform/agents';
import type { Database } from '../../../platform/database';

interface MessageRow {
  id: string;
  role: string;
  timestamp: string;
  isNotice: number;
  agentId: string;
  threadId: string;
  questionId: string | null;
}

/** Between the user and the chat's agent. */
const isOwn = ({ isNotice, agentId }: MessageRow) =>
  !isNotice && ['', 'orchestrator', 'supervisor'].includes(agentId);

/**
 * What the agents remember of one message of a chat; nothing for what was never said to or by its agent: notices, and
 * what others wrote into the chat.
 */
export function findSaid(
  database: Database,
  { projectId, stageId, messageId }: { projectId: string; stageId: string; messageId: string },
): { threadId: string; forgotten: Forgotten } | undefined {
  const { rows } = database.execute<MessageRow>({
    sql: `SELECT m.id, m.role, m.timestamp, COALESCE(m.workflow_agent_id, '') AS agentId, s.thread_id AS threadId,
            m.question_id AS questionId,
            m.content = '' AND COALESCE(m.parts_json, '') LIKE '%"context-memory-notice"%' AS isNotice
          FROM chat_messages m JOIN chat_sessions s ON s.id = m.session_id
          WHERE s.project_id = ? AND s.stage_id = ? ORDER BY m.sort_order`,
    args: [projectId, stageId],
  });
  const at = rows.findIndex(({ id }) => id === messageId);
  const message = rows[at];
  if (!message || !isOwn(message)) return undefined;
  const { threadId, timestamp, questionId } = message;
  if (questionId) {
    // By this alone: no message lies between a time and itself.
    const never = { from: timestamp, before: timestamp };
    return { threadId, forgotten: { turns: [{ id: questionId, role: 'assistant' }], ...never } };
  }
  const role = message.role === 'user' ? 'user' : 'assistant';
  const asked = rows.findLastIndex((row, index) => index <= at && row.role === 'user');
  const question = rows[asked];
  // A reply of earlier versions, whose question may be gone: with another one between, that above is not its own.
  if (!question || rows.slice(asked + 1, at).some(isOwn)) return undefined;
  const next = rows.slice(at + 1).find((row) => row.role === 'user');
  const times = { from: question.timestamp, ...(next && { before: next.timestamp }) };
  return { threadId, forgotten: { turns: [{ id: question.id, role }], ...times, role } };
}
