import {
  DEFAULT_EFFECT_PACK_PREVIEW_CONFIG,
  type EffectPack,
  type EffectPackCategory,
  effectPackSchema,
} from '../../../common/compositions';
import type { Database, SqlRow } from '../../../platform/database';

const SCHEMA = `
CREATE TABLE IF NOT EXISTS effect_pack_catalog_cache (
  id TEXT PRIMARY KEY,
  slug TEXT NOT NULL UNIQUE,
  name TEXT NOT NULL,
  category TEXT NOT NULL,
  tags TEXT NOT NULL,
  scene_tags TEXT NOT NULL,
  emotion_tags TEXT NOT NULL,
  html_template TEXT NOT NULL,
  css_template TEXT NOT NULL,
  gsap_entrance TEXT NOT NULL,
  gsap_exit TEXT NOT NULL,
  duration_hint_sec REAL,
  font_specs TEXT NOT NULL,
  sfx_id TEXT,
  param_schema TEXT NOT NULL,
  preview_config TEXT NOT NULL,
  advanced_override INTEGER NOT NULL,
  enabled INTEGER NOT NULL,
  sort_order INTEGER NOT NULL,
  updated_at TEXT NOT NULL,
  last_synced_at INTEGER NOT NULL
);`;

/** The copy of the hosted effect packs in the memory database. */
export class EffectPackTable {
  constructor(private readonly database: Database) {
    database.script(SCHEMA);
  }

  list(category?: EffectPackCategory): EffectPack[] {
    const sql = `SELECT * FROM effect_pack_catalog_cache WHERE enabled = 1${category ? ' AND category = ?' : ''} ORDER BY sort_order`;
    return this.database.execute({ sql, args: category ? [category] : [] }).rows.map(readEffectPackRow);
  }

  /** Also one that is switched off. */
  find(column: 'slug' | 'id', value: string): EffectPack | undefined {
    const sql = `SELECT * FROM effect_pack_catalog_cache WHERE ${column} = ?`;
    const [row] = this.database.execute({ sql, args: [value] }).rows;
    return row && readEffectPackRow(row);
  }

  /** All new packs or none. */
  replace(packs: readonly EffectPack[], now = Date.now()): void {
    this.database.transaction(() => {
      this.database.execute('DELETE FROM effect_pack_catalog_cache');
      for (const pack of packs) {
        const args = [
          pack.id,
          pack.slug,
          pack.name,
          pack.category,
          JSON.stringify(pack.tags),
          JSON.stringify(pack.sceneTags),
          JSON.stringify(pack.emotionTags),
          pack.htmlTemplate,
          pack.cssTemplate,
          pack.gsapEntrance,
          pack.gsapExit,
          pack.durationHintSec,
          JSON.stringify(pack.fontSpecs),
          pack.sfxId,
          JSON.stringify(pack.paramSchema),
          JSON.stringify(pack.previewConfig),
          pack.advancedOverride,
          pack.enabled,
          pack.sortOrder,
          pack.updatedAt,
          now,
        ];
        const sql = `INSERT INTO effect_pack_catalog_cache VALUES (${args.map(() => '?').join(', ')})`;
        this.database.execute({ sql, args });
      }
    });
  }
}

/** A row of the hosted catalog or of its copy here: JSON columns arrive as values or as text. Throws when it breaks a rule. */
export function readEffectPackRow(row: SqlRow): EffectPack {
  const json = (cell: unknown, fallback: unknown) =>
    (typeof cell === 'string' ? JSON.parse(cell) : cell) ?? fallback;
  return effectPackSchema.parse({
    id: row.id,
    slug: row.slug,
    name: row.name,
    category: row.category,
    tags: json(row.tags, []),
    sceneTags: json(row.scene_tags, []),
    emotionTags: json(row.emotion_tags, []),
    htmlTemplate: row.html_template,
    cssTemplate: row.css_template ?? '',
    gsapEntrance: row.gsap_entrance ?? '',
    gsapExit: row.gsap_exit ?? '',
    durationHintSec: row.duration_hint_sec ?? undefined,
    fontSpecs: json(row.font_specs, []),
    sfxId: row.sfx_id || undefined,
    paramSchema: json(row.param_schema, {}),
    previewConfig: json(row.preview_config, DEFAULT_EFFECT_PACK_PREVIEW_CONFIG),
    advancedOverride: Boolean(row.advanced_override),
    enabled: Boolean(row.enabled),
    sortOrder: Number(row.sort_order ?? Number.NaN),
    updatedAt: row.updated_at,
  });
}
