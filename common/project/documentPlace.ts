import { episodeOf, type Place, type PlaceFields } from './place';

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

/**
 * Where a document lies, as the file requests ask for it: `path` counts from the folder of the episode, or of the
 * project. "episodes/ep-002/script.md" is in that episode, wherever the question comes from.
 */
export function documentPlace(place: Place, path: string): PlaceFields & { path: string } {
  const { projectId } = place;
  const plain = path.replace(/^\.?\//, '');
  if (place.scope === 'single') return { projectId, path: plain };
  const [, named, rest] = /^episodes\/(ep-\d{3})\/(.+)$/.exec(plain) ?? [];
  if (named && rest) return { projectId, episodeId: named, path: rest };
  const episodeId = SERIES_ROOT_FILES.includes(plain) ? undefined : episodeOf(place);
  return { projectId, ...(episodeId && { episodeId }), path: plain };
}

/** The same, relative to the project's folder. */
export function documentPath(place: Place, path: string): string {
  const { episodeId, path: inFolder } = documentPlace(place, path);
  return episodeId ? `episodes/${episodeId}/${inFolder}` : inFolder;
}
