import { isPlainObject } from '../json';

/** Asks for a plan of the whole series, not of an episode. */
export const PLAN_SERIES_WORDS = '策划全剧';

export type SeriesMode = 'single' | 'multi';

export const MAX_EPISODES = 24;

export const EPISODE_ID_PATTERN = /^ep-\d{3}$/;

/** An episode as project.json lists it; list order is episode order. */
export interface EpisodeSummary {
  id: string;
  episodeNumber: number;
  title: string;
  status: string;
  /** "episodes/<id>", relative to the project folder. */
  workspacePath: string;
  updatedAt: string;
  logline?: string;
  cliffhanger?: string;
}

/** The fields that decide about a series; every project record has them. */
export interface SeriesFields {
  seriesMode?: SeriesMode;
  episodes?: EpisodeSummary[];
  activeEpisodeId?: string;
}

/** The stored mode wins, even over listed episodes. */
export function inferSeriesMode(project: SeriesFields): SeriesMode {
  return project.seriesMode || (hasEpisodes(project) ? 'multi' : 'single');
}

export function isSeriesWorkspace(project: SeriesFields): boolean {
  return inferSeriesMode(project) === 'multi';
}

export function hasEpisodes(project: SeriesFields): boolean {
  return (project.episodes?.length ?? 0) > 0;
}

export function isSeriesProject(project: SeriesFields): boolean {
  return isSeriesWorkspace(project) && hasEpisodes(project);
}

export function isValidEpisodeId(id: unknown): id is string {
  return typeof id === 'string' && EPISODE_ID_PATTERN.test(id);
}

export function formatEpisodeId(episodeNumber: number): string {
  return `ep-${String(episodeNumber).padStart(3, '0')}`;
}

const TEXTS = ['status', 'updatedAt', 'logline', 'cliffhanger'];

/** What stands in place of a text can be shown as one, and is not lost when the list is written back. */
function readField(name: string, value: unknown): [name: string, value: unknown][] {
  if (!TEXTS.includes(name) || typeof value === 'string') return [[name, value]];
  return value === null ? [] : [[name, JSON.stringify(value)]];
}

/**
 * The list of project.json with all that is needed to show it: agents write their titles there, and sometimes more than
 * that. What is no episode is left out.
 */
export function completeEpisodes(stored: readonly unknown[]): EpisodeSummary[] {
  return stored.flatMap((episode, at) => {
    if (!isPlainObject(episode) || typeof episode.id !== 'string') return [];
    const { id, title, episodeNumber, workspacePath } = episode;
    const completed = {
      ...Object.fromEntries(Object.entries(episode).flatMap(([name, value]) => readField(name, value))),
      title: typeof title === 'string' ? title : String(title ?? ''),
      episodeNumber: typeof episodeNumber === 'number' ? episodeNumber : at + 1,
      workspacePath: typeof workspacePath === 'string' ? workspacePath : `episodes/${id}`,
    };
    return completed as unknown as EpisodeSummary;
  });
}

export function findEpisode(project: SeriesFields, id: string | undefined): EpisodeSummary | undefined {
  return isValidEpisodeId(id) ? project.episodes?.find((episode) => episode.id === id) : undefined;
}

/** The episode a request works on: the requested one, else the active one, else the first. */
export function resolveRoutableEpisodeId(project: SeriesFields, requestedId?: string): string | undefined {
  const named = findEpisode(project, requestedId) ?? findEpisode(project, project.activeEpisodeId);
  if (named) return named.id;
  const first = project.episodes?.[0]?.id;
  return isValidEpisodeId(first) ? first : undefined;
}

/** The episode that is worked on in a series; nothing in any other project. */
export function episodeAtWork(project: SeriesFields): string | undefined {
  return isSeriesWorkspace(project) ? resolveRoutableEpisodeId(project) : undefined;
}

/** Throws "episodeIdRequired" or "invalidEpisodeRoute", which callers show as they are or look up as texts. */
export function assertResolvableEpisodeId(project: SeriesFields, id: string | undefined): string {
  if (!id) throw new Error('episodeIdRequired');
  if (!findEpisode(project, id)) throw new Error('invalidEpisodeRoute');
  return id;
}
