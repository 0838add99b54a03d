import type { FilmState, FilmStep as FilmStepOnDisk } from '../../../common/compositions';
import type { Place } from '../../../common/project';
import { explainTaskError, isActiveTask, isCancelError, type MediaTaskItem } from '../../../common/tasks';
import { quoteNames } from '../../../common/text';
import { useTranslation } from '../../language';
import { isTaskOf, useFilmState, useMediaTaskStore } from '../../stores';

export type FilmStep = FilmStepOnDisk | 'rendering';

type Known = 'cutAt' | 'hasShots' | 'needsNoMedia' | 'lostFiles' | 'media' | 'bareShots';

interface Film extends Partial<Pick<FilmState, Known>> {
  /** How near the film is. Nothing until the files were looked at. */
  step?: FilmStep;
  /** How far the rendering is, of 100. */
  percent?: number;
  /** Why the cut is no film yet, though somebody has tried, or nobody could. */
  trouble?: string;
}

/** It changes with the files. */
export function useFilmStep(place: Place | undefined): Film {
  const { t, language } = useTranslation();
  const last = useMediaTaskStore(({ tasks }) => {
    // The newest comes first.
    const renders = tasks.filter((task) => task.queueType === 'zeravuraru-render' && isTaskOf(place, task));
    return renders.find(isActiveTask) ?? renders[0];
  });
  const isRendering = last !== undefined && isActiveTask(last);
  const state: Partial<FilmState> = useFilmState(place, !isRendering) ?? {};
  if (isRendering) return { ...state, step: 'rendering', percent: last.progress };
  const names = quoteNames(state.lostFiles ?? [], language);
  if (names) return { ...state, trouble: t('pipeline.film.filesLost', { names }) };
  const reason = last && hasFailed(last, state) && explainTaskError(last.error || 'Task failed', t);
  return reason ? { ...state, trouble: t('pipeline.film.renderFailed', { reason }) } : state;
}

/** A page that was changed since may well make a film. */
function hasFailed(
  { status, error, updatedAt }: MediaTaskItem,
  { step, cutAt }: Partial<FilmState>,
): boolean {
  const isOfCut = step !== undefined && step !== 'none' && (cutAt ?? 0) <= updatedAt;
  return status === 'failed' && !isCancelError(error) && isOfCut;
}
