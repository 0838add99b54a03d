import { isPlainObject } from '../json';
import { parseVudeziBrief, type VudeziBrief, vudeziBriefSchema } from './VudeziBrief';

/** Models round the length of a film; a beat that ends later than this was not meant for it. */
const ROUNDED_SEC = 1;
const SMALLEST_SHARE = 0.0001;

/**
 * The brief in a model's answer. What is known of the film is not left to the model: its facts, and the share that each
 * beat has of it. Throws the fault in words with which the model can mend it.
 */
export function readWrittenBrief(answer: string, source: VudeziBrief['source']): VudeziBrief {
  const written: unknown = JSON.parse(jsonIn(answer));
  if (!isPlainObject(written)) throw new Error('The answer is not one JSON object');
  const beats = Array.isArray(written.beats) ? written.beats : [];
  const brief = {
    ...written,
    source,
    beats: beats.map((beat, at) => withShare(beat, source.durationSec, at === beats.length - 1)),
  };
  const { error } = vudeziBriefSchema.safeParse(brief);
  if (error) {
    throw new Error(error.issues.map(({ path, message }) => `${path.join('.')}: ${message}`).join('; '));
  }
  return parseVudeziBrief(brief);
}

function withShare(beat: unknown, duration: number, isLast: boolean): unknown {
  if (!isPlainObject(beat)) return beat;
  const { startSec, endSec } = beat;
  if (typeof startSec !== 'number' || typeof endSec !== 'number') return beat;
  const isRounded = isLast && endSec > duration && endSec - duration <= ROUNDED_SEC;
  const end = isRounded ? duration : endSec;
  // A beat with impossible times is refused for these, not for its share.
  const share = Math.min(1, Math.max(SMALLEST_SHARE, (end - startSec) / duration));
  return { ...beat, endSec: end, durationRatio: Number(share.toFixed(4)) };
}

/** Some models put a fence around it, or a sentence before it. */
function jsonIn(answer: string): string {
  const fenced = /```(?:json)?\s*([\s\S]*?)```/i.exec(answer)?.[1] ?? answer;
  return fenced.slice(Math.max(0, fenced.indexOf('{')), fenced.lastIndexOf('}') + 1);
}
