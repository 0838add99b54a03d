import { isPlainObject } from '../../../common/json';
import {
  listBundledStyleCatalog,
  VISUAL_STYLES,
  type VisualSpecGalleryEntry,
  visualSpecGalleryEntrySchema,
} from '../../../common/visualSpec';
import type { Database, SqlRow } from '../../../platform/database';
import { HostedClient } from '../../remote';

const COLUMNS = [
  'id',
  'kind',
  'style',
  'title_zh',
  'title_en',
  'description_zh',
  'description_en',
  'sample_prompt_anchor',
  'default_prompt_anchor',
  'images',
  'project_types',
  'enabled',
  'sort_order',
];

/** Sample pictures and anchors of every style, copied from the hosted table so that they are there without network. */
export class VisualSpecGalleryService {
  private readonly hosted = new HostedClient();

  constructor(private readonly database: Database) {}

  init(): void {
    this.database.script(`
      CREATE TABLE IF NOT EXISTS visual_spec_gallery_cache (
        id TEXT PRIMARY KEY,
        kind TEXT NOT NULL,
        style TEXT NOT NULL,
        title_zh TEXT,
        title_en TEXT,
        description_zh TEXT NOT NULL,
        description_en TEXT NOT NULL,
        sample_prompt_anchor TEXT,
        default_prompt_anchor TEXT,
        images_json TEXT NOT NULL,
        project_types_json TEXT NOT NULL,
        enabled INTEGER NOT NULL,
        sort_order INTEGER NOT NULL,
        last_synced_at INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_visual_spec_gallery_cache
        ON visual_spec_gallery_cache (enabled, kind, style, sort_order);
    `);
  }

  /** The number of hosted rows copied. Throws when the backend cannot be read, which leaves the cache as it is. */
  async syncFromSupabase(): Promise<number> {
    const { data, error } = await this.hosted.read<SqlRow>('visual_spec_gallery', {
      select: COLUMNS.join(','),
      where: [['enabled', 'eq', true]],
      order: ['sort_order'],
    });
    if (error || !data) throw new Error(error?.message ?? 'The gallery cannot be read');
    this.replaceCache(data.map((row) => toEntry(row, row.images, row.project_types)));
    return data.length;
  }

  replaceCache(entries: VisualSpecGalleryEntry[]): void {
    this.init();
    const now = Date.now();
    this.database.transaction(() => {
      this.database.execute('DELETE FROM visual_spec_gallery_cache');
      for (const entry of entries) {
        this.database.execute({
          sql: `INSERT OR REPLACE INTO visual_spec_gallery_cache VALUES (${Array(14).fill('?').join(', ')})`,
          args: [
            entry.id,
            entry.kind,
            entry.style,
            entry.titleZh,
            entry.titleEn,
            entry.descriptionZh,
            entry.descriptionEn,
            entry.samplePromptAnchor,
            entry.defaultPromptAnchor,
            JSON.stringify(entry.images),
            JSON.stringify(entry.projectTypes),
            entry.enabled,
            entry.sortOrder,
            now,
          ],
        });
      }
    });
  }

  readCache(): VisualSpecGalleryEntry[] {
    const { rows } = this.database.execute(
      'SELECT * FROM visual_spec_gallery_cache WHERE enabled = 1 ORDER BY sort_order',
    );
    return rows.map((row) =>
      toEntry(row, JSON.parse(String(row.images_json)), JSON.parse(String(row.project_types_json))),
    );
  }

  /** Every style once, a hosted entry in place of the built-in one, then the example anchors. */
  listCatalog(projectType?: string): VisualSpecGalleryEntry[] {
    const cached = this.readCache();
    const styles = new Map(listBundledStyleCatalog().map((entry) => [entry.style, entry]));
    for (const entry of cached.filter(({ kind }) => kind === 'style')) styles.set(entry.style, entry);
    const offered = [
      ...VISUAL_STYLES.map((style, sortOrder) => ({ ...styles.get(style)!, sortOrder })),
      ...cached.filter(({ kind }) => kind === 'anchor_example'),
    ];
    return offered.filter(
      ({ enabled, projectTypes }) =>
        enabled && (!projectType || projectTypes.length === 0 || projectTypes.includes(projectType)),
    );
  }
}

/** An entry of a hosted or a cached row; throws when the row breaks the schema. */
function toEntry(row: SqlRow, images: unknown, projectTypes: unknown): VisualSpecGalleryEntry {
  return visualSpecGalleryEntrySchema.parse({
    id: row.id,
    kind: row.kind,
    style: row.style,
    titleZh: row.title_zh || undefined,
    titleEn: row.title_en || undefined,
    descriptionZh: row.description_zh,
    descriptionEn: row.description_en,
    samplePromptAnchor: row.sample_prompt_anchor || undefined,
    defaultPromptAnchor: row.default_prompt_anchor || undefined,
    images: readImages(images),
    projectTypes: projectTypes ?? [],
    enabled: Boolean(row.enabled ?? true),
    sortOrder: Number(row.sort_order ?? 0),
  });
}

function readImages(images: unknown): VisualSpecGalleryEntry['images'] {
  const list = Array.isArray(images) ? images.filter(isPlainObject) : [];
  return list
    .map((image, at) => ({
      url: String(image.url ?? ''),
      thumbUrl: String(image.thumbUrl || image.thumb_url || '') || undefined,
      sortOrder: Number(image.sortOrder ?? image.sort_order ?? at),
    }))
    .filter(({ url }) => url.startsWith('http'))
    .sort((one, other) => one.sortOrder - other.sortOrder);
}

/** The one service over the shared database; nothing until the start has made it. */
export let visualSpecGalleryService: VisualSpecGalleryService | undefined;

/** Makes the service, and brings its copy up to date meanwhile. Never fails the start. */
export function initializeVisualSpecGalleryService(database: Database): void {
  const gallery = new VisualSpecGalleryService(database);
  visualSpecGalleryService = gallery;
  const start = async () => {
    gallery.init();
    await gallery.syncFromSupabase();
  };
  start().catch((error) => console.warn('[VisualSpecGalleryService]', error));
}
