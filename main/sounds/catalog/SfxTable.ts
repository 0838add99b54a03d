import type { SfxCatalogEntry } from '../../../common/sounds';
import type { Database, SqlRow } from '../../../platform/database';
import { addMissingColumns } from './addMissingColumns';
import { numberOr, textList, textOr } from './cells';

const SCHEMA = `
CREATE TABLE IF NOT EXISTS sfx_catalog_cache (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  category TEXT NOT NULL DEFAULT '',
  category_id TEXT NOT NULL DEFAULT '',
  category_name TEXT NOT NULL DEFAULT '',
  aliases TEXT NOT NULL,
  tags TEXT NOT NULL,
  prompt_examples TEXT NOT NULL,
  oss_url TEXT NOT NULL,
  oss_key TEXT,
  duration_seconds REAL NOT NULL,
  license TEXT NOT NULL,
  enabled INTEGER NOT NULL,
  sort_order INTEGER NOT NULL,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  local_path TEXT,
  last_synced_at INTEGER NOT NULL
);`;
const INDEX = `
DROP INDEX IF EXISTS idx_sfx_catalog_cache_enabled;
CREATE INDEX idx_sfx_catalog_cache_enabled ON sfx_catalog_cache (enabled, category_id, sort_order);`;
const COLUMNS = [
  ...[
    'id',
    'name',
    'category',
    'category_id',
    'category_name',
    'aliases',
    'tags',
    'prompt_examples',
    'oss_url',
  ],
  ...['oss_key', 'duration_seconds', 'license', 'enabled', 'sort_order', 'created_at', 'updated_at'],
  ...['local_path', 'last_synced_at'],
];

export type SfxPlace = Pick<SfxCatalogEntry, 'id' | 'name' | 'sortOrder' | 'source'>;

/** The copy of the hosted sounds in the memory database. */
export class SfxTable {
  constructor(private readonly database: Database) {
    database.script(SCHEMA);
    addMissingColumns(database, 'sfx_catalog_cache', ['category', 'category_id', 'category_name']);
    database.script(INDEX);
  }

  list(): SfxCatalogEntry[] {
    const sql = 'SELECT * FROM sfx_catalog_cache WHERE enabled = 1';
    return this.database.execute(sql).rows.map((row) => readSfxRow(row, row.category_name));
  }

  /** What their order follows from, without reading all that is known of them. */
  listPlaces(categoryId?: string): SfxPlace[] {
    const sql = `SELECT id, name, sort_order AS sortOrder FROM sfx_catalog_cache WHERE enabled = 1${categoryId ? ' AND category_id = ?' : ''}`;
    const { rows } = this.database.execute<Omit<SfxPlace, 'source'>>({
      sql,
      args: categoryId ? [categoryId] : [],
    });
    return rows.map((row) => ({ ...row, source: 'cloud' }));
  }

  find(id: string): SfxCatalogEntry | undefined {
    const sql = 'SELECT * FROM sfx_catalog_cache WHERE id = ? AND enabled = 1';
    const [row] = this.database.execute({ sql, args: [id] }).rows;
    return row && readSfxRow(row, row.category_name);
  }

  /** To be called within a transaction. */
  replace(entries: readonly SfxCatalogEntry[], now = Date.now()): void {
    const files = new Map(this.list().map(({ id, localPath }) => [id, localPath]));
    this.database.execute('DELETE FROM sfx_catalog_cache');
    const sql = `INSERT OR REPLACE INTO sfx_catalog_cache (${COLUMNS.join(', ')}) VALUES (${COLUMNS.map(() => '?').join(', ')})`;
    for (const entry of entries) {
      const args = [
        entry.id,
        entry.name,
        entry.categoryName || entry.categoryId,
        entry.categoryId,
        entry.categoryName,
        JSON.stringify(entry.aliases),
        JSON.stringify(entry.tags),
        JSON.stringify(entry.promptExamples),
        entry.ossUrl,
        entry.ossKey,
        entry.durationSeconds,
        entry.license,
        entry.enabled,
        entry.sortOrder,
        entry.createdAt,
        entry.updatedAt,
        files.get(entry.id),
        now,
      ];
      this.database.execute({ sql, args });
    }
  }

  setLocalPath(id: string, file: string): void {
    const sql = 'UPDATE sfx_catalog_cache SET local_path = ? WHERE id = ?';
    this.database.execute({ sql, args: [file, id] });
  }
}

/** A row of the hosted catalog or of its copy here: lists arrive as values or as JSON. */
export function readSfxRow(row: SqlRow, categoryName: unknown): SfxCatalogEntry {
  const ossUrl = textOr(row.oss_url, '');
  return {
    id: textOr(row.id, ''),
    name: textOr(row.name, ''),
    categoryId: textOr(row.category_id, ''),
    categoryName: textOr(categoryName, ''),
    aliases: textList(row.aliases),
    tags: textList(row.tags),
    promptExamples: textList(row.prompt_examples),
    ossUrl,
    ...(row.oss_key ? { ossKey: String(row.oss_key) } : {}),
    durationSeconds: numberOr(row.duration_seconds, 0),
    license: textOr(row.license, 'manual-upload'),
    enabled: row.enabled !== false && row.enabled !== 0,
    sortOrder: numberOr(row.sort_order, 0),
    createdAt: textOr(row.created_at ?? row.updated_at, ''),
    updatedAt: textOr(row.updated_at, ''),
    ...(row.local_path ? { localPath: String(row.local_path) } : {}),
    source: 'cloud',
    previewUrl: ossUrl,
  };
}
