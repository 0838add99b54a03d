import type { DirectorAudioSegment } from '../../../common/generation';

/** The peaks of the part of its source that a segment plays. */
export function visiblePeaks(
  segment: Pick<DirectorAudioSegment, 'waveformPeaks' | 'trimStart' | 'length' | 'audioDurationFrames'>,
): number[] {
  const { waveformPeaks: peaks = [], trimStart, length, audioDurationFrames } = segment;
  const sourceFrames = audioDurationFrames || length;
  const peakAt = (frame: number) => Math.round((frame / sourceFrames) * peaks.length);
  return peaks.slice(peakAt(trimStart), peakAt(trimStart + length));
}
