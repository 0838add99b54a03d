import type { FilmState, FilmStep as FilmStepOnDisk } from '../../../common/compositions';
import type { Place } from '../../../common/project';
import { isTaskOf, useFilmState, useMediaTaskStore } from '../../stores';

export type FilmStep = FilmStepOnDisk | 'rendering';

interface Film {
  /** How near the film is. Nothing until the files were looked at. */
  step?: FilmStep;
  /** How far the rendering is, of 100. */
  percent?: number;
  hasShots?: FilmState['hasShots'];
  /** What is still to be made on the canvas. */
  media?: FilmState['media'];
  /** Shots of the user that nothing is laid out for yet. */
  bareShots?: FilmState['bareShots'];
}

/** It changes with the files. */
export function useFilmStep(place: Place | undefined): Film {
  const rendering = useMediaTaskStore(({ tasks }) =>
    tasks.find(
      (task) =>
        task.queueType === 'zeravuraru-render' &&
        (task.status === 'queued' || task.status === 'generating') &&
        isTaskOf(place, task),
    ),
  );
  const state = useFilmState(place, rendering === undefined) ?? {};
  return rendering ? { ...state, step: 'rendering', percent: rendering.progress } : state;
}
