import type { SceneSegment, VideoInfo } from '../../../common/analysis';
import { messageOf } from '../../../common/errors';
import { FfmpegError, FfmpegService, runFfmpeg } from '../../media';
import { buildSceneSegments } from './buildSceneSegments';

/** How strong a change of picture must be to count as a cut, from 0 to 100: the higher, the fewer. */
const DEFAULT_SCENE_THRESHOLD = 20;

const { getVideoInfo } = new FfmpegService();

export interface SceneDensity {
  changeCount: number;
  changesPerMinute: number;
  /** Seconds. */
  duration: number;
}

/** The scenes of a film. The whole of it is decoded for that. */
export async function detectScenes(
  video: string,
  threshold = DEFAULT_SCENE_THRESHOLD,
  signal?: AbortSignal,
): Promise<{ segments: SceneSegment[]; videoInfo: VideoInfo }> {
  const videoInfo = await getVideoInfo(video);
  const { duration } = videoInfo;
  if (duration < 1) throw new Error('Video must be at least 1 second long');
  const cuts = await findCuts(video, threshold, duration, { signal });
  return { segments: buildSceneSegments(cuts, duration, threshold), videoInfo };
}

interface WatchOptions {
  signal?: AbortSignal;
  /** Pictures that are drawn on the way: to decode a film once more takes as long as finding its cuts. */
  drawing?: { filter: string; output: readonly string[] };
}

/** How often the picture changes; every cut counts. */
export async function probeSceneDensity(video: string, options?: WatchOptions): Promise<SceneDensity> {
  const { duration } = await getVideoInfo(video);
  const changeCount = (await findCuts(video, DEFAULT_SCENE_THRESHOLD, duration, options)).length;
  return { changeCount, changesPerMinute: duration > 0 ? changeCount / (duration / 60) : 0, duration };
}

async function findCuts(
  video: string,
  threshold: number,
  duration: number,
  { signal, drawing }: WatchOptions = {},
): Promise<number[]> {
  // It becomes a part of a filter's text.
  if (!Number.isFinite(threshold)) throw new Error('The sensitivity must be a number');
  // Only for an ffmpeg that hangs: a film from a phone takes a small machine many times its length.
  const timeoutMs = Math.ceil(Math.max(300, duration * 20) * 1000);
  const watch = async (filter: string) => {
    const nowhere = ['-f', 'null', '-'];
    const work = drawing
      ? [
          ...['-filter_complex', `[0:v]split[a][b];[a]${filter}[watched];[b]${drawing.filter}[drawn]`],
          ...['-map', '[watched]', ...nowhere, '-map', '[drawn]', ...drawing.output],
        ]
      : ['-an', '-sn', '-vf', filter, ...nowhere];
    const args = ['-v', 'info', '-nostats', '-i', video, ...work];
    return (await runFfmpeg(args, { timeoutMs, signal })).stderr;
  };
  const log = await watch(`scdet=threshold=${threshold}`).catch((error) => {
    signal?.throwIfAborted();
    const isTooOld = error instanceof FfmpegError && error.stderr.includes('No such filter');
    if (!isTooOld) throw new Error(`Scene detection failed: ${messageOf(error, 'Unknown FFmpeg error')}`);
    return watch(`select='gt(scene,${threshold / 100})',showinfo`).catch((again) => {
      throw new Error(`Scene detection fallback failed: ${messageOf(again, 'Unknown FFmpeg error')}`);
    });
  });
  return parseSceneTimestamps(log, threshold, duration);
}

const NUMBER = '([-+]?(?:\\d+\\.?\\d*|\\.\\d+)(?:[eE][-+]?\\d+)?)';
const CUT = new RegExp(`lavfi\\.scd\\.score:\\s*${NUMBER},\\s*lavfi\\.scd\\.time:\\s*${NUMBER}`, 'g');
const SHOWN = new RegExp(`pts_time:\\s*${NUMBER}`, 'g');

/** The times of the cuts in what ffmpeg wrote, ascending; the older filter tells them in its own way. */
export function parseSceneTimestamps(log: string, threshold: number, duration: number): number[] {
  const cuts = [...log.matchAll(CUT)]
    .filter(([, score]) => Number(score) >= threshold)
    .map(([, , time]) => time);
  const times = cuts.length > 0 ? cuts : [...log.matchAll(SHOWN)].map(([, time]) => time);
  return times
    .map(Number)
    .filter((time) => time > 0 && time < duration)
    .sort((a, b) => a - b);
}
