import {
  classifyAd,
  type EntriesAnswer,
  type EntryQuery,
  type InspirationEntry,
  mergeAdKeywords,
} from '../../common/feeds';
import type { InspirationSummaryConfig } from '../../common/schedule';
import { AnswerTooLarge, NonsenseAnswer } from '../remote';
import { getSettings } from '../settings';
import { minifluxRequest } from './minifluxRequest';

interface EntriesPage {
  total: number;
  entries: InspirationEntry[];
}

/** In articles. */
const READER_PAGE_SIZE = 20;
const SCAN_PAGE_SIZE = 100;
const MOST_SCANS = 5;
const WINDOW_CAP = 200;

const QUERY_KEYS = [
  'offset',
  'limit',
  'order',
  'direction',
  'status',
  'search',
  'starred',
  'category_id',
  'feed_id',
  'published_after',
  'published_before',
] as const;

/** The articles of the user's feeds. Nothing is kept between calls. */
export class InspirationEntriesService {
  async fetchEntries(query: EntryQuery, signal?: AbortSignal): Promise<EntriesPage> {
    const search = new URLSearchParams();
    for (const key of QUERY_KEYS) {
      const value = query[key];
      if (value !== undefined && value !== null && value !== '') search.set(key, String(value));
    }
    try {
      const page = await minifluxRequest<EntriesPage>(`/v1/entries?${search}`, { signal });
      if (!Array.isArray(page?.entries)) throw new NonsenseAnswer('The feed server answered without entries');
      return page;
    } catch (error) {
      // Whole articles with their pictures inside. Callers go on behind what they get.
      const { limit = SCAN_PAGE_SIZE } = query;
      if (!(error instanceof AnswerTooLarge) || limit <= 1) throw error;
      return this.fetchEntries({ ...query, limit: Math.ceil(limit / 4) }, signal);
    }
  }

  /** A page for the reader. Advertisements are left out and made up for from further pages, up to 500 articles. */
  async fetchEntriesWithFilter(
    query: EntryQuery,
    { showAds = false }: { showAds?: boolean } = {},
  ): Promise<EntriesAnswer> {
    const { enabled, customKeywords } = await this.readAdFilterSettings();
    const start = query.offset ?? 0;
    if (!enabled || showAds) {
      const page = await this.fetchEntries(query);
      return { ...page, nextOffset: start + page.entries.length };
    }

    const wanted = query.limit ?? READER_PAGE_SIZE;
    const keywords = mergeAdKeywords(customKeywords);
    const entries: InspirationEntry[] = [];
    let [position, total, filteredCount, scans] = [start, 0, 0, 0];
    let [limit, isLast] = [SCAN_PAGE_SIZE, false];
    while (entries.length < wanted && !isLast && scans < MOST_SCANS) {
      scans++;
      const page = await this.fetchEntries({ ...query, offset: position, limit });
      total = page.total;
      // What was too large once will be so again.
      limit = Math.min(limit, page.entries.length);
      for (const entry of page.entries) {
        position++;
        if (classifyAd(entry, keywords).isAd) filteredCount++;
        else entries.push(entry);
        // The next page begins right behind it.
        if (entries.length === wanted) break;
      }
      isLast = page.entries.length === 0 || position >= total;
    }
    const backfillCapped = entries.length < wanted && !isLast;
    return { total, entries, filteredCount, backfillCapped, nextOffset: position };
  }

  /**
   * Every article since a time, newest first, without advertisements: `cap` at most. Where there are more, the wished
   * categories or feeds take turns, each with its newest. `isCut` says that older ones were left out.
   */
  async fetchAllInWindow({
    publishedAfterSec,
    scope,
    cap = WINDOW_CAP,
    signal,
  }: {
    publishedAfterSec: number;
    scope: InspirationSummaryConfig['scope'];
    cap?: number;
    signal?: AbortSignal;
  }): Promise<{ entries: InspirationEntry[]; isCut: boolean }> {
    const { enabled, customKeywords } = await this.readAdFilterSettings();
    const parts: InspirationEntry[][] = [];
    let isCut = false;
    for (const part of partsOf(scope)) {
      // By id: an article that appears meanwhile moves others onto the next page.
      const found = new Map<number, InspirationEntry>();
      let [offset, limit, isLast] = [0, SCAN_PAGE_SIZE, false];
      while (found.size < cap && !isLast) {
        const page = await this.fetchEntries(
          {
            offset,
            limit,
            order: 'published_at',
            direction: 'desc',
            published_after: publishedAfterSec,
            ...part,
          },
          signal,
        );
        for (const entry of page.entries) found.set(entry.id, entry);
        offset += page.entries.length;
        limit = Math.min(limit, page.entries.length);
        isLast = page.entries.length === 0 || offset >= page.total;
      }
      isCut ||= !isLast;
      const entries = [...found.values()];
      parts.push(enabled ? filterAdEntries(entries, { customKeywords }).kept : entries);
    }
    const timeOf = ({ published_at }: InspirationEntry) => Date.parse(published_at) || 0;
    const entries = takeTurns(parts);
    return {
      entries: entries.slice(0, cap).sort((a, b) => timeOf(b) - timeOf(a)),
      isCut: isCut || entries.length > cap,
    };
  }

  async readAdFilterSettings(): Promise<{ enabled: boolean; customKeywords: string[] }> {
    const { inspirationAdFilter: filter } = await getSettings();
    return { enabled: filter?.enabled !== false, customKeywords: filter?.customKeywords ?? [] };
  }
}

export function filterAdEntries(
  entries: readonly InspirationEntry[],
  { customKeywords }: { customKeywords: readonly string[] },
): { kept: InspirationEntry[]; filteredCount: number } {
  const keywords = mergeAdKeywords(customKeywords);
  const kept = entries.filter((entry) => !classifyAd(entry, keywords).isAd);
  return { kept, filteredCount: entries.length - kept.length };
}

/** The first of each list, then the second of each, and so on. */
function takeTurns<Item>(lists: readonly (readonly Item[])[]): Item[] {
  const longest = Math.max(0, ...lists.map(({ length }) => length));
  return Array.from({ length: longest }, (_, at) => lists.flatMap((list) => list.slice(at, at + 1))).flat();
}

/** What has to be asked for one after the other. */
function partsOf({ mode, categoryIds, feedIds }: InspirationSummaryConfig['scope']): EntryQuery[] {
  if (mode === 'all') return [{}];
  if (mode === 'categories') return (categoryIds ?? []).map((category_id) => ({ category_id }));
  return (feedIds ?? []).map((feed_id) => ({ feed_id }));
}

export const inspirationEntriesService = new InspirationEntriesService();
