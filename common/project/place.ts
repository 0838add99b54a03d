import { findEpisode, isSeriesWorkspace, resolveRoutableEpisodeId, type SeriesFields } from '../series';

/**
 * Where in the studio something lies or happens. "series" is the series as a whole (its cast, its shared documents, a
 * plan for all episodes): it is always meant, never what is left when an episode was forgotten.
 */
export type Place =
  | { scope: 'single'; projectId: string }
  | { scope: 'episode'; projectId: string; episodeId: string }
  | { scope: 'series'; projectId: string };

/** What a request names: an episode that it leaves out is the one at work. */
export interface PlaceFields {
  projectId: string;
  episodeId?: string;
}

/**
 * The same where nothing may be left out, as in requests for files: `undefined` stands for the project's own folder, and
 * must be said.
 */
export interface NamedPlace {
  projectId: string;
  episodeId: string | undefined;
}

export function wholeSeries(projectId: string): Place {
  return { scope: 'series', projectId };
}

/**
 * The place that a request means: in a series the named episode, else the active one, else the first. Throws
 * "invalidEpisodeRoute" for an episode that the series does not have, and "episodeIdRequired" where it has none.
 */
export function placeOf(project: SeriesFields & { id: string }, episodeId?: string): Place {
  if (!isSeriesWorkspace(project)) return { scope: 'single', projectId: project.id };
  if (episodeId && !findEpisode(project, episodeId)) throw new Error('invalidEpisodeRoute');
  const atWork = resolveRoutableEpisodeId(project, episodeId);
  if (!atWork) throw new Error('episodeIdRequired');
  return { scope: 'episode', projectId: project.id, episodeId: atWork };
}

/** The same for what needs no episode: a series that has none yet is worked on as a whole. */
export function placeAtWork(project: SeriesFields & { id: string }, episodeId?: string): Place {
  const isWhole = isSeriesWorkspace(project) && !episodeId && !resolveRoutableEpisodeId(project);
  return isWhole ? wholeSeries(project.id) : placeOf(project, episodeId);
}

export function episodeOf(place: Place | undefined): string | undefined {
  return place?.scope === 'episode' ? place.episodeId : undefined;
}

/** Whether work that goes on belongs to a place. What names no episode is for all of them, or from before they were named. */
export function belongsTo(place: PlaceFields, { projectId, episodeId }: Partial<PlaceFields>): boolean {
  return projectId === place.projectId && (!episodeId || episodeId === place.episodeId);
}

/** Whether work ends with a project that goes away, or with those of its episodes. */
export function goesWith(
  gone: { projectId: string; episodeIds?: readonly string[] },
  { projectId, episodeId = '' }: Partial<PlaceFields>,
): boolean {
  return projectId === gone.projectId && (!gone.episodeIds || gone.episodeIds.includes(episodeId));
}

/** A place as channels and stored records hold it. */
export function placeFields(place: Place): NamedPlace {
  return { projectId: place.projectId, episodeId: episodeOf(place) };
}

export function placeNamed({ projectId, episodeId }: NamedPlace): Place {
  return episodeId ? { scope: 'episode', projectId, episodeId } : wholeSeries(projectId);
}

/** Tells places apart, as the key of a lock or a map. */
export function placeKey({ projectId, episodeId = '' }: PlaceFields): string {
  return `${projectId}/${episodeId}`;
}

/** The same for the nodes of canvases: those of a copied episode have the ids of the first. */
export function nodeKey(node: PlaceFields & { nodeId?: string }): string {
  return `${placeKey(node)}/${node.nodeId ?? ''}`;
}
