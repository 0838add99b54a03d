/*
 * Keeps a local table of fonts that a sync replaces as a whole and lookups read one row at a time.
 * One column definition gives the table's schema, writes its rows and reads rows back, whether
 * they come from the table or straight from the hosted service. The folder of a downloaded full
 * font is known just here, so a sync has to carry it over.
 */
import type { FontCatalogEntry } from '../../../common/compositions';
import type { Database, SqlRow } from '../../../platform/database';
import { HostedCatalog, isNotOff, isOn, numberOr, textOr } from '../../remote';

const TEXT = 'TEXT NOT NULL';
const NUMBER = 'INTEGER NOT NULL';

/**
 * Each field has its SQL type and the function that reads its cell. fullFontInstalled is left out
 * because it is not stored; the last argument holds columns that are no part of an entry.
 */
export const FONT_CATALOG = new HostedCatalog<Omit<FontCatalogEntry, 'fullFontInstalled'>>(
  'font_catalog_cache',
  {
    id: ['TEXT PRIMARY KEY', String],
    fontId: [`${TEXT} UNIQUE`, String],
    displayName: [TEXT, String],
    familyName: [TEXT, String],
    category: [TEXT, String],
    sceneTags: [TEXT, jsonList],
    emotionTags: [TEXT, jsonList],
    weights: [TEXT, jsonList],
    defaultSizePx: ['INTEGER', numberOr(null)],
    defaultColor: ['TEXT', textOr(null)],
    defaultStroke: ['TEXT', textOr(null)],
    defaultAnimation: ['TEXT', textOr(null)],
    license: [TEXT, textOr('')],
    bundled: [NUMBER, isOn],
    fullFontOssUrl: ['TEXT', textOr(null)],
    enabled: [NUMBER, isNotOff],
    sortOrder: [NUMBER, numberOr(0)],
  },
  { created_at: TEXT, updated_at: TEXT, full_font_local_path: 'TEXT', last_synced_at: NUMBER },
);
/**
 * Serves the filter and the first sort key of list().
 */
const INDEX =
  'CREATE INDEX IF NOT EXISTS idx_font_catalog_cache_enabled ON font_catalog_cache (enabled, sort_order);';

/** The copy of the hosted font catalog in the memory database. */
export class FontTable {
  constructor(private readonly database: Database) {
    this.init();
  }

  init(): void {
    this.database.script(FONT_CATALOG.schema);
    this.database.script(INDEX);
  }

  list(): FontCatalogEntry[] {
    const sql = 'SELECT * FROM font_catalog_cache WHERE enabled = 1 ORDER BY sort_order, display_name';
    return this.database.execute(sql).rows.map(readFontRow);
  }

  find(fontId: string): FontCatalogEntry | undefined {
    // A font that is switched off counts as unknown here, and the service then looks among the
    // shipped ones.
    const sql = 'SELECT * FROM font_catalog_cache WHERE font_id = ? AND enabled = 1';
    const [row] = this.database.execute({ sql, args: [fontId] }).rows;
    return row && readFontRow(row);
  }

  /** Also of a font that is switched off. */
  fullFontAddress(fontId: string): string | undefined {
    const sql = 'SELECT full_font_oss_url AS address FROM font_catalog_cache WHERE font_id = ?';
    // A missing row and a null address both give undefined, so the service's ?? goes on to the
    // entry.
    return (
      this.database.execute<{ address: string | null }>({ sql, args: [fontId] }).rows[0]?.address || undefined
    );
  }

  setFullFontFolder(fontId: string, folder: string): void {
    const sql = 'UPDATE font_catalog_cache SET full_font_local_path = ? WHERE font_id = ?';
    this.database.execute({ sql, args: [folder, fontId] });
  }

  /** All new entries or none; where full fonts lie is kept. */
  replaceCache(entries: readonly FontCatalogEntry[], now = new Date()): void {
    this.database.transaction(() => {
      const { rows } = this.database.execute<{ font_id: string; full_font_local_path: string | null }>(
        'SELECT font_id, full_font_local_path FROM font_catalog_cache',
      );
      // Has to be read before the DELETE, which takes the paths with it. A font that is new to the
      // table finds no path here.
      const folders = new Map(rows.map((row) => [row.font_id, row.full_font_local_path]));
      this.database.execute('DELETE FROM font_catalog_cache');
      for (const entry of entries) {
        const more = {
          created_at: now.toISOString(),
          updated_at: now.toISOString(),
          full_font_local_path: folders.get(entry.fontId),
          last_synced_at: now.getTime(),
        };
        this.database.execute(FONT_CATALOG.put(entry, more));
      }
    });
  }
}

/** A row of either catalog. */
export function readFontRow(row: SqlRow): FontCatalogEntry {
  // False until someone looks on the disk, as listCatalog does.
  return { ...FONT_CATALOG.read(row), fullFontInstalled: false };
}

/**
 * The table holds lists as JSON text, the hosted service sends them as arrays: '["vlog"]' and
 * ['vlog'] both give ['vlog'], null gives []. Text that is not JSON throws.
 */
function jsonList<Item>(cell: unknown): Item[] {
  const list = typeof cell === 'string' ? JSON.parse(cell) : cell;
  return Array.isArray(list) ? list : [];
}
