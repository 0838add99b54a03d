import { join } from 'node:path';
import type { VideoInfo } from '../../../common/analysis';
import {
  VUDEZI_MAX_DURATION_SEC,
  VUDEZI_MAX_WORK_DIR_BYTES,
  type VudeziGoal,
  type VudeziStage,
} from '../../../common/breakdown';
import { getDirectorySize } from '../../../platform/files';
import { FfmpegService } from '../../media';
import { translateMain } from '../../requests';
import { probeSceneDensity } from '../scenes/detectScenes';
import { findSpokenText, lacksSpeechModel, probeMediaTracks } from './findSpokenText';
import { chooseVudeziFrameLevel, type FrameLevel, getFrameInterval } from './frames/chooseVudeziFrameLevel';
import { drawFrames, drawHookFrames, planFrames, type VudeziFrame } from './frames/drawFrames';

/** What this computer finds out about a film before any model is asked. */
export interface FilmStudy {
  videoInfo: VideoInfo;
  changeCount: number;
  changesPerMinute: number;
  level: FrameLevel;
  frames: VudeziFrame[];
  /** Paths of pictures of the first seconds. */
  hookFrames: string[];
  spokenText: string;
  /** What could not be had. */
  limitations: string[];
}

interface StudyOptions {
  goals: readonly VudeziGoal[];
  /** Takes the frames. */
  folder: string;
  signal: AbortSignal;
  /** Called when a step begins. */
  enter(stage: VudeziStage): void;
}

export async function studyFilm(videoPath: string, options: StudyOptions): Promise<FilmStudy> {
  const { goals, folder, enter } = options;
  enter('metadata');
  const videoInfo = await new FfmpegService().getVideoInfo(videoPath);
  const { duration } = videoInfo;
  if (duration > VUDEZI_MAX_DURATION_SEC) throw new Error(translateMain('vudezi.tooLong'));
  const tracks = await probeMediaTracks(videoPath, options.signal);
  if (await lacksSpeechModel(tracks)) throw new Error(translateMain('vudezi.noSpeechModel'));

  // One after the other they would leave most of the computer idle. What fails ends the other.
  const stop = new AbortController();
  const signal = AbortSignal.any([options.signal, stop.signal]);
  const hearing = findSpokenText(videoPath, tracks, folder, signal);
  // It is waited for later; until then nobody else hears that it has failed.
  hearing.catch(() => undefined);
  try {
    enter('scene-probe');
    const plan = (interval: number) => planFrames(videoPath, join(folder, 'frames'), interval);
    const knownInterval = getFrameInterval(duration);
    const early = knownInterval ? await plan(knownInterval) : undefined;
    const { changeCount, changesPerMinute } = await probeSceneDensity(videoPath, {
      signal,
      drawing: early,
    });
    const level = chooseVudeziFrameLevel(changesPerMinute, goals);

    enter('extract-frames');
    const options = { seconds: duration, signal };
    const frames = early
      ? await early.read()
      : await drawFrames(videoPath, await plan(getFrameInterval(duration, level)), options);
    const hookFrames = goals.includes('hook')
      ? await drawHookFrames(videoPath, join(folder, 'hook'), options)
      : [];
    if ((await getDirectorySize(folder)) > VUDEZI_MAX_WORK_DIR_BYTES) {
      throw new Error(translateMain('vudezi.tooLarge'));
    }

    enter('transcribe');
    const { text: spokenText, limitations } = await hearing;
    if (frames.length === 0) limitations.unshift(translateMain('vudezi.noFrames'));
    return { videoInfo, changeCount, changesPerMinute, level, frames, hookFrames, spokenText, limitations };
  } finally {
    stop.abort();
    await Promise.allSettled([hearing]);
  }
}
