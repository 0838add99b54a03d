import { documentPath, documentPlace, type Place, placeOf } from '../../../common/project';
import { assertSafeProjectId, resolveSafePath } from './projectPaths';
import { readProjectById } from './projectRecord';

/**
 * The place that a request means: without an episode that at work. Throws for an episode that the series does not have.
 * A project without a record, such as that of a tool window, is a single one.
 */
export async function findPlace(projectId: string, episodeId?: string): Promise<Place> {
  assertSafeProjectId(projectId);
  return placeOf({ ...(await readProjectById(projectId)), id: projectId }, episodeId);
}

/** Where a file lies. */
export interface PlaceFile {
  absolutePath: string;
  /** Relative to the project folder, with forward slashes. */
  relativePath: string;
  /** Set when the file belongs to an episode. */
  episodeId?: string;
}

/** A document of a place, its canvas or any other file; throws when it would lie outside of the project. */
export function fileOf(place: Place, name: string): PlaceFile {
  const { projectId, episodeId } = documentPlace(place, name);
  const relativePath = documentPath(place, name);
  const absolutePath = resolveSafePath(projectId, relativePath);
  return { absolutePath, relativePath, ...(episodeId && { episodeId }) };
}

/** The canvas that a request means. */
export async function locateCanvas(projectId: string, episodeId?: string): Promise<PlaceFile> {
  return fileOf(await findPlace(projectId, episodeId), 'canvas.json');
}
