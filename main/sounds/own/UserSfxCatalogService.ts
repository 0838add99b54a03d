/*
 * Manages the user's own sounds as pairs of a database row and an audio file named after the row's
 * id. An import checks the source path, hashes the content, copies the file and then inserts the
 * row; a deletion removes the row first and the file after it. The content hash identifies a
 * sound, so a second import of the same bytes is refused with the id of the first. Rows become
 * catalog entries in one place, which also builds their local path and playing address.
 */
import { randomUUID } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { messageOf } from '../../../common/errors';
import type { JianyingApp, SfxCatalogEntry, UserSfxMetadata } from '../../../common/sounds';
import { addMissingColumn, type Database, type SqlRow } from '../../../platform/database';
import { copyFileAtomic, withKeyedLock } from '../../../platform/files';
import { getAppDir } from '../../folders';
import { textList } from '../../remote';
import { explainFailure } from '../../requests';

import { buildSfxlibUrl } from '../schemes/sfxAudioUrls';
import { hashFile } from './hashFile';
import { type JianyingPathEnv, resolveJianyingCachePath } from './jianyingCachePaths';
import { UserSfxCatalogError } from './UserSfxCatalogError';

/**
 * The UNIQUE source_hash backs the rule that the same content is held once, beyond the check made
 * during an import.
 */
const SCHEMA = `
CREATE TABLE IF NOT EXISTS user_sfx_catalog (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  category_id TEXT NOT NULL DEFAULT '',
  category_name TEXT NOT NULL DEFAULT '',
  aliases TEXT NOT NULL,
  tags TEXT NOT NULL,
  prompt_examples TEXT NOT NULL,
  duration_seconds REAL NOT NULL,
  license TEXT NOT NULL DEFAULT 'jianying-import',
  enabled INTEGER NOT NULL DEFAULT 1,
  sort_order INTEGER NOT NULL DEFAULT 10000,
  file_name TEXT NOT NULL,
  source_app TEXT NOT NULL,
  source_path TEXT NOT NULL,
  source_hash TEXT NOT NULL UNIQUE,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
);`;
const INDEX =
  'CREATE INDEX IF NOT EXISTS idx_user_sfx_enabled ON user_sfx_catalog (enabled, category_id, sort_order);';
/**
 * The place of a new sound that names none; it equals the default of sort_order in the schema.
 */
const LAST = 10_000;

/** The user's own sounds: their files in a folder of the library, what is known of them in the memory database. */
export class UserSfxCatalogService {
  private readonly db: Database;
  private readonly libraryDir: string;
  private readonly pathEnv: JianyingPathEnv | undefined;

  constructor({
    db,
    libraryDir = join(getAppDir(), 'sfx-library'),
    jianyingPathEnv,
  }: {
    db: Database;
    libraryDir?: string;
    jianyingPathEnv?: JianyingPathEnv;
  }) {
    this.db = db;
    this.libraryDir = libraryDir;
    this.pathEnv = jianyingPathEnv;
    // The order matters: the table must exist before columns can be added to it, and the index
    // needs category_id.
    db.script(SCHEMA);
    for (const column of ['category_id', 'category_name']) {
      addMissingColumn(db, 'user_sfx_catalog', column, "TEXT NOT NULL DEFAULT ''");
    }
    db.script(INDEX);
    // Recursive also means that a folder which exists already is no error.
    mkdirSync(libraryDir, { recursive: true });
  }

  /** All that are switched on. */
  listEntries(): SfxCatalogEntry[] {
    // Sounds with the same sort order, such as imports that named none, follow by name.
    const { rows } = this.db.execute(
      'SELECT * FROM user_sfx_catalog WHERE enabled = 1 ORDER BY sort_order, name',
    );
    return rows.map((row) => this.entryOf(row));
  }

  /** Nothing for a sound that is switched off. */
  getById(id: string): SfxCatalogEntry | undefined {
    return this.findWhere('id = ? AND enabled = 1', id);
  }

  /** Also one that is switched off. */
  getBySourceHash(hash: string): SfxCatalogEntry | undefined {
    return this.findWhere('source_hash = ?', hash);
  }

  /** Copies a sound out of the cache of an editing program. Each sound is taken once, whatever it is called. */
  async importFromSource(request: {
    sourcePath: string;
    sourceApp: JianyingApp;
    metadata: UserSfxMetadata;
  }): Promise<{ entryId: string }> {
    // Gives the real path with links followed, and this path is what gets hashed, copied and
    // stored. Any failure here reaches the caller as INVALID_SOURCE.
    const source = await resolveJianyingCachePath(request.sourcePath, this.pathEnv).catch((error) => {
      throw new UserSfxCatalogError('INVALID_SOURCE', messageOf(error, 'Invalid source path'));
    });
    const hash = await hashFile(source);
    // The lock goes by content, not by path. When two copies of one sound are imported at once,
    // the second waits, then finds the first one's row and is refused instead of copying the file
    // again.
    return withKeyedLock(`sfx-import:${hash}`, async () => {
      const existing = this.getBySourceHash(hash);
      if (existing) {
        throw new UserSfxCatalogError('ALREADY_IMPORTED', `Already imported as ${existing.id}`, existing.id);
      }
      const id = randomUUID();
      // Guitar.WAV becomes the id followed by .wav; a source without an extension gets .mp3.
      const fileName = `${id}${extname(source).toLowerCase() || '.mp3'}`;
      const file = join(this.libraryDir, fileName);
      // The file comes before the row, so that no row is written for a sound whose copy failed.
      await copyFileAtomic(source, file).catch((error) => {
        throw new UserSfxCatalogError('COPY_FAILED', explainFailure(error, 'Failed to copy audio file'));
      });
      try {
        this.insert(id, request.metadata, { fileName, sourceApp: request.sourceApp, source, hash });
      } catch (error) {
        // Without its row the copy could not be found again, so it is removed. A failure to remove
        // it is swallowed, and the caller gets the error of the insert.
        await rm(file, { force: true }).catch(() => undefined);
        throw error;
      }
      return { entryId: id };
    });
  }

  /** Replaces what is said of a sound; its place in the lists stays unless a new one is named. */
  updateEntry(id: string, metadata: UserSfxMetadata): void {
    // Looks only among enabled sounds, so one that is switched off is answered with NOT_FOUND.
    const entry = this.getById(id);
    if (!entry) throw notFound(id);
    // A sound at place 20 stays there when the metadata has no sortOrder. created_at and the
    // origin of the file are not among the fields and remain as they were.
    const fields = { ...fieldsOf(metadata, entry.sortOrder), updated_at: new Date().toISOString() };
    const changes = Object.keys(fields).map((column) => `${column} = ?`);
    const sql = `UPDATE user_sfx_catalog SET ${changes.join(', ')} WHERE id = ?`;
    // The values follow the order of the keys above, and the id comes last for the WHERE clause.
    this.db.execute({ sql, args: [...Object.values(fields), id] });
  }

  /** Also one that is switched off. */
  async deleteEntry(id: string): Promise<void> {
    const sql = 'SELECT file_name FROM user_sfx_catalog WHERE id = ?';
    // The file name has to be read before the row goes, as it is stored nowhere else.
    const [row] = this.db.execute<{ file_name: string }>({ sql, args: [id] }).rows;
    if (!row) throw notFound(id);
    this.db.execute({ sql: 'DELETE FROM user_sfx_catalog WHERE id = ?', args: [id] });
    // The sound is gone from the lists by now, so a file that cannot be removed does not make the
    // deletion fail.
    await rm(join(this.libraryDir, row.file_name), { force: true }).catch(() => undefined);
  }

  private insert(
    id: string,
    metadata: UserSfxMetadata,
    origin: { fileName: string; sourceApp: JianyingApp; source: string; hash: string },
  ): void {
    // One moment for both times, so a sound that was never changed has equal created_at and
    // updated_at.
    const now = new Date().toISOString();
    const fields = {
      id,
      ...fieldsOf(metadata, LAST),
      file_name: origin.fileName,
      source_app: origin.sourceApp,
      source_path: origin.source,
      source_hash: origin.hash,
      created_at: now,
      updated_at: now,
    };
    const columns = Object.keys(fields);
    // Columns, placeholders and values all derive from the same object, which keeps them in step
    // when a field is added.
    const sql = `INSERT INTO user_sfx_catalog (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`;
    this.db.execute({ sql, args: Object.values(fields) });
  }

  /**
   * The condition becomes part of the SQL text, so it must be a fixed string of this class with
   * one placeholder; what comes from outside goes into value.
   */
  private findWhere(condition: string, value: string): SfxCatalogEntry | undefined {
    const sql = `SELECT * FROM user_sfx_catalog WHERE ${condition}`;
    const [row] = this.db.execute({ sql, args: [value] }).rows;
    return row && this.entryOf(row);
  }

  private entryOf(row: SqlRow): SfxCatalogEntry {
    // Built from the id rather than stored. It serves as both ossUrl and previewUrl, so code that
    // expects a hosted address gets one for the local file too.
    const url = buildSfxlibUrl(String(row.id));
    return {
      id: String(row.id),
      name: String(row.name),
      categoryId: String(row.category_id),
      categoryName: String(row.category_name),
      aliases: textList(row.aliases),
      tags: textList(row.tags),
      promptExamples: textList(row.prompt_examples),
      ossUrl: url,
      durationSeconds: Number(row.duration_seconds),
      license: String(row.license),
      enabled: row.enabled === 1,
      sortOrder: Number(row.sort_order),
      createdAt: String(row.created_at),
      updatedAt: String(row.updated_at),
      localPath: join(this.libraryDir, String(row.file_name)),
      source: 'user',
      previewUrl: url,
      isUserOwned: true,
    };
  }
}

/** The columns that the user decides about. */
function fieldsOf(metadata: UserSfxMetadata, sortOrder: number) {
  // The lists are stored as JSON text, which textList reads back. A missing enabled means switched
  // on, and a sortOrder of 0 is kept because only null and undefined fall back.
  return {
    name: metadata.name,
    category_id: metadata.categoryId,
    aliases: JSON.stringify(metadata.aliases),
    tags: JSON.stringify(metadata.tags),
    prompt_examples: JSON.stringify(metadata.promptExamples),
    duration_seconds: metadata.durationSeconds,
    license: metadata.license,
    enabled: metadata.enabled !== false,
    sort_order: metadata.sortOrder ?? sortOrder,
  };
}

function notFound(id: string): UserSfxCatalogError {
  return new UserSfxCatalogError('NOT_FOUND', `User SFX entry not found: ${id}`);
}
