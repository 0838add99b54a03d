/*
 * Takes a film through a search for scenes, the choice of a frame in each, and the writing of the
 * chosen frames to a folder. One `Work` object carries the stage, progress, errors and scenes; its
 * stage runs from idle through analyzing to ready, then through exporting to done. The async steps
 * compare a counter with the value they started with before they write their results, so late
 * answers for an earlier film or a cancelled run are dropped. The edits in between work on
 * `scenes`, which is empty until an analysis succeeds.
 */
import { useEffect, useRef, useState } from 'react';
import { messageOf } from '../../../common/errors';
import { t } from '../../language';
import { useVideoVudeziToolStore } from '../../stores';
import { type Scene, splitSceneSegment } from './scenes';

/** A lower threshold finds more changes. */
export const KEYFRAME_SENSITIVITY_OPTIONS = { low: 40, medium: 20, high: 8 } as const;
export type Sensitivity = keyof typeof KEYFRAME_SENSITIVITY_OPTIONS;

const MOST_THUMBNAILS = 10;

interface Work {
  stage: 'idle' | 'analyzing' | 'ready' | 'exporting' | 'done';
  /** From 0 to 1, while scenes are looked for. */
  progress: number;
  progressLabel: string;
  error: string;
  scenes: readonly Scene[];
  /** Of the last export; it stays while the next one is prepared. */
  folder: string;
  /** Why some of its frames were not written. */
  unwritten: string;
}

const NOTHING: Work = {
  stage: 'idle',
  progress: 0,
  progressLabel: '',
  error: '',
  scenes: [],
  folder: '',
  unwritten: '',
};

/** The scenes of the window's film, and the best frame of each. Another film begins anew. */
export function useScenes() {
  const film = useVideoVudeziToolStore();
  const { videoPath } = film;
  const [work, setWork] = useState(NOTHING);
  /** What is under way for an earlier film, or was cancelled, changes nothing any more. */
  const turn = useRef(0);

  useEffect(() => {
    setWork(NOTHING);
    // This closure still holds the old path, so the film being left is the one cancelled, on a
    // change of film and on unmount alike. Raising the counter silences answers that arrive in
    // spite of the cancel.
    return () => {
      turn.current += 1;
      if (videoPath) void appBridge.keyframe.cancel({ videoPath });
    };
  }, [videoPath]);

  // Merges into the latest state, not the `work` of this render, because async steps call it after
  // later renders may have changed other fields.
  const change = (changes: Partial<Work>) => setWork((before) => ({ ...before, ...changes }));
  const changeScene = (index: number, changes: Partial<Scene>) =>
    setWork((before) => ({
      ...before,
      scenes: before.scenes.map((scene, at) => (at === index ? { ...scene, ...changes } : scene)),
    }));

  return {
    ...work,

    async analyse(sensitivity: Sensitivity): Promise<void> {
      const own = ++turn.current;
      const ifStill = (changes: Partial<Work>) => own === turn.current && change(changes);
      change({ ...NOTHING, stage: 'analyzing', progress: 0.1, progressLabel: t('keyframes.detecting') });
      try {
        const { segments } = await film.detectScenes(KEYFRAME_SENSITIVITY_OPTIONS[sensitivity]);
        if (own !== turn.current) return;
        if (segments.length === 0) return void change({ stage: 'idle', error: t('keyframes.nothingFound') });
        change({ progress: 0.5, progressLabel: t('keyframes.drawing') });
        const ranges = segments.map(({ start, end }) => ({ start, end }));
        const thumbnails = await film.extractThumbnails(ranges, MOST_THUMBNAILS);
        // `segmentIndex` is matched with a position in `ranges`, which has the order of
        // `segments`. Sorting or filtering just one of the two would give scenes the wrong
        // pictures.
        const scenes = segments.map((segment, index) => ({
          ...segment,
          frame: segment.recommendFrame,
          isChosen: true,
          thumbnails: thumbnails.filter(({ segmentIndex }) => segmentIndex === index),
        }));
        ifStill({ scenes, stage: 'ready', progress: 1 });
      } catch (error) {
        // A rejection that comes after a cancel or a change of film is dropped too, so no error
        // appears for work nobody waits for.
        ifStill({ stage: 'idle', error: messageOf(error, t('keyframes.analysisFailed')) });
      }
    },
    cancel() {
      turn.current += 1;
      change({ stage: 'idle' });
      if (videoPath) void appBridge.keyframe.cancel({ videoPath });
    },

    toggle: (index: number) => changeScene(index, { isChosen: !work.scenes[index]?.isChosen }),
    moveFrame: (index: number, frame: number) => changeScene(index, { frame }),
    split(index: number) {
      const scenes = splitSceneSegment(work.scenes, index);
      if (scenes) change({ scenes });
    },
    chooseAll: (isChosen: boolean) =>
      change({
        scenes: work.scenes.map((scene) => (scene.isChosen === isChosen ? scene : { ...scene, isChosen })),
      }),

    async export(): Promise<void> {
      // Read without being raised. The film may change while the folder dialog is open, hence the
      // second look at the counter after it; a dismissed dialog leaves the state as it was.
      const own = turn.current;
      const outputDir = await film.pickExportDirectory();
      if (!outputDir || own !== turn.current) return;
      change({ stage: 'exporting', error: '' });
      // The index is the place among all scenes, not among the chosen ones: with the first and
      // third of three chosen, 0 and 2 are sent.
      const frames = work.scenes.flatMap(({ isChosen, frame }, segmentIndex) =>
        isChosen ? [{ segmentIndex, time: frame }] : [],
      );
      // An answer that carries an error still ends in 'done', with that error kept as `unwritten`.
      // A rejection returns to 'ready', where the scenes are still there for another try.
      const result = await film
        .exportFrames(frames, outputDir)
        .then(({ error = '' }): Partial<Work> => ({ stage: 'done', folder: outputDir, unwritten: error }))
        .catch((error) => ({
          stage: 'ready' as const,
          error: messageOf(error, t('keyframes.exportFailed')),
        }));
      if (own === turn.current) change(result);
    },
    goOn: () => change({ stage: 'ready', error: '' }),
  };
}

export type Scenes = ReturnType<typeof useScenes>;
