import type { FilmState, FilmStep as FilmStepOnDisk } from '../../../common/compositions';
import type { Place } from '../../../common/project';
import { isTaskOf, useFilmState, useMediaTaskStore } from '../../stores';

export type FilmStep = FilmStepOnDisk | 'rendering';

interface Film {
  /** How near the film is. Nothing until the files were looked at. */
  step?: FilmStep;
  /** How far the rendering is, of 100. */
  percent?: number;
  /** What is still to be made on the canvas. */
  media?: FilmState['media'];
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
  const { step, media } = useFilmState(place, rendering === undefined) ?? {};
  return rendering ? { step: 'rendering', percent: rendering.progress, media } : { step, media };
}

/** How many media "Start generating" would make. */
export function mediaToMake(media: FilmState['media'] | undefined): number {
  return media ? Math.max(0, media.missing + media.outdated - media.unanswered) : 0;
}

/**
 * What the press is called that has made what a canvas lacks, as a text under "chat.canvasReady"; nothing when all of it
 * is made and cut.
 */
export function nextGeneration({ media, step }: Film): string | undefined {
  if (!media || media.total === 0) return undefined;
  if (mediaToMake(media) > 0) {
    if (media.missing === 0) return 'generateOutdated';
    return media.total > media.missing + media.generating ? 'generateMissing' : 'startGenerate';
  }
  // The editor may have failed, or the user has made the media one by one.
  return step === 'none' && media.generating === 0 ? 'startCut' : undefined;
}
