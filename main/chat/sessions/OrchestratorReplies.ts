import { applyQueueMarker, ORCHESTRATOR_QUEUE_MARKER } from '../../../common/chat';
import { presentFields } from '../../../common/json';
import { translateMain } from '../../requests';
import type { SupervisorStreamResult } from '../supervisor/types';
import type { ChatSessions, UserMessage } from './ChatSessions';
import { notePictures } from './forgetPictures';

/** A message to the orchestrator, and the empty reply that its run will fill. */
export interface StoredRequest extends UserMessage {
  assistantMessageId: string;
}

const IS_REPLY = "role = 'assistant' AND workflow_agent_id = 'orchestrator'";
const HAS_FAILED = `parts_json LIKE '%"type":"error"%'`;
const IS_EMPTY = `content = '' AND (parts_json IS NULL OR parts_json LIKE '%${ORCHESTRATOR_QUEUE_MARKER}%')`;

/** What the run queue keeps of its requests in the chats. */
export class OrchestratorReplies {
  constructor(private readonly sessions: ChatSessions) {}

  /**
   * Stores both messages or none. One whose question is stored already is a retry: the question stays, and the reply
   * that failed gives way.
   */
  storeRequest(request: StoredRequest, isQueued: boolean): void {
    const { database } = this.sessions;
    let forgetPictures: (() => Promise<void>) | undefined;
    database.transaction(() => {
      const question = database.execute<{ session_id: string; sort_order: number }>({
        sql: 'SELECT session_id, sort_order FROM chat_messages WHERE id = ?',
        args: [request.userMessageId],
      }).rows[0];
      if (question) {
        forgetPictures = notePictures(database, request.projectId);
        database.execute({
          sql: `DELETE FROM chat_messages WHERE session_id = ? AND sort_order > ? AND ${IS_REPLY}
                  AND (is_interrupted = 1 OR ${IS_EMPTY} OR ${HAS_FAILED})
                  AND sort_order < (SELECT COALESCE(MIN(sort_order), 1e15) FROM chat_messages
                                    WHERE session_id = ? AND role = 'user' AND sort_order > ?)`,
          args: [question.session_id, question.sort_order, question.session_id, question.sort_order],
        });
      } else {
        this.sessions.addUserMessage(request);
      }
      this.storePlaceholder(request, isQueued);
    });
    void forgetPictures?.();
  }

  /**
   * Who asks again, or goes on with what was broken off, means the episode of that question, whichever is open by now.
   * Answers nothing for a message that speaks for itself.
   */
  recall({ projectId, stageId, userMessageId, message }: StoredRequest): {
    episodeId?: string;
    continues?: string;
  } {
    const asked = this.sessions.findMessage(userMessageId);
    const own = presentFields({ episodeId: asked?.episodeId });
    const goOn = translateMain('chat.interrupted.goOn');
    if (message.trim() !== goOn) return own;
    const [question] = this.sessions.database.execute<{ content: string; episode_id: string | null }>({
      sql: `SELECT m.content, m.episode_id FROM chat_messages m JOIN chat_sessions s ON s.id = m.session_id
            WHERE s.project_id = ? AND s.stage_id = ? AND m.role = 'user' AND TRIM(m.content) <> ?
              AND EXISTS (SELECT 1 FROM chat_messages WHERE session_id = s.id AND (is_interrupted = 1 OR ${HAS_FAILED})
                            AND sort_order > (SELECT MAX(sort_order) FROM chat_messages
                                              WHERE session_id = s.id AND role = 'user'))
            ORDER BY m.sort_order DESC LIMIT 1`,
      args: [projectId, stageId, goOn],
    }).rows;
    if (!question) return own;
    const episodeId = asked?.episodeId ?? question.episode_id ?? undefined;
    return presentFields({ episodeId, continues: question.content });
  }

  /** The empty reply, which waits for its turn or streams by now. */
  storePlaceholder(request: Omit<StoredRequest, 'message'>, isQueued: boolean): void {
    const { projectId, stageId, userMessageId, assistantMessageId, stage, episodeId, activeSkills } = request;
    this.sessions.upsertMessageInSession(projectId, stageId, {
      id: assistantMessageId,
      role: 'assistant',
      content: '',
      parts: applyQueueMarker(undefined, isQueued),
      timestamp: new Date().toISOString(),
      stage,
      episodeId,
      activeSkills,
      workflowAgentId: 'orchestrator',
      questionId: userMessageId,
    });
  }

  /** For a reply that never got any content: it shows why. */
  settleEmptyReply(messageId: string, { status, error, message }: SupervisorStreamResult): void {
    const parts =
      status === 'failed' ? [{ type: 'error', content: error ?? message, status: 'failed' }] : undefined;
    this.sessions.database.execute({
      sql: `UPDATE chat_messages SET is_interrupted = ?, parts_json = ? WHERE id = ? AND ${IS_EMPTY}`,
      args: [status === 'aborted', parts && JSON.stringify(parts), messageId],
    });
  }

  /** The reply that a run has been writing, while it is unfinished. */
  findReplyOfRun(runId: string): string | undefined {
    return this.sessions.database.execute<{ id: string }>({
      sql: `SELECT id FROM chat_messages WHERE workflow_run_id = ? AND ${IS_REPLY} ORDER BY sort_order DESC`,
      args: [runId],
    }).rows[0]?.id;
  }

  /** What the orchestrator has said last in a chat, but for the reply that it is writing. */
  findLastWords(projectId: string, stageId: string, unfinishedId = ''): string | undefined {
    return this.sessions.database.execute<{ content: string }>({
      sql: `SELECT content FROM chat_messages
            WHERE session_id = (SELECT id FROM chat_sessions WHERE project_id = ? AND stage_id = ?)
              AND ${IS_REPLY} AND content <> '' AND id <> ? ORDER BY sort_order DESC LIMIT 1`,
      args: [projectId, stageId, unfinishedId],
    }).rows[0]?.content;
  }

  markInterrupted(messageId: string): void {
    this.sessions.database.execute({
      sql: `UPDATE chat_messages SET is_interrupted = 1, workflow_run_id = NULL,
              parts_json = CASE WHEN ${IS_EMPTY} THEN NULL ELSE parts_json END WHERE id = ?`,
      args: [messageId],
    });
  }

  /** For the program's start: nobody writes the replies any more that its last end cut off, but for runs that wait. */
  interruptLostReplies(waitingReplyIds: string[]): void {
    this.sessions.database.execute({
      sql: `UPDATE chat_messages SET is_interrupted = 1, workflow_run_id = NULL,
              parts_json = CASE WHEN ${IS_EMPTY} THEN NULL ELSE parts_json END
            WHERE ${IS_REPLY} AND is_interrupted = 0 AND (workflow_run_id IS NOT NULL OR ${IS_EMPTY})
              AND id NOT IN (SELECT value FROM json_each(?))`,
      args: [JSON.stringify(waitingReplyIds)],
    });
  }
}
