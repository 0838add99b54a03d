/*
 * One SQLite table holds which project each chat talks to. Call migrate before anything else,
 * since the other methods expect the table with all its columns. Writes go through upsert, which
 * is keyed by platform and chat and reads the row back; all reads share one query that turns
 * stored numbers into booleans.
 */
import { randomUUID } from 'node:crypto';
import type { ConnectorPlatform } from '../../common/settings';
import { addMissingColumn, type Database } from '../../platform/database';
import type { ConnectorChat } from './ConnectorAdapter';

/** Which project a chat talks to. */
export interface ConnectorBinding extends ConnectorChat {
  /**
   * Made at the first binding and kept when the chat moves to another project.
   */
  id: string;
  chatTitle: string | null;
  projectId: string;
  /** Whether the chat is told of events. */
  pushEnabled: boolean;
  /** The platform's id of the person who answers for it; none from earlier versions. */
  madeBy: string | null;
  /** Whether that person is alone there with the studio. */
  isPrivate: boolean;
  /**
   * Milliseconds of the first binding; binding again changes only updatedAt.
   */
  createdAt: number;
  updatedAt: number;
}

/**
 * The upsert relies on UNIQUE (platform, chat_id): without it SQLite rejects the ON CONFLICT
 * clause. IF NOT EXISTS leaves a table that is already there as it is, so a column added here
 * alone would not reach existing databases.
 */
const TABLE = `
CREATE TABLE IF NOT EXISTS connector_bindings (
  id TEXT PRIMARY KEY,
  platform TEXT NOT NULL CHECK (platform IN ('feishu', 'telegram')),
  chat_id TEXT NOT NULL,
  chat_title TEXT,
  project_id TEXT NOT NULL,
  push_enabled INTEGER NOT NULL DEFAULT 1,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  UNIQUE (platform, chat_id)
);
CREATE INDEX IF NOT EXISTS idx_connector_bindings_project ON connector_bindings (project_id);
`;

/** The chats that are bound to a project, one project each. */
export class ConnectorBindingStore {
  constructor(private readonly database: Database) {}

  migrate(): void {
    this.database.script(TABLE);
    addMissingColumn(this.database, 'connector_bindings', 'made_by', 'TEXT');
    // SQLite adds a NOT NULL column only with a default. With 0, older bindings count as not
    // private.
    addMissingColumn(this.database, 'connector_bindings', 'is_private', 'INTEGER NOT NULL DEFAULT 0');
  }

  /** Binds a chat, or moves it to another project. */
  upsert(
    binding: ConnectorChat &
      Pick<ConnectorBinding, 'projectId' | 'madeBy'> &
      Partial<Pick<ConnectorBinding, 'chatTitle' | 'pushEnabled' | 'isPrivate'>>,
  ): ConnectorBinding {
    // What is left out falls back to the default and not to the stored value: a chat with
    // pushEnabled false that is bound again without that field gets true.
    const { platform, chatId, chatTitle, projectId, madeBy, pushEnabled = true, isPrivate = false } = binding;
    const now = Date.now();
    // On a conflict id and created_at are not in the update, so the new UUID is dropped and the
    // old row keeps both.
    this.database.execute({
      sql: `INSERT INTO connector_bindings
              (id, platform, chat_id, chat_title, project_id, push_enabled, made_by, is_private, created_at, updated_at)
            VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
            ON CONFLICT (platform, chat_id) DO UPDATE SET chat_title = excluded.chat_title,
              project_id = excluded.project_id, push_enabled = excluded.push_enabled, made_by = excluded.made_by,
              is_private = excluded.is_private, updated_at = excluded.updated_at`,
      args: [randomUUID(), platform, chatId, chatTitle, projectId, pushEnabled, madeBy, isPrivate, now, now],
    });
    // Read back because the row may carry an older id and creation time than those passed in.
    const stored = this.findByChat(platform, chatId);
    if (!stored) throw new Error('Failed to upsert connector binding');
    return stored;
  }

  findByChat(platform: ConnectorPlatform, chatId: string): ConnectorBinding | undefined {
    return this.list('WHERE platform = ? AND chat_id = ?', platform, chatId)[0];
  }

  /** The latest change first. */
  listAll(): ConnectorBinding[] {
    return this.list('');
  }

  deleteById(id: string): void {
    this.database.execute({ sql: 'DELETE FROM connector_bindings WHERE id = ?', args: [id] });
  }

  /**
   * The `where` text becomes part of the SQL as it stands, so it must be fixed text, with values
   * passed as `args` for its question marks.
   */
  private list(where: string, ...args: string[]): ConnectorBinding[] {
    // SQLite has no boolean type: both flags come back as 0 or 1 and are compared with 1 below.
    type Row = Omit<ConnectorBinding, 'pushEnabled' | 'isPrivate'> & {
      pushEnabled: number;
      isPrivate: number;
    };
    const { rows } = this.database.execute<Row>({
      sql: `SELECT id, platform, chat_id AS chatId, chat_title AS chatTitle, project_id AS projectId,
              push_enabled AS pushEnabled, made_by AS madeBy, is_private AS isPrivate, created_at AS createdAt, updated_at AS updatedAt
            FROM connector_bindings ${where} ORDER BY updated_at DESC`,
      args,
    });
    return rows.map((row) => ({
      ...row,
      pushEnabled: row.pushEnabled === 1,
      isPrivate: row.isPrivate === 1,
    }));
  }
}
