import { type EpisodeSummary, formatEpisodeId, MAX_EPISODES } from './episodes';

/** The content of episode.json in the episode's folder; lists and routes read project.json instead. */
export interface EpisodeRecord {
  id: string;
  episodeNumber: number;
  title: string;
  status: string;
  pipeline: unknown[];
  updatedAt: string;
}

export interface SeriesBibleEpisode {
  id: string;
  episodeNumber: number;
  title: string;
  logline?: string;
  cliffhangerIntent?: string;
}

/** The content of series-bible.json; agents add fields of their own. */
export interface SeriesBible {
  version: '1';
  logline: string;
  genrePlaybookId: string;
  genre: string;
  episodes: SeriesBibleEpisode[];
  updatedAt: string;
  unresolvedThreads?: string[];
}

export type EpisodeTitleStyle = 'short-drama' | 'generic';

export function isValidEpisodeCount(count: unknown): count is number {
  return Number.isInteger(count) && (count as number) >= 1 && (count as number) <= MAX_EPISODES;
}

export function validateEpisodeCount(count: unknown): number {
  if (!isValidEpisodeCount(count)) throw new Error('invalidEpisodeCount');
  return count;
}

/** `nameOf` calls a generic one in the user's language. */
export function defaultEpisodeTitle(
  style: EpisodeTitleStyle,
  episodeNumber: number,
  customTitle?: string,
  nameOf = (number: string) => `第${number}集`,
): string {
  const number = String(episodeNumber).padStart(2, '0');
  return customTitle?.trim() || (style === 'short-drama' ? `EP${number}` : nameOf(number));
}

export function buildEpisodeSummary(
  episodeNumber: number,
  style: EpisodeTitleStyle,
  customTitle: string | undefined,
  now: string,
  nameOf?: (number: string) => string,
): EpisodeSummary {
  const id = formatEpisodeId(episodeNumber);
  return {
    id,
    episodeNumber,
    title: defaultEpisodeTitle(style, episodeNumber, customTitle, nameOf),
    status: 'not_started',
    workspacePath: `episodes/${id}`,
    updatedAt: now,
  };
}

export function buildEpisodeSummaries(
  episodeCount: number,
  style: EpisodeTitleStyle,
  episodeTitles: string[] | undefined,
  now: string,
  nameOf?: (number: string) => string,
): EpisodeSummary[] {
  return Array.from({ length: validateEpisodeCount(episodeCount) }, (_, at) =>
    buildEpisodeSummary(at + 1, style, episodeTitles?.[at], now, nameOf),
  );
}

/** Counts on from the highest number, which in an old list can be more than its length. */
export function nextEpisodeNumber(episodes: readonly Pick<EpisodeSummary, 'episodeNumber'>[]): number {
  return Math.max(0, ...episodes.map(({ episodeNumber }) => episodeNumber)) + 1;
}

/** Keeps the first episodes of a short drama and adds new ones at the end until there are `targetCount`. */
export function reconcileEpisodeList(
  existing: readonly EpisodeSummary[],
  targetCount: number,
  now: string,
): EpisodeSummary[] {
  const episodes = existing.slice(0, targetCount).map((episode) => ({ ...episode, updatedAt: now }));
  // In an old list with gaps the next number can be taken.
  for (let number = episodes.length + 1; episodes.length < targetCount; number++) {
    if (episodes.some(({ episodeNumber }) => episodeNumber === number)) continue;
    episodes.push(buildEpisodeSummary(number, 'short-drama', undefined, now));
  }
  return episodes;
}

export function buildEpisodeRecord(episode: EpisodeSummary, now: string): EpisodeRecord {
  const { id, episodeNumber, title, status } = episode;
  return { id, episodeNumber, title, status, pipeline: [], updatedAt: now };
}

export function buildSeriesBible(
  logline: string,
  genrePlaybookId: string,
  genre: string,
  episodes: readonly EpisodeSummary[],
  now: string,
): SeriesBible {
  return {
    version: '1',
    logline,
    genrePlaybookId,
    genre,
    episodes: episodes.map(({ id, episodeNumber, title }) => ({ id, episodeNumber, title })),
    updatedAt: now,
  };
}

/**
 * The bible for a changed list of episodes. What was written about the ones that stay is taken over, and so is all that the
 * change does not touch.
 */
export function rebuildSeriesBible(
  previous: Partial<SeriesBible> | undefined,
  episodes: readonly EpisodeSummary[],
  genre: string,
  genrePlaybookId: string,
  logline: string,
  now: string,
): SeriesBible {
  const kept = previous?.logline?.trim() || logline;
  const bible = buildSeriesBible(kept, genrePlaybookId, genre, episodes, now);
  return {
    ...previous,
    ...bible,
    episodes: bible.episodes.map((episode) => {
      const known = previous?.episodes?.find(({ id }) => id === episode.id);
      return { ...known, ...episode, title: known?.title?.trim() || episode.title };
    }),
  };
}

/**
 * Whether series-bible.md holds what the system makes of the JSON, and nobody's own words. Editors change line breaks and
 * the end of a text.
 */
export function isBuiltBiblePage(page: string, bible: unknown): boolean {
  const plain = (text: string) => text.replaceAll('\r\n', '\n').trim();
  try {
    return plain(page) === plain(renderSeriesBibleMarkdown(bible as SeriesBible));
  } catch {
    // Agents write the JSON, too: of what lacks its episodes no page was made.
    return false;
  }
}

/** series-bible.md, written beside the JSON whenever the system writes that. */
export function renderSeriesBibleMarkdown(bible: SeriesBible): string {
  const cell = (value: unknown) =>
    String(value ?? '')
      .replaceAll('|', '\\|')
      .replace(/\r\n|\r|\n/g, ' ')
      .trim();
  const rows = bible.episodes.map((episode) =>
    [episode.episodeNumber, episode.title, episode.logline, episode.cliffhangerIntent].map(cell).join(' | '),
  );
  return [
    '# Series Bible',
    '',
    `**Logline:** ${bible.logline}`,
    `**Genre:** ${bible.genre} (\`${bible.genrePlaybookId}\`)`,
    '',
    '## Episode Grid',
    '',
    '| EP | Title | Logline | Cliffhanger |',
    '|----|-------|---------|-------------|',
    ...rows.map((row) => `| ${row} |`),
    '',
  ].join('\n');
}
