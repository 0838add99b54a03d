import type { LtxDirectorTimeline } from './timeline';
import { endOf, type TrackSegment } from './track';

/** How close an edge must come before it jumps to a point. */
export const SNAP_THRESHOLD_PX = 15;

/** How much the dock shows: the film, and some room behind whatever lies on a track. */
export function timelineVisibleFrames(timeline: LtxDirectorTimeline, durationFrames: number): number {
  const { segments, audioSegments, motionSegments } = timeline;
  const latestEnd = Math.max(0, ...[...segments, ...audioSegments, ...motionSegments].map(endOf));
  // In whole tenths: 100 * 1.3 is a little more than 130.
  return Math.max(durationFrames, Math.ceil((latestEnd * 13) / 10));
}

export function snapThresholdFrames(trackWidthPx: number, visibleFrames: number): number {
  return (SNAP_THRESHOLD_PX / Math.max(1, trackWidthPx)) * visibleFrames;
}

/** `segments` without the one that is being dragged; `extraPoints` such as the playhead. */
export function timelineSnapPoints(
  outputFrames: number,
  segments: readonly TrackSegment[],
  extraPoints: readonly number[] = [],
): number[] {
  const edges = segments.flatMap((segment) => [segment.start, endOf(segment)]);
  return [...new Set([0, outputFrames, ...extraPoints, ...edges])];
}

/** The start at which one edge of the segment meets the nearest point, when there is one within the threshold. */
export function snapSegmentStart(
  start: number,
  length: number,
  points: readonly number[],
  threshold: number,
): number {
  let [snapped, nearest] = [start, threshold];
  for (const point of points) {
    for (const candidate of [point, point - length]) {
      const distance = Math.abs(candidate - start);
      if (distance < nearest) [snapped, nearest] = [candidate, distance];
    }
  }
  return snapped;
}

export function clampFrame(frame: number, maximum: number): number {
  return Math.max(0, Math.min(Math.round(frame), maximum));
}
