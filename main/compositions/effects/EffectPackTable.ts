/*
 * Keeps a copy of the effect packs in one SQL table and reads them back as checked packs. One set
 * of column rules, CATALOG, serves the table's schema, the inserts and the reading. The
 * constructor runs the schema before a query can be made, and replace later swaps the whole
 * content in one transaction. What list and find return has passed through readEffectPackRow.
 */
import {
  DEFAULT_EFFECT_PACK_PREVIEW_CONFIG,
  type EffectPack,
  type EffectPackCategory,
  effectPackSchema,
} from '../../../common/compositions';
import type { Database, SqlRow } from '../../../platform/database';
import { asItIs, HostedCatalog, jsonOr, numberOr, textOr } from '../../remote';

const TEXT = 'TEXT NOT NULL';

/**
 * Each field has its SQL type and the function that turns a stored cell into the field's value.
 * The queries below name their columns by hand, as sort_order for sortOrder, so a renamed field
 * must be changed there too.
 */
const CATALOG = new HostedCatalog<EffectPack>(
  'effect_pack_catalog_cache',
  {
    id: ['TEXT PRIMARY KEY', asItIs],
    slug: [`${TEXT} UNIQUE`, asItIs],
    name: [TEXT, asItIs],
    category: [TEXT, asItIs],
    tags: [TEXT, jsonOr([])],
    sceneTags: [TEXT, jsonOr([])],
    emotionTags: [TEXT, jsonOr([])],
    htmlTemplate: [TEXT, asItIs],
    cssTemplate: [TEXT, textOr('')],
    gsapEntrance: [TEXT, textOr('')],
    gsapExit: [TEXT, textOr('')],
    durationHintSec: ['REAL', (cell) => (cell ?? undefined) as never],
    fontSpecs: [TEXT, jsonOr([])],
    sfxId: ['TEXT', (cell) => (cell || undefined) as never],
    paramSchema: [TEXT, jsonOr({})],
    previewConfig: [TEXT, jsonOr(DEFAULT_EFFECT_PACK_PREVIEW_CONFIG)],
    advancedOverride: ['INTEGER NOT NULL', Boolean],
    enabled: ['INTEGER NOT NULL', Boolean],
    sortOrder: ['INTEGER NOT NULL', numberOr(Number.NaN)],
    updatedAt: [TEXT, asItIs],
  },
  { last_synced_at: 'INTEGER NOT NULL' },
);

/** The copy of the hosted effect packs in the memory database. */
export class EffectPackTable {
  constructor(private readonly database: Database) {
    database.script(CATALOG.schema);
  }

  list(category?: EffectPackCategory): EffectPack[] {
    // The placeholder and the one entry in args have to come and go together.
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
    // A duplicate id or slug throws at its insert, and the transaction then brings the deleted
    // rows back.
    this.database.transaction(() => {
      this.database.execute('DELETE FROM effect_pack_catalog_cache');
      for (const pack of packs) this.database.execute(CATALOG.insert(pack, { last_synced_at: now }));
    });
  }
}

/** A row of the hosted catalog or of its copy here. Throws when it breaks a rule. */
export function readEffectPackRow(row: SqlRow): EffectPack {
  return effectPackSchema.parse(CATALOG.read(row));
}
