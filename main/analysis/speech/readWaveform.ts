import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { inScratchFolder } from '../../folders';
import { FfmpegService, probeMedia, runFfmpeg, WITHOUT_GAPS } from '../../media';

/** Enough for thin bars at the closest look. */
const PEAKS_PER_SEC = 100;
/** Hissing letters are too high for fewer. */
const SAMPLES_PER_PEAK = 160;
const SAMPLE_RATE = PEAKS_PER_SEC * SAMPLES_PER_PEAK;
const READ_AT_ONCE_SEC = 60;

export interface Waveform {
  /** The loudest sample of each hundredth of a second; 255 is the loudest of the whole film. */
  peaks: Uint8Array;
  /** Seconds. */
  duration: number;
}

/** What the sound of a film looks like, also of one that lasts for hours. Without any sound it has no peaks. */
export async function readWaveform(file: string, signal?: AbortSignal): Promise<Waveform> {
  const { streams } = await probeMedia(file);
  const duration = await new FfmpegService().getDuration(file);
  if (!streams.some(({ codec_type }) => codec_type === 'audio')) return { peaks: new Uint8Array(), duration };
  return inScratchFolder('waveform-', async (scratch) => {
    const sound = join(scratch, 'sound.raw');
    const samples = [...WITHOUT_GAPS, '-ac', '1', '-ar', String(SAMPLE_RATE), '-f', 's16le'];
    await runFfmpeg(['-i', file, '-vn', ...samples, sound], { signal });
    const loudness = await readPeaks(sound);
    const peaks = new Uint8Array(Math.max(loudness.length, Math.ceil(duration * PEAKS_PER_SEC)));
    const loudest = loudness.reduce((most, peak) => Math.max(most, peak), 1);
    for (const [at, peak] of loudness.entries()) peaks[at] = Math.round((peak / loudest) * 255);
    return { peaks, duration: peaks.length / PEAKS_PER_SEC };
  });
}

async function readPeaks(rawSound: string): Promise<Uint16Array> {
  const file = await open(rawSound);
  try {
    const { size } = await file.stat();
    const peaks = new Uint16Array(Math.ceil(size / 2 / SAMPLES_PER_PEAK));
    const samples = new Int16Array(SAMPLE_RATE * READ_AT_ONCE_SEC);
    for (let from = 0; from < peaks.length; from += PEAKS_PER_SEC * READ_AT_ONCE_SEC) {
      const { bytesRead } = await file.read(samples, 0, samples.byteLength);
      for (let at = 0; at < bytesRead / 2; at++) {
        const peak = from + Math.floor(at / SAMPLES_PER_PEAK);
        peaks[peak] = Math.max(peaks[peak]!, Math.abs(samples[at]!));
      }
    }
    return peaks;
  } finally {
    await file.close();
  }
}
