import type { ConnectorPlatform } from '../../common/settings';
import type { Database } from '../../platform/database';
import type { ConnectorChat } from './ConnectorAdapter';

/** A message from a chat that became work, and what its chat is to hear of it. */
export interface OwedReply extends ConnectorChat {
  assistantMessageId: string;
  projectId: string;
  senderId: string;
  /** The platform's id of the question. */
  messageId: string;
}

const TABLE = `
CREATE TABLE IF NOT EXISTS connector_replies (
  assistant_message_id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL,
  platform TEXT NOT NULL,
  chat_id TEXT NOT NULL,
  sender_id TEXT NOT NULL,
  message_id TEXT NOT NULL,
  waiting TEXT NOT NULL DEFAULT 'untold',
  text TEXT,
  delivered_at INTEGER,
  created_at INTEGER NOT NULL,
  UNIQUE (platform, chat_id, message_id)
);
`;

const COLUMNS = `assistant_message_id AS assistantMessageId, project_id AS projectId, platform, chat_id AS chatId,
  sender_id AS senderId, message_id AS messageId`;

/** Platforms hand a message over again for a day at most. */
const KEPT_MS = 7 * 24 * 3600_000;

/**
 * What chats are still to hear, over every restart, until their platform has taken or refused it. A question stays known
 * after that, for it may be handed over again.
 */
export class OwedReplies {
  constructor(private readonly database: Database) {}

  migrate(): void {
    this.database.script(TABLE);
    this.run('DELETE FROM connector_replies WHERE delivered_at < ?', Date.now() - KEPT_MS);
  }

  /** Answers false when the question was taken on before. */
  add(reply: OwedReply): boolean {
    const { assistantMessageId, projectId, platform, chatId, senderId, messageId } = reply;
    const added = this.run(
      `INSERT OR IGNORE INTO connector_replies
         (assistant_message_id, project_id, platform, chat_id, sender_id, message_id, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
      assistantMessageId,
      projectId,
      platform,
      chatId,
      senderId,
      messageId,
      Date.now(),
    );
    return added > 0;
  }

  /** That of a message from a chat. */
  find(assistantMessageId: string): OwedReply | undefined {
    return this.list('assistant_message_id = ?', assistantMessageId)[0];
  }

  /** Those that have no text yet. */
  listOpen(): OwedReply[] {
    return this.list('text IS NULL');
  }

  /** Those of a project whose chat has not heard yet that the run waits for the user; from now on it is to hear so. */
  takeUntold(projectId: string): OwedReply[] {
    const where = "text IS NULL AND waiting = 'untold' AND project_id = ?";
    const untold = this.list(where, projectId);
    this.run(`UPDATE connector_replies SET waiting = 'owed' WHERE ${where}`, projectId);
    return untold;
  }

  setWaiting(assistantMessageId: string, waiting: 'untold' | 'told'): void {
    this.run(
      'UPDATE connector_replies SET waiting = ? WHERE assistant_message_id = ?',
      waiting,
      assistantMessageId,
    );
  }

  setText(assistantMessageId: string, text: string): void {
    this.run(
      'UPDATE connector_replies SET text = ? WHERE assistant_message_id = ?',
      text,
      assistantMessageId,
    );
  }

  /** Without a text its chat is only to hear that the run waits. */
  nextToDeliver(platform: ConnectorPlatform): (OwedReply & { text: string | null }) | undefined {
    const isDue = "delivered_at IS NULL AND (text IS NOT NULL OR waiting = 'owed')";
    return this.list(`${isDue} AND platform = ?`, platform)[0];
  }

  /** What was said stands in the chats; here it is no longer needed. */
  setDelivered(assistantMessageId: string): void {
    this.run(
      `UPDATE connector_replies SET delivered_at = ?, text = '' WHERE assistant_message_id = ?`,
      Date.now(),
      assistantMessageId,
    );
  }

  private list(where: string, ...args: string[]): (OwedReply & { text: string | null })[] {
    const sql = `SELECT ${COLUMNS}, text FROM connector_replies WHERE ${where} ORDER BY rowid`;
    return this.database.execute<OwedReply & { text: string | null }>({ sql, args }).rows;
  }

  private run(sql: string, ...args: (string | number)[]): number {
    return this.database.execute({ sql, args }).rowsAffected;
  }
}
