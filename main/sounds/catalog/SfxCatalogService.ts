import { existsSync } from 'node:fs';
import { extname } from 'node:path';
import { buildAssetUrl } from '../../../common/assets';
import {
  SFX_BEST_MATCH_MIN_SCORE,
  SFX_DEFAULT_MIN_SCORE,
  type SfxCatalogEntry,
  type SfxCategory,
  type SfxMatch,
  type SfxSearchRequest,
} from '../../../common/sounds';
import type { Database } from '../../../platform/database';
import { copyFileAtomic, putInPlace } from '../../../platform/files';
import { checkMedium } from '../../media';
import {
  assertProjectFolder,
  assertSafePathSegment,
  assertSafeProjectId,
  getProjectDir,
  resolveInWorkspace,
} from '../../projects';
import { request, saveBody } from '../../remote';
import { hasHostedService } from '../../service-config';
import type { UserSfxCatalogService } from '../own/UserSfxCatalogService';
import { SfxSearchIndex } from '../search/SfxSearchIndex';
import { readHostedCategories, readHostedSounds } from './readHostedSounds';
import { SfxCatalogMaterializeError } from './SfxCatalogMaterializeError';
import { type SfxPlace, SfxTable } from './SfxTable';

const LONGEST_PAGE = 50;
const DOWNLOAD_MS = 5 * 60_000;
const SOUND_EXTENSIONS = ['.mp3', '.wav', '.ogg', '.flac', '.m4a', '.aac'];

/** A sound in a project. */
export interface PlacedSound {
  assetUrl: string;
  fileName: string;
}

/** Every sound effect that projects can use, the hosted ones as last seen and the user's own, under one search. */
export class SfxCatalogService {
  private readonly db: Database;
  private readonly own: UserSfxCatalogService;
  private readonly hosted: SfxTable;
  private readonly index: SfxSearchIndex;
  private syncing: Promise<number> | undefined;

  constructor({ db, userSfxCatalogService }: { db: Database; userSfxCatalogService: UserSfxCatalogService }) {
    this.db = db;
    this.own = userSfxCatalogService;
    this.hosted = new SfxTable(db);
    this.index = new SfxSearchIndex(db);
    if (this.index.isEmpty()) {
      db.transaction(() => {
        for (const entry of this.listEntries()) this.index.add(entry);
      });
    }
  }

  get isEmpty(): boolean {
    return this.index.isEmpty();
  }

  /** Copies the hosted catalog; answers its length. When that fails, the last copy stays. */
  syncFromSupabase(): Promise<number> {
    this.syncing ??= this.sync().finally(() => {
      this.syncing = undefined;
    });
    return this.syncing;
  }

  /**
   * For whoever looks for sounds: an empty library asks for the hosted ones again, which may have been away before. In a
   * version without them it is the user's to fill.
   */
  async ensureFilled(): Promise<void> {
    if (this.index.isEmpty() && hasHostedService()) await this.syncFromSupabase();
  }

  private async sync(): Promise<number> {
    const entries = await readHostedSounds();
    // Cutting all their texts into words holds the program up, and most days bring no new sound.
    if (!isSameCatalog(entries, this.hosted.list())) this.replaceCache(entries);
    return entries.length;
  }

  replaceCache(entries: readonly SfxCatalogEntry[]): void {
    this.db.transaction(() => {
      this.hosted.replace(entries);
      this.index.removeSource('cloud');
      for (const entry of this.hosted.list()) this.index.add(entry);
    });
  }

  /** To be called after a sound of the user's own was added, changed or deleted. */
  reindexUserEntry(id: string): void {
    this.db.transaction(() => {
      this.index.remove(id);
      const entry = this.own.getById(id);
      if (entry) this.index.add(entry);
    });
  }

  listEntries(): SfxCatalogEntry[] {
    return inOrder([...this.hosted.list(), ...this.own.listEntries()]);
  }

  /** At most 50 at once; `total` counts them all. */
  listEntriesPage(page: { offset?: number; limit: number; categoryId?: string }): {
    entries: SfxCatalogEntry[];
    total: number;
  } {
    const categoryId = page.categoryId === 'all' ? undefined : page.categoryId;
    const own = this.own.listEntries().filter((entry) => !categoryId || entry.categoryId === categoryId);
    const places = inOrder([...this.hosted.listPlaces(categoryId), ...own]);
    const entries = pageOf(places, page).flatMap(({ id }) => this.getEntryById(id) ?? []);
    return { entries, total: places.length };
  }

  /** The hosted categories; while the service is away, those of the last copy. */
  async listCategories(): Promise<SfxCategory[]> {
    return readHostedCategories().catch((error) => {
      const known = new Map(
        this.listEntries().flatMap(({ categoryId, categoryName }) =>
          categoryId && categoryName ? [[categoryId, categoryName]] : [],
        ),
      );
      if (known.size === 0 && hasHostedService()) throw error;
      return [...known].map(([id, name], sortOrder) => ({ id, name, sortOrder }));
    });
  }

  /** Nothing for a sound that is switched off. */
  getEntryById(id: string): SfxCatalogEntry | undefined {
    return this.hosted.find(id) ?? this.own.getById(id);
  }

  /** The sounds that fit what happens, the best first; `total` counts them all. */
  searchMatches(wanted: SfxSearchRequest): { matches: SfxMatch[]; total: number } {
    const { prompt, categoryId, minScore = SFX_DEFAULT_MIN_SCORE, offset, limit = 20 } = wanted;
    const matches = this.index
      .search({ prompt, categoryId, minScore })
      .flatMap(({ entryId, score, rawBm25, reason }) => {
        const entry = this.getEntryById(entryId);
        return entry ? [{ entry, score, rawBm25, reason }] : [];
      })
      .sort((first, second) => second.score - first.score || first.entry.sortOrder - second.entry.sortOrder);
    return { matches: pageOf(matches, { offset, limit }), total: matches.length };
  }

  /** The sound to take in place of a new one, if any fits. */
  findBestMatch({ prompt }: { prompt: string }): SfxMatch | undefined {
    return this.searchMatches({ prompt, limit: 1, minScore: SFX_BEST_MATCH_MIN_SCORE }).matches[0];
  }

  /** Puts a sound into a project. Unless it may be overwritten, it must not be there yet. */
  async materializeEntry(
    id: string,
    projectId: string,
    { overwrite = false }: { overwrite?: boolean } = {},
  ): Promise<PlacedSound> {
    const entry = this.getEntryById(id);
    if (!entry) throw new SfxCatalogMaterializeError('NOT_FOUND', `SFX catalog entry not found: ${id}`);
    const { file, fileName } = placeOf(entry, projectId);
    if (!overwrite && existsSync(file)) {
      throw new SfxCatalogMaterializeError(
        'ALREADY_EXISTS',
        `SFX asset already exists in project: ${fileName}`,
      );
    }
    return this.ensureLocalAsset(entry, projectId, { force: true });
  }

  /** Sees to it that a project holds a sound; what is there already is used again, unless `force` asks for a fresh copy. */
  async ensureLocalAsset(
    entry: SfxCatalogEntry,
    projectId: string,
    { force = false }: { force?: boolean } = {},
  ): Promise<PlacedSound> {
    const { file, fileName } = placeOf(entry, projectId);
    if (force || !existsSync(file)) {
      await assertProjectFolder(projectId);
      await (entry.source === 'user' ? copyOwn(entry, file) : this.download(entry, file));
    }
    // The sounds of a series lie in its own folder, where every episode finds them.
    return { assetUrl: buildAssetUrl(projectId, ['audio', fileName]), fileName };
  }

  /** Has a project hold a fresh copy of a sound; while none can be had, the one that it holds does. */
  async refreshLocalAsset(entry: SfxCatalogEntry, projectId: string): Promise<PlacedSound> {
    try {
      return await this.ensureLocalAsset(entry, projectId, { force: true });
    } catch (error) {
      if (!existsSync(placeOf(entry, projectId).file)) throw error;
      return this.ensureLocalAsset(entry, projectId);
    }
  }

  private async download({ id, ossUrl }: SfxCatalogEntry, file: string): Promise<void> {
    const response = await request(ossUrl, { within: DOWNLOAD_MS });
    if (!response.ok) {
      await response.body?.cancel();
      const message = `SFX catalog asset download failed (HTTP ${response.status})`;
      throw new SfxCatalogMaterializeError('DOWNLOAD_FAILED', message);
    }
    await putInPlace(file, async (temporary) => {
      await saveBody(response, temporary);
      await checkMedium(temporary, 'audio');
    });
    this.hosted.setLocalPath(id, file);
  }
}

function isSameCatalog(hosted: SfxCatalogEntry[], stored: SfxCatalogEntry[]): boolean {
  const factsOf = (entry: SfxCatalogEntry) => JSON.stringify({ ...entry, localPath: undefined });
  const known = new Set(stored.map(factsOf));
  return hosted.length === stored.length && hosted.every((entry) => known.has(factsOf(entry)));
}

const byName = new Intl.Collator();

/** Of equals the hosted ones come first, then by name. */
function inOrder<Place extends SfxPlace>(places: Place[]): Place[] {
  return places.sort(
    (first, second) =>
      first.sortOrder - second.sortOrder ||
      first.source.localeCompare(second.source) ||
      byName.compare(first.name, second.name),
  );
}

function pageOf<Item>(items: Item[], { offset = 0, limit }: { offset?: number; limit: number }): Item[] {
  const start = Math.max(offset, 0);
  return items.slice(start, start + Math.min(Math.max(limit, 1), LONGEST_PAGE));
}

/** The file that a sound has in a project. */
function placeOf(entry: SfxCatalogEntry, projectId: string): { file: string; fileName: string } {
  assertSafeProjectId(projectId);
  const fileName = assertSafePathSegment(`sfx-${entry.id}${extensionOf(entry)}`, 'sound id');
  return { fileName, file: resolveInWorkspace(getProjectDir(projectId), 'assets', 'audio', fileName) };
}

function extensionOf({ source, localPath = '', ossUrl }: SfxCatalogEntry): string {
  if (source === 'user') return extname(localPath).toLowerCase() || '.mp3';
  const extension = URL.canParse(ossUrl) ? extname(new URL(ossUrl).pathname).toLowerCase() : '';
  return SOUND_EXTENSIONS.includes(extension) ? extension : '.mp3';
}

async function copyOwn({ id, localPath }: SfxCatalogEntry, file: string): Promise<void> {
  if (!localPath || !existsSync(localPath)) {
    throw new SfxCatalogMaterializeError('NOT_FOUND', `User SFX library file missing for ${id}`);
  }
  await copyFileAtomic(localPath, file);
}
