/*
 * Locates the run's episode and reads index.html there for startDelegation.
 */
import { readTextIfThere } from '../../../../platform/files';
import { fileOf, findPlace } from '../../../projects';
import type { DelegationRun } from './DelegationRun';

/** The page that an editor cuts the film in. */
export async function readFilmPage({
  projectId,
  episodeId,
}: Pick<DelegationRun, 'projectId' | 'episodeId'>): Promise<string | undefined> {
  const page = fileOf(await findPlace(projectId, episodeId), 'index.html').absolutePath;
  // A failed read becomes undefined here, while a failing findPlace still rejects.
  return readTextIfThere(page).catch(() => undefined);
}
