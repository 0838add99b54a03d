import type { Place } from '../project';
import { findLastFailure, type WorkflowRunSummary } from '../workflow';
import type { FilmState } from './FilmState';
import { nextGeneration } from './nextGeneration';

type Film = Parameters<typeof nextGeneration>[0] & Pick<Partial<FilmState>, 'cutAt'>;

/**
 * Why the last run for a film has failed, as long as something is left of its work: media to make, or a cut that nobody has
 * changed since.
 */
export function findOpenFailure(
  film: Film,
  runs: readonly WorkflowRunSummary[],
  place: Place,
): readonly string[] | undefined {
  if (nextGeneration(film)) return findLastFailure(runs, place);
  const { step, cutAt = 0 } = film;
  const later = step === 'behind' ? runs.filter(({ updatedAt }) => updatedAt > cutAt) : [];
  return findLastFailure(later, place);
}
