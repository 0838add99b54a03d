import { ownValue } from '../../json';
import { type GenrePlaybook, validateGenrePlaybook } from './GenrePlaybook';
import { GENRES, toPlaybook } from './genres';

export * from './GenrePlaybook';

export const DEFAULT_GENRE_PLAYBOOK_ID = 'urban-romance';
export const CUSTOM_GENRE_PLAYBOOK_ID = 'custom';

/** The built-in playbooks by id, in the order in which lists offer them. */
export const GENRE_PLAYBOOKS: Readonly<Record<string, GenrePlaybook>> = Object.fromEntries(
  GENRES.map((genre) => [genre.id, validateGenrePlaybook(genre.id, toPlaybook(genre))]),
);

export const GENRE_PLAYBOOK_IDS = Object.keys(GENRE_PLAYBOOKS);

export const SHORT_DRAMA_GENRE_LABELS: Readonly<Record<string, string>> = Object.fromEntries(
  GENRES.map(({ id, label }) => [id, label]),
);

export function getGenrePlaybook(id: string): GenrePlaybook {
  const playbook = ownValue(GENRE_PLAYBOOKS, id);
  if (!playbook) throw new Error(`Unknown genre playbook: ${id}`);
  return playbook;
}

/** The genre's display name: the user's own for "custom"; nothing for an id outside the table. */
export function resolveGenreLabel(playbookId: string, customGenre?: string): string | undefined {
  if (playbookId !== CUSTOM_GENRE_PLAYBOOK_ID) return ownValue(SHORT_DRAMA_GENRE_LABELS, playbookId);
  const name = customGenre?.trim();
  if (!name) throw new Error('SHORT_DRAMA_CUSTOM_GENRE_REQUIRED');
  return name;
}
