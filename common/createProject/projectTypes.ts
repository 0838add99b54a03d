import type { ProjectType } from '../project';
import type { SeriesMode } from '../series';

/** The types a new project can have, in the order in which they are offered. */
export const PROJECT_TYPE_OPTIONS = [
  'info-feed',
  'tvc',
  'talking-head',
  'science',
  'general',
  'viral-replicate',
  'short-drama',
] as const satisfies ProjectType[];

/** The most a title holds, in UTF-16 code units as text fields count them. */
export const TOPIC_MAX_LENGTH = 100;

export function defaultSeriesMode(type: ProjectType): SeriesMode {
  return type === 'short-drama' ? 'multi' : 'single';
}

export function defaultEpisodeCount(type: ProjectType): number {
  return type === 'short-drama' ? 12 : 3;
}
