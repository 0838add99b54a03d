import { PUBLISH_PLATFORMS } from '../project';

/** The genre playbooks that are offered, by id; "custom" goes with a name of the user's own. */
export const SHORT_DRAMA_GENRES = [
  'urban-romance',
  'ceo-romance',
  'sweet-pet',
  'rebirth',
  'war-god-return',
  'palace',
  'underdog-rise',
  'family-ethics',
  'cute-baby',
  'suspense-twist',
  'soft-scifi',
  'apocalypse-rebirth',
  'comedy',
  'custom',
] as const;
export type ShortDramaGenre = (typeof SHORT_DRAMA_GENRES)[number];

export function shortDramaGenreLabelKey(genre: ShortDramaGenre): string {
  const name = genre.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase());
  return `createProject.shortDramaGenre.${name}`;
}

/** What the genre of a drama is called; the user's own has but one name. */
export function shortDramaGenreName(
  { genrePlaybookId, genre }: { genrePlaybookId?: string; genre?: string },
  t: (key: string) => string,
): string | undefined {
  const offered = SHORT_DRAMA_GENRES.find((id) => id !== 'custom' && id === genrePlaybookId);
  return offered ? t(shortDramaGenreLabelKey(offered)) : genre;
}

/** Seconds an episode lasts. */
export const SHORT_DRAMA_EPISODE_DURATIONS = [60, 75, 90, 180] as const;
export type ShortDramaEpisodeDuration = (typeof SHORT_DRAMA_EPISODE_DURATIONS)[number];

export const SHORT_DRAMA_PLATFORMS = ['douyin', 'xiaohongshu', 'channels', 'kuaishou', 'other'] as const;
export type ShortDramaPlatform = (typeof SHORT_DRAMA_PLATFORMS)[number];

/** An unknown platform is its own label. */
export function shortDramaPlatformLabelKey(platform: string): string {
  if (platform === 'other') return 'createProject.shortDrama.platformOther';
  const isKnown = (PUBLISH_PLATFORMS as readonly string[]).includes(platform);
  return isKnown ? `createProject.platforms.${platform}` : platform;
}
