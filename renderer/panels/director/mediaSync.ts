import type { DirectorAudioSegment, DirectorMainSegment } from '../../../common/generation';

/**
 * What is further off than this many seconds is put right. A sound needs a tenth of a second to go on after that: while
 * it plays, a finer measure would have it stutter for ever.
 */
const DRIFT_SECONDS = { paused: 0.02, playing: 0.25 };

export function isFrameInSegment(
  frame: number,
  { start, length }: { start: number; length: number },
): boolean {
  return start <= frame && frame < start + length;
}

/** Which second of its source a segment shows at a frame of the timeline. */
export function segmentSourceSeconds(
  frame: number,
  segment: DirectorMainSegment | DirectorAudioSegment,
  frameRate: number,
): number {
  return Math.max(0, (frame - segment.start + (Number(segment.trimStart) || 0)) / Math.max(1, frameRate));
}

/** Brings a player to where the playhead is; outside of its segment it rests. */
export function syncMedia(
  player: Pick<HTMLMediaElement, 'currentTime' | 'paused' | 'seeking' | 'play' | 'pause'>,
  { isPlaying, isInSegment, seconds }: { isPlaying: boolean; isInSegment: boolean; seconds: number },
): void {
  const isRunning = isPlaying && !player.paused;
  const hasDrifted = Math.abs(player.currentTime - seconds) > DRIFT_SECONDS[isRunning ? 'playing' : 'paused'];
  // Asked again at every frame, a film that plays would never arrive.
  if (isInSegment && hasDrifted && !(isRunning && player.seeking)) player.currentTime = seconds;
  if (isPlaying && isInSegment) {
    if (player.paused) player.play().catch(() => undefined); // the playhead runs on without it
  } else if (!player.paused) player.pause();
}
