import { isPlainObject } from '../../../common/json';
import {
  listBundledStyleCatalog,
  VISUAL_STYLES,
  type VisualSpecGalleryEntry,
  visualSpecGalleryEntrySchema,
} from '../../../common/visualSpec';
import type { Database, SqlRow } from '../../../platform/database';
import {
  asItIs,
  HostedCatalog,
  HostedClient,
  isNotOff,
  jsonOr,
  numberOr,
  rowsOf,
  textOr,
} from '../../remote';
import { hasHostedService } from '../../service-config';

const TEXT = 'TEXT NOT NULL';
const textIfAny = (cell: unknown) => textOr('')(cell) || undefined;

const CATALOG = new HostedCatalog<VisualSpecGalleryEntry>(
  'visual_spec_gallery_cache',
  {
    id: ['TEXT PRIMARY KEY', asItIs],
    kind: [TEXT, asItIs],
    style: [TEXT, asItIs],
    titleZh: ['TEXT', textIfAny],
    titleEn: ['TEXT', textIfAny],
    descriptionZh: [TEXT, asItIs],
    descriptionEn: [TEXT, asItIs],
    samplePromptAnchor: ['TEXT', textIfAny],
    defaultPromptAnchor: ['TEXT', textIfAny],
    images: [TEXT, readImages, 'images_json'],
    projectTypes: [TEXT, jsonOr([]), 'project_types_json'],
    enabled: ['INTEGER NOT NULL', isNotOff],
    sortOrder: ['INTEGER NOT NULL', numberOr(0)],
  },
  { last_synced_at: 'INTEGER NOT NULL' },
);

/** Sample pictures and anchors of every style, copied from the hosted table so that they are there without network. */
export class VisualSpecGalleryService {
  private readonly hosted = new HostedClient();

  constructor(private readonly database: Database) {}

  init(): void {
    this.database.script(CATALOG.schema);
    this.database.script(`
      CREATE INDEX IF NOT EXISTS idx_visual_spec_gallery_cache
        ON visual_spec_gallery_cache (enabled, kind, style, sort_order);
    `);
  }

  /** The number of hosted rows copied. Throws when the backend cannot be read, which leaves the cache as it is. */
  async syncFromSupabase(): Promise<number> {
    const answer = await this.hosted.read<SqlRow>('visual_spec_gallery', {
      select: CATALOG.columns.join(','),
      where: [['enabled', 'eq', true]],
      order: ['sort_order'],
    });
    const rows = rowsOf(answer);
    this.replaceCache(rows.map(toEntry));
    return rows.length;
  }

  replaceCache(entries: VisualSpecGalleryEntry[]): void {
    this.init();
    const now = Date.now();
    this.database.transaction(() => {
      this.database.execute('DELETE FROM visual_spec_gallery_cache');
      for (const entry of entries) this.database.execute(CATALOG.put(entry, { last_synced_at: now }));
    });
  }

  readCache(): VisualSpecGalleryEntry[] {
    const { rows } = this.database.execute(
      'SELECT * FROM visual_spec_gallery_cache WHERE enabled = 1 ORDER BY sort_order',
    );
    return rows.map(toEntry);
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
function toEntry(row: SqlRow): VisualSpecGalleryEntry {
  return visualSpecGalleryEntrySchema.parse(CATALOG.read(row));
}

function readImages(cell: unknown): VisualSpecGalleryEntry['images'] {
  const images: unknown = jsonOr([])(cell);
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
    if (hasHostedService()) await gallery.syncFromSupabase();
  };
  start().catch((error) => console.warn('[VisualSpecGalleryService]', error));
}
