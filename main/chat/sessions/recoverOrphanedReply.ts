import { randomUUID } from 'node:crypto';
import { type ChatMessage, normalizeMessageParts } from '../../../common/chat';
import { episodeAtWork } from '../../../common/series';
import { readProjectById } from '../../projects';
import { readDiskMilestoneParts } from '../history/backfillPhaseMilestones';
import type { ChatSessions } from './ChatSessions';

/**
 * A run that was lost leaves a question without a reply, but perhaps plan files. Then a reply that shows these is
 * added and answered.
 */
export async function recoverOrphanedReply(
  sessions: ChatSessions,
  projectId: string,
): Promise<ChatMessage | undefined> {
  const question = findUnanswered(sessions, projectId);
  if (!question) return undefined;
  const project = await readProjectById(projectId);
  const episodeId = question.episodeId ?? (project ? episodeAtWork(project) : undefined);
  const parts = normalizeMessageParts(await readDiskMilestoneParts(projectId, episodeId));
  // A second window may have asked for the same meanwhile.
  if (!parts?.length || !findUnanswered(sessions, projectId)) return undefined;
  const reply: ChatMessage = {
    id: randomUUID(),
    role: 'assistant',
    content: '',
    parts,
    timestamp: new Date().toISOString(),
    episodeId,
    workflowAgentId: 'orchestrator',
    questionId: question.id,
  };
  sessions.upsertMessageInSession(projectId, 'topic', reply);
  return reply;
}

/**
 * The last word with the orchestrator, if the user had it. A chat that has changed since lacks its reply because the
 * user has deleted it.
 */
function findUnanswered(
  { database }: ChatSessions,
  projectId: string,
): { id: string; episodeId?: string } | undefined {
  const [last] = database.execute<{ id: string; role: string; episodeId: string | null; isChanged: number }>({
    sql: `SELECT m.id, m.role, m.episode_id AS episodeId, s.updated_at > m.timestamp AS isChanged
          FROM chat_messages m JOIN chat_sessions s ON s.id = m.session_id
          WHERE s.project_id = ? AND s.stage_id = 'topic' AND (m.role = 'user' OR
            m.role = 'assistant' AND COALESCE(m.workflow_agent_id, '') IN ('', 'orchestrator', 'supervisor'))
          ORDER BY m.sort_order DESC LIMIT 1`,
    args: [projectId],
  }).rows;
  if (last?.role !== 'user' || last.isChanged) return undefined;
  return { id: last.id, episodeId: last.episodeId ?? undefined };
}
