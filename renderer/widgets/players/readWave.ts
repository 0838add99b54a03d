import { takeTurns } from '../takeTurns';
import { fetchMediaBytes } from './fetchMediaBytes';
import { measureSound } from './measureSound';
import { readPeaks } from './waveform';

/** What a sound looks like: the loudest sample of each of its equal parts, and how long it is, in seconds. */
export interface Wave {
  peaks: number[];
  length: number;
}

/** Longer ones are played, but their wave stays flat. */
const MAX_DECODED_SECONDS = 20 * 60;
/** Enough for a drawing, and a sixth of the memory that playing takes. */
const SAMPLE_RATE = 8000;
/** A canvas shows a hundred sounds at once. */
const READ_AT_ONCE = 2;
const KEPT = 500;

const known = new Map<string, Promise<Wave>>();
const inTurn = takeTurns(READ_AT_ONCE);

/** Rejects when the file cannot be read; the next call tries again. */
export function readWave(url: string, bars: number): Promise<Wave> {
  const key = `${bars} ${url}`;
  const wave = known.get(key) ?? inTurn(() => decode(url, bars));
  // The one that was asked for last goes last.
  known.delete(key);
  known.set(key, wave);
  wave.catch(() => known.delete(key));
  const [oldest] = known.keys();
  if (known.size > KEPT && oldest) known.delete(oldest);
  return wave;
}

async function decode(url: string, bars: number): Promise<Wave> {
  const seconds = await measureSound(url);
  if (seconds > MAX_DECODED_SECONDS) return { peaks: Array<number>(bars).fill(0), length: seconds };
  const bytes = await fetchMediaBytes(url);
  const sound = await new OfflineAudioContext(1, 1, SAMPLE_RATE).decodeAudioData(bytes);
  return { peaks: readPeaks(sound.getChannelData(0), bars), length: sound.duration };
}
