import type { FontCatalogEntry } from '../../../common/compositions';
import type { Database, SqlRow } from '../../../platform/database';

const SCHEMA = `
CREATE TABLE IF NOT EXISTS font_catalog_cache (
  id TEXT PRIMARY KEY,
  font_id TEXT NOT NULL UNIQUE,
  display_name TEXT NOT NULL,
  family_name TEXT NOT NULL,
  category TEXT NOT NULL,
  scene_tags TEXT NOT NULL,
  emotion_tags TEXT NOT NULL,
  weights TEXT NOT NULL,
  default_size_px INTEGER,
  default_color TEXT,
  default_stroke TEXT,
  default_animation TEXT,
  license TEXT NOT NULL,
  bundled INTEGER NOT NULL,
  full_font_oss_url TEXT,
  enabled INTEGER NOT NULL,
  sort_order INTEGER NOT NULL,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  full_font_local_path TEXT,
  last_synced_at INTEGER NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_font_catalog_cache_enabled ON font_catalog_cache (enabled, sort_order);
`;

/** What the hosted catalog and the copy here have in common; JSON columns arrive as values or as text. */
export const FONT_COLUMNS = [
  'id',
  'font_id',
  'display_name',
  'family_name',
  'category',
  'scene_tags',
  'emotion_tags',
  'weights',
  'default_size_px',
  'default_color',
  'default_stroke',
  'default_animation',
  'license',
  'bundled',
  'full_font_oss_url',
  'enabled',
  'sort_order',
] as const;

/** The copy of the hosted font catalog in the memory database. */
export class FontTable {
  constructor(private readonly database: Database) {
    this.init();
  }

  init(): void {
    this.database.script(SCHEMA);
  }

  list(): FontCatalogEntry[] {
    const sql = 'SELECT * FROM font_catalog_cache WHERE enabled = 1 ORDER BY sort_order, display_name';
    return this.database.execute(sql).rows.map(readFontRow);
  }

  find(fontId: string): FontCatalogEntry | undefined {
    const sql = 'SELECT * FROM font_catalog_cache WHERE font_id = ? AND enabled = 1';
    const [row] = this.database.execute({ sql, args: [fontId] }).rows;
    return row && readFontRow(row);
  }

  /** Also of a font that is switched off. */
  fullFontAddress(fontId: string): string | undefined {
    const sql = 'SELECT full_font_oss_url AS address FROM font_catalog_cache WHERE font_id = ?';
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
    const marks = Array(FONT_COLUMNS.length + 4).fill('?');
    const sql =
      `INSERT OR REPLACE INTO font_catalog_cache (${FONT_COLUMNS.join(', ')}, ` +
      `created_at, updated_at, last_synced_at, full_font_local_path) VALUES (${marks.join(', ')})`;
    this.database.transaction(() => {
      const { rows } = this.database.execute<{ font_id: string; full_font_local_path: string | null }>(
        'SELECT font_id, full_font_local_path FROM font_catalog_cache',
      );
      const folders = new Map(rows.map((row) => [row.font_id, row.full_font_local_path]));
      this.database.execute('DELETE FROM font_catalog_cache');
      for (const entry of entries) {
        const times = [now.toISOString(), now.toISOString(), now.getTime()];
        const args = [...valuesOf(entry), ...times, folders.get(entry.fontId) ?? null];
        this.database.execute({ sql, args });
      }
    });
  }
}

/** In the order of the columns. */
function valuesOf(entry: FontCatalogEntry) {
  return [
    entry.id,
    entry.fontId,
    entry.displayName,
    entry.familyName,
    entry.category,
    JSON.stringify(entry.sceneTags),
    JSON.stringify(entry.emotionTags),
    JSON.stringify(entry.weights),
    entry.defaultSizePx,
    entry.defaultColor,
    entry.defaultStroke,
    entry.defaultAnimation,
    entry.license,
    entry.bundled,
    entry.fullFontOssUrl,
    entry.enabled,
    entry.sortOrder,
  ];
}

/** A row of either catalog. */
export function readFontRow(row: SqlRow): FontCatalogEntry {
  const text = (value: unknown) => (value === null || value === undefined ? null : String(value));
  return {
    id: String(row.id),
    fontId: String(row.font_id),
    displayName: String(row.display_name),
    familyName: String(row.family_name),
    category: String(row.category),
    sceneTags: listOf(row.scene_tags),
    emotionTags: listOf(row.emotion_tags),
    weights: listOf(row.weights),
    defaultSizePx: typeof row.default_size_px === 'number' ? row.default_size_px : null,
    defaultColor: text(row.default_color),
    defaultStroke: text(row.default_stroke),
    defaultAnimation: text(row.default_animation),
    license: text(row.license) ?? '',
    bundled: row.bundled === true || row.bundled === 1,
    fullFontOssUrl: text(row.full_font_oss_url),
    fullFontInstalled: false,
    enabled: row.enabled !== false && row.enabled !== 0,
    sortOrder: typeof row.sort_order === 'number' ? row.sort_order : 0,
  };
}

function listOf<Item>(value: unknown): Item[] {
  const list = typeof value === 'string' ? JSON.parse(value) : value;
  return Array.isArray(list) ? list : [];
}
