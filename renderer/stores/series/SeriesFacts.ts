import type { ContinuityIssue, SeriesCharacter, SeriesLocation } from '../../../common/series';
import type { EpisodePlanProgress } from '../../../common/storyboard';

export type AnchorKind = 'character' | 'location';

/** How many pictures a batch has ordered, and why the others were refused. */
export interface BatchAnchorSummary {
  queued: number;
  failed: number;
  /** Of the last one that was refused. */
  reason?: string;
}

/** What a window knows of one series. */
export interface SeriesFacts {
  /** The narrator first, then by name. */
  characters: readonly SeriesCharacter[];
  loadingCharacters: boolean;
  charactersError: string | null;
  locations: readonly SeriesLocation[];
  loadingLocations: boolean;
  locationsError: string | null;
  /** By episode id. */
  episodeProgress: Readonly<Record<string, EpisodePlanProgress>>;
  /** Of the last review in this window; nothing before the first. */
  continuityIssues: readonly ContinuityIssue[] | null;
  reviewingContinuity: boolean;
  reviewError: string | null;
  /** Faces and places are ordered side by side, and what came of each stays to be read. */
  batchAnchorSummary: Readonly<Partial<Record<AnchorKind, BatchAnchorSummary | 'under way'>>>;
}

/** Before anything has come. */
export const NOTHING_OF_A_SERIES: SeriesFacts = {
  characters: [],
  loadingCharacters: false,
  charactersError: null,
  locations: [],
  loadingLocations: false,
  locationsError: null,
  episodeProgress: {},
  continuityIssues: null,
  reviewingContinuity: false,
  reviewError: null,
  batchAnchorSummary: {},
};
