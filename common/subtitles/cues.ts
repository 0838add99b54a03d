import { groupAsrWords, PAUSE_SEC, type SubtitleLine } from './groupAsrWords';
import type { SpokenWord } from './joinWords';

/** A subtitle that is being corrected. */
export interface SubtitleCue extends SubtitleLine {
  /** Unique within its recording. */
  id: string;
  /** From 1, as it was heard. It stays when times change. */
  index: number;
}

/** What was heard, as subtitles. Without times of its words the whole text is one, from 0 to 0; silence has none. */
export function buildSubtitleCues({ text, words }: { text: string; words?: SpokenWord[] }): SubtitleCue[] {
  const lines = words?.length ? groupAsrWords(words) : text.trim() ? [{ start: 0, end: 0, text }] : [];
  return lines.map((line, position) => ({ id: String(position + 1), index: position + 1, ...line }));
}

const SHORTEST_SEC = 0.001;

/**
 * The cues after one was given other times. Its neighbours follow: the one before ends where it starts, the one after
 * starts where it ends, unless nothing would be left of them. Over a pause they stay: nobody speaks there, and the next
 * subtitle would be read long before it is heard. Cues that keep their times stay the same objects.
 */
export function moveCue(
  cues: readonly SubtitleCue[],
  id: string,
  { start, end }: { start: number; end: number },
): SubtitleCue[] {
  const byTime = cues.toSorted((one, other) => one.start - other.start);
  const at = byTime.findIndex((cue) => cue.id === id);
  if (at < 0) return [...cues];
  const newEnd = Math.max(end, start + SHORTEST_SEC);
  const [before, moved, after] = [byTime[at - 1], byTime[at]!, byTime[at + 1]];
  const isPause = (...gaps: [was: number, is: number]) => gaps.every((seconds) => seconds >= PAUSE_SEC);
  const leadsOn = before && !isPause(moved.start - before.end, start - before.end);
  const isLedOn = after && !isPause(after.start - moved.end, after.start - newEnd);
  return cues.map((cue) => {
    if (cue.id === id) return { ...cue, start, end: newEnd };
    if (leadsOn && cue === before && start > cue.start) return { ...cue, end: start };
    if (isLedOn && cue === after && newEnd < cue.end) return { ...cue, start: newEnd };
    return cue;
  });
}
