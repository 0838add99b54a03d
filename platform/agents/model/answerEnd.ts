import type { AnswerEnd } from '../types/runs';

/** What a service can say of the end of its answer. */
export type ModelEnd = Extract<AnswerEnd, 'whole' | 'cut' | 'filtered'>;

// Each service has words of its own, in capitals or not.
const CUT = /length|max.?token|context.?window/i;
const FILTERED = /filter|sensitive|safety|refus|recitation|block|prohibited|spii|moderat/i;

/** Whether that word says that the answer did not come to its own end. */
export function isBrokenOff(finishReason: string): boolean {
  return /error|insufficient/i.test(finishReason);
}

/** Translates the word by which a service gives the reason for the end of an answer. */
export function readModelEnd(finishReason: string): ModelEnd {
  if (CUT.test(finishReason)) return 'cut';
  return FILTERED.test(finishReason) ? 'filtered' : 'whole';
}
