/*
 * Finds the beats of a music file and keeps them as JSON in the workspace, so that a later request
 * can skip decoding and detection. The path, time of change and size of the file make a key that
 * names the record, and a record that passes the checks is returned at once. Otherwise the length
 * is held against the limits, ffmpeg writes raw samples into a scratch folder and a worker reads
 * them. The record is written last, so a run that fails before that leaves the cache as it was.
 */
import { createHash } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { toSlashes } from '../../../common/paths';
import { readTextIfThere, writeFileAtomic } from '../../../platform/files';
import { runWorker } from '../../../platform/workers';
import { inScratchFolder } from '../../folders';
import { FfmpegService, writeWithFfmpeg } from '../../media';
import { resolveInWorkspace } from '../../projects';
import { BEAT_LIBRARY, BEAT_SAMPLE_RATE, type DetectedBeats } from './detectBeats';

const SHORTEST_SEC = 2;
const LONGEST_SEC = 600;

export interface BeatAnalysisRequest {
  /** Folder of the project or the episode; the result is kept there. */
  workspaceRoot: string;
  absolutePath: string;
  workspaceRelativePath: string;
  forceRefresh?: boolean;
  signal?: AbortSignal;
}

interface Beats extends DetectedBeats {
  durationSec: number;
  sampleRate: number;
  /** What found them, and its version. */
  library: string;
  warnings: string[];
}

export interface BeatAnalysisResult extends Beats {
  /** Relative to the workspace. */
  cachePath: string;
}

/** Which file the beats belong to; a changed one has another key. */
interface FileMark {
  mtimeMs: number;
  sizeBytes: number;
}

/** Beats, onsets and tempo of a piece of music. An unchanged file is listened to once. */
export async function analyzeAudioBeats(request: BeatAnalysisRequest): Promise<BeatAnalysisResult> {
  const { workspaceRoot, absolutePath, workspaceRelativePath, forceRefresh, signal } = request;
  const { mtimeMs, size: sizeBytes } = await stat(absolutePath);
  const mark = { mtimeMs, sizeBytes };
  const cacheKey = buildBeatCacheKey(workspaceRelativePath, mark);
  const cachePath = `assets/analysis/${cacheKey}.beats.json`;
  const cacheFile = resolveInWorkspace(workspaceRoot, cachePath);

  // A forced refresh skips only the reading: the new record replaces the old one under the same
  // key.
  const known = forceRefresh ? undefined : await readCache(cacheFile, cacheKey, mark);
  if (known) return { ...known, cachePath };

  const durationSec = await new FfmpegService().getDuration(absolutePath);
  if (durationSec <= 0) throw new Error('Unable to read audio duration');
  const length = `${durationSec.toFixed(2)}s`;
  // Exactly 2 s and exactly 600 s pass. The unrounded length is compared, so 1.999 s is refused
  // although the message shows 2.00s.
  if (durationSec < SHORTEST_SEC) {
    throw new Error(`Audio too short for beat analysis (${length} < ${SHORTEST_SEC}s)`);
  }
  if (durationSec > LONGEST_SEC) {
    throw new Error(`Audio too long for beat analysis (${length} > ${LONGEST_SEC}s)`);
  }
  const { bpm, confidence, beats, onsets } = await listen(absolutePath, signal);
  const result: Beats = {
    durationSec,
    sampleRate: BEAT_SAMPLE_RATE,
    bpm,
    confidence,
    beats,
    onsets,
    library: BEAT_LIBRARY,
    warnings: beats.length === 0 ? ['no beats detected'] : [],
  };
  // The key and the mark go into the record because `readCache` compares them before it accepts
  // the beats.
  const record = { cacheKey, workspaceRelativePath, ...mark, ...result };
  await writeFileAtomic(cacheFile, JSON.stringify(record, null, 2));
  return { ...result, cachePath };
}

export function buildBeatCacheKey(path: string, { mtimeMs, sizeBytes }: FileMark): string {
  // The order of these fields is part of the hash: another order gives other keys, and no earlier
  // record would be found.
  const text = JSON.stringify({ workspaceRelativePath: toSlashes(path), mtimeMs, sizeBytes });
  return createHash('sha256').update(text).digest('hex').slice(0, 16);
}

/** Anything but a whole record of this very file counts as none. */
async function readCache(file: string, cacheKey: string, mark: FileMark): Promise<Beats | undefined> {
  try {
    // Text that is not JSON throws here and ends in the catch, so a damaged record leads to a new
    // analysis, not to an error.
    const record = JSON.parse((await readTextIfThere(file)) ?? '');
    const isOfFile =
      record.cacheKey === cacheKey && record.mtimeMs === mark.mtimeMs && record.sizeBytes === mark.sizeBytes;
    if (!isOfFile || !Array.isArray(record.beats) || !Array.isArray(record.onsets)) return undefined;
    const { durationSec, sampleRate, bpm, confidence, beats, onsets, library, warnings = [] } = record;
    return { durationSec, sampleRate, bpm, confidence, beats, onsets, library, warnings };
  } catch {
    return undefined;
  }
}

function listen(file: string, signal?: AbortSignal): Promise<DetectedBeats> {
  return inScratchFolder('tl-beat-', async (scratch) => {
    // Raw samples carry no rate or channel count, so these must match what the worker expects: one
    // channel, four bytes a sample. At 600 s that makes 600 × 44,100 × 4 bytes, about 106 MB.
    const format = ['-vn', '-ac', '1', '-ar', String(BEAT_SAMPLE_RATE), '-f', 'f32le'];
    const pcmFile = await writeWithFfmpeg(['-i', file, ...format], join(scratch, 'audio.pcm'), { signal });
    const script = new URL('./beats.worker.ts', import.meta.url);
    const texts = { failed: 'Beat detection failed', exited: 'Beat detection ended' };
    return runWorker<DetectedBeats>({ script, texts }, { pcmFile }, signal);
  });
}
