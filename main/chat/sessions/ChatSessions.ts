/*
 * Reads and writes the stored chats, found by project and stage: writes of messages go through one
 * ChatSessionWriter, histories come from readChatSessions. A reply that meets a full disk waits in
 * memory, is laid over the stored messages whenever a history is read, and is tried again by a
 * timer. The waiting replies belong to this instance, so readers must share it to see them, and
 * they are lost when the process ends.
 */
import type { ChatMessage, ChatSession } from '../../../common/chat';
import { type Database, isDiskFull } from '../../../platform/database';
import { ChatSessionWriter } from '../history/ChatSessionWriter';
import { type ChatReadOps, MESSAGE_SELECT, rowToChatMessage } from '../history/chatSessionReadLogic';
import { readChatSessions } from '../history/readChatSessions';

interface SessionRow {
  id: string;
  thread_id: string;
  created_at: string;
  updated_at: string;
  is_compacted: number;
}

export interface UserMessage {
  projectId: string;
  stageId: string;
  userMessageId: string;
  message: string;
  stage?: string;
  episodeId?: string;
  activeSkills?: string[];
}

/** A reply that the disk had no room for. */
interface LateReply {
  projectId: string;
  stageId: string;
  message: ChatMessage;
  /** It was stored on its way. If that is gone, the user has taken it back. */
  wasBegun: boolean;
}

/**
 * Each try that still finds the disk full sets a new timer, so this is also the pause between
 * tries.
 */
const PAUSE_BEFORE_LATE_REPLIES_MS = 5000;

/** The stored chats: one for each stage of a project. */
export class ChatSessions {
  readonly writer: ChatSessionWriter;
  private readonly lateReplies = new Map<string, LateReply>();

  constructor(readonly database: Database) {
    this.writer = new ChatSessionWriter(database);
  }

  /** The chat with its messages, made when missing. */
  async getSession(projectId: string, stageId: string): Promise<ChatSession> {
    this.writer.ensureSession(projectId, stageId);
    // The cast holds because ensureSession has just made sure of the row.
    return (await this.findSession(projectId, stageId)) as ChatSession;
  }

  async findSession(projectId: string, stageId: string): Promise<ChatSession | undefined> {
    const row = this.database.execute<SessionRow>({
      sql: `SELECT id, thread_id, created_at, updated_at, is_compacted FROM chat_sessions
            WHERE project_id = ? AND stage_id = ?`,
      args: [projectId, stageId],
    }).rows[0];
    if (!row) return undefined;
    return {
      id: row.id,
      projectId,
      stageId,
      threadId: row.thread_id,
      createdAt: row.created_at,
      updatedAt: row.updated_at,
      isCompacted: row.is_compacted === 1,
      messages: await this.getHistory(projectId, stageId),
    };
  }

  /** One message of any chat, as it is stored. */
  findMessage(messageId: string): ChatMessage | undefined {
    // The alias m must match the one that MESSAGE_SELECT gives to the messages table. This reads
    // the row alone, without the text of a late reply.
    const row = this.database.execute({ sql: `${MESSAGE_SELECT} WHERE m.id = ?`, args: [messageId] }).rows[0];
    return row && rowToChatMessage(row);
  }

  async getHistory(projectId: string, stageId: string): Promise<ChatMessage[]> {
    // The result is keyed by stage and lacks a stage without messages, hence the empty list.
    return (await this.read('loadSession', { projectId, stageId }))[stageId] ?? [];
  }

  async getHistorySince(projectId: string, stageId: string, afterSortOrder: number): Promise<ChatMessage[]> {
    return (await this.read('loadSessionSince', { projectId, stageId, afterSortOrder }))[stageId] ?? [];
  }

  /** By stage; a stage without messages is missing. */
  getProjectHistories(
    projectId: string,
    stageIds: string[],
    piece: Omit<ChatReadOps['loadProjectHistories'], 'projectId' | 'stageIds'> = {},
  ): Promise<Record<string, ChatMessage[]>> {
    return this.read('loadProjectHistories', { projectId, stageIds, ...piece });
  }

  /** Adds a message to a stage's chat, or changes it in place. */
  upsertMessageInSession(projectId: string, stageId: string, message: ChatMessage): void {
    this.writer.upsertMessage(projectId, stageId, message);
  }

  /** The same for what an agent has said. It is paid for: on a full disk it counts, and is stored once there is room. */
  storeReply(projectId: string, stageId: string, message: ChatMessage): void {
    // A newer version replaces one that still waits. Were the old one left here, its timer could
    // later write old text over the new.
    this.lateReplies.delete(message.id);
    try {
      this.upsertMessageInSession(projectId, stageId, message);
    } catch (error) {
      // Only a full disk is worth waiting for; other errors go to the caller.
      if (!isDiskFull(error)) throw error;
      console.warn('[chat] A reply waits for room on the disk:', error);
      // Asked now, because later a missing row could mean either that it was never written or that
      // it was deleted.
      const wasBegun = this.findMessage(message.id) !== undefined;
      this.lateReplies.set(message.id, { projectId, stageId, message, wasBegun });
      // unref keeps a waiting reply from holding the process open.
      setTimeout(() => this.storeLateReply(message.id), PAUSE_BEFORE_LATE_REPLIES_MS).unref();
    }
  }

  private storeLateReply(id: string): void {
    const late = this.lateReplies.get(id);
    if (!late) return;
    try {
      // A reply with no row at the time of the failure is simply stored. One that had a row is
      // stored only while the row is still there; otherwise it was deleted meanwhile, and writing
      // it would bring it back. A disk that is still full puts it back into the map through
      // storeReply.
      if (!late.wasBegun || this.findMessage(id)) this.storeReply(late.projectId, late.stageId, late.message);
      else this.lateReplies.delete(id);
    } catch (error) {
      // This runs from a timer, where no caller could catch the error.
      console.error('[chat] A late reply was not stored:', error);
    }
  }

  /**
   * Unlike storeReply, this lets a full disk throw, so the caller learns that the question was not
   * stored.
   */
  addUserMessage({ projectId, stageId, userMessageId, message, ...more }: UserMessage): void {
    const { stage, episodeId, activeSkills } = more;
    this.upsertMessageInSession(projectId, stageId, {
      id: userMessageId,
      role: 'user',
      content: message,
      parts: [{ type: 'text', content: message }],
      timestamp: new Date().toISOString(),
      stage,
      episodeId,
      activeSkills,
    });
  }

  deleteSession(projectId: string, stageId: string): void {
    this.writer.deleteSession(projectId, stageId);
  }

  /** The others keep their places. */
  deleteMessage(projectId: string, stageId: string, messageId: string): void {
    // Throws before the transaction begins when the stage has no chat.
    const { id: sessionId } = requireSession(this.database, projectId, stageId);
    this.database.transaction(() => {
      const { rowsAffected } = this.database.execute({
        sql: 'DELETE FROM chat_messages WHERE session_id = ? AND id = ?',
        args: [sessionId, messageId],
      });
      // The id must belong to this very chat: one from another stage matches no row and throws,
      // before updated_at is touched.
      if (rowsAffected === 0) throw new Error(`Chat message not found: ${messageId}`);
      touchSession(this.database, sessionId);
    });
  }

  private async read<Op extends keyof ChatReadOps>(op: Op, args: ChatReadOps[Op]) {
    const histories = await readChatSessions({ database: this.database, writer: this.writer }, op, args);
    if (this.lateReplies.size === 0) return histories;
    // The waiting version wins over the stored one field by field. For other messages the lookup
    // gives undefined, and spreading that adds nothing.
    const whole = (message: ChatMessage) => ({ ...message, ...this.lateReplies.get(message.id)?.message });
    return Object.fromEntries(
      Object.entries(histories).map(([stageId, messages]) => [stageId, messages.map(whole)]),
    );
  }
}

/** Throws when the stage has no chat. */
export function requireSession(
  database: Database,
  projectId: string,
  stageId: string,
): { id: string; threadId: string } {
  const row = database.execute<{ id: string; threadId: string }>({
    sql: 'SELECT id, thread_id AS threadId FROM chat_sessions WHERE project_id = ? AND stage_id = ?',
    args: [projectId, stageId],
  }).rows[0];
  if (!row) throw new Error(`Chat session not found: ${projectId}/${stageId}`);
  return row;
}

/**
 * Runs as a plain statement, so a caller can make it part of its own transaction, as deleteMessage
 * does.
 */
export function touchSession(database: Database, sessionId: string): void {
  database.execute({
    sql: 'UPDATE chat_sessions SET updated_at = ? WHERE id = ?',
    args: [new Date().toISOString(), sessionId],
  });
}
