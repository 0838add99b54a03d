/*
 * Keeps a copy of the hosted sound catalog in a database table and turns rows into catalog
 * entries. One catalog definition supplies the table's schema, the column list asked of the host
 * and the row reader, so hosted rows and cached rows pass through the same readSfxRow. A refresh
 * replaces the whole table but carries over the local file paths, which setLocalPath records
 * between refreshes. The reading methods see only sounds that are enabled.
 */
import type { SfxCatalogEntry } from '../../../common/sounds';
import { addMissingColumn, type Database, type SqlRow } from '../../../platform/database';
import { HostedCatalog, isNotOff, numberOr, textList, textOr } from '../../remote';

const TEXT = 'TEXT NOT NULL';
const LATER_TEXT = `${TEXT} DEFAULT ''`;

/**
 * Pairs the SQL type of each field with the reader that supplies a fallback, so a row without a
 * license reads as 'manual-upload'. The two columns at the end belong to this table alone and are
 * not part of an entry.
 */
const CATALOG = new HostedCatalog<Omit<SfxCatalogEntry, 'source' | 'previewUrl' | 'isUserOwned'>>(
  'sfx_catalog_cache',
  {
    id: ['TEXT PRIMARY KEY', textOr('')],
    name: [TEXT, textOr('')],
    categoryId: [LATER_TEXT, textOr('')],
    categoryName: [LATER_TEXT, textOr('')],
    aliases: [TEXT, textList],
    tags: [TEXT, textList],
    promptExamples: [TEXT, textList],
    ossUrl: [TEXT, textOr('')],
    ossKey: ['TEXT', textOr(undefined)],
    durationSeconds: ['REAL NOT NULL', numberOr(0)],
    license: [TEXT, textOr('manual-upload')],
    enabled: ['INTEGER NOT NULL', isNotOff],
    sortOrder: ['INTEGER NOT NULL', numberOr(0)],
    createdAt: [TEXT, textOr('')],
    updatedAt: [TEXT, textOr('')],
    localPath: ['TEXT', textOr(undefined)],
  },
  { category: LATER_TEXT, last_synced_at: 'INTEGER NOT NULL' },
);
/** The names of categories have a table of their own, and files lie here. */
export const HOSTED_SFX_COLUMNS = CATALOG.columns.filter(
  (name) => !['category_name', 'local_path'].includes(name),
);
/**
 * Dropped first because IF NOT EXISTS would keep an index of the same name even when its columns
 * differ.
 */
const INDEX = `
DROP INDEX IF EXISTS idx_sfx_catalog_cache_enabled;
CREATE INDEX idx_sfx_catalog_cache_enabled ON sfx_catalog_cache (enabled, category_id, sort_order);`;

export type SfxPlace = Pick<SfxCatalogEntry, 'id' | 'name' | 'sortOrder' | 'source'>;

/** The copy of the hosted sounds in the memory database. */
export class SfxTable {
  constructor(private readonly database: Database) {
    database.script(CATALOG.schema);
    for (const column of ['category', 'category_id', 'category_name']) {
      addMissingColumn(database, 'sfx_catalog_cache', column, "TEXT NOT NULL DEFAULT ''");
    }
    // Must come after the columns are added, since the index names category_id.
    database.script(INDEX);
  }

  list(): SfxCatalogEntry[] {
    const sql = 'SELECT * FROM sfx_catalog_cache WHERE enabled = 1';
    return this.database.execute(sql).rows.map(readSfxRow);
  }

  /** What their order follows from, without reading all that is known of them. */
  listPlaces(categoryId?: string): SfxPlace[] {
    // An empty category id counts as none and lists the places of all enabled sounds.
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
    return row && readSfxRow(row);
  }

  /** To be called within a transaction. */
  replace(entries: readonly SfxCatalogEntry[], now = Date.now()): void {
    // Has to be read before the delete, which takes the paths with it.
    const files = new Map(this.list().map(({ id, localPath }) => [id, localPath]));
    this.database.execute('DELETE FROM sfx_catalog_cache');
    for (const entry of entries) {
      const { id, categoryId, categoryName } = entry;
      // A category whose name could not be read is stored by its id: '' and 'people' give
      // 'people'.
      const more = { category: categoryName || categoryId, last_synced_at: now };
      this.database.execute(CATALOG.put({ ...entry, localPath: files.get(id) }, more));
    }
  }

  setLocalPath(id: string, file: string): void {
    const sql = 'UPDATE sfx_catalog_cache SET local_path = ? WHERE id = ?';
    this.database.execute({ sql, args: [file, id] });
  }
}

/** A row of the hosted catalog or of its copy here. */
export function readSfxRow(row: SqlRow): SfxCatalogEntry {
  // A row without a creation time takes that of its last update.
  const entry = CATALOG.read({ ...row, created_at: row.created_at ?? row.updated_at });
  return { ...entry, source: 'cloud', previewUrl: entry.ossUrl };
}
