import type { SfxCatalogEntry } from './SfxCatalogEntry';

export interface SfxSearchRequest {
  /** What happens: "a door slams", "关门的声音". May be blank when a category is named. */
  prompt: string;
  categoryId?: string;
  /** 20 when absent, at most 50. */
  limit?: number;
  offset?: number;
  /** From 0 to 1, `SFX_DEFAULT_MIN_SCORE` when absent. */
  minScore?: number;
}

export interface SfxMatch {
  entry: SfxCatalogEntry;
  /** How much of the search the sound covers, from 0 to 1. */
  score: number;
  /** The text index's own rank: negative, lower is better. */
  rawBm25: number;
  reason: string;
}

/** What a search shows. */
export const SFX_DEFAULT_MIN_SCORE = 0.4;
/** What is taken in place of a new sound without asking. */
export const SFX_BEST_MATCH_MIN_SCORE = 0.55;
/** What agents take without asking. */
export const SFX_AUTO_APPLY_SCORE = 0.65;
