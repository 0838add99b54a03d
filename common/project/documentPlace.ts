import { episodeOf, type NamedPlace, type Place } from './place';

/** What a series keeps once for all episodes. */
export const SERIES_ROOT_FILES: readonly string[] = [
  'topic.md',
  'visual-spec.json',
  'series-bible.json',
  'series-bible.md',
  'vudezi-brief.json',
  'vudezi-report.md',
  'project.json',
  'research.md',
];

/** A file as requests ask for it: `path` counts from the folder of the episode, or of the project. */
export type ProjectFile = NamedPlace & { path: string };

/** A file by its path from the project's folder, as the lists of all documents hold it. */
export function projectFile(projectId: string, path: string): ProjectFile {
  return { projectId, episodeId: undefined, path };
}

/** Where a document lies. "episodes/ep-002/script.md" is in that episode, wherever the question comes from. */
export function documentPlace(place: Place, path: string): ProjectFile {
  const { projectId } = place;
  const plain = path.replace(/^\.?\//, '');
  if (place.scope === 'single') return projectFile(projectId, plain);
  const [, named, rest] = /^episodes\/(ep-\d{3})\/(.+)$/.exec(plain) ?? [];
  if (named && rest) return { projectId, episodeId: named, path: rest };
  const episodeId = SERIES_ROOT_FILES.includes(plain) ? undefined : episodeOf(place);
  return { projectId, episodeId, path: plain };
}

/** The same, relative to the project's folder. */
export function documentPath(place: Place, path: string): string {
  return pathInProject(documentPlace(place, path));
}

/** From the project's folder on. */
export function pathInProject({
  episodeId,
  path,
}: Pick<ProjectFile, 'path'> & { episodeId?: string }): string {
  return episodeId ? `episodes/${episodeId}/${path}` : path;
}
