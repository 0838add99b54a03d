import type { VideoQueueItem } from '../../../../common/tasks';

/** A part of a long source; one that is switched off stays in the plan. */
export interface PlannedSegment {
  /** In seconds of the source. */
  start: number;
  end: number;
  enabled: boolean;
}

/**
 * What a press orders. While parts of the same film are missing, only these, and they join it. Anything else begins a
 * film of its own, so that no finished one is written over.
 */
export function planSubmission(
  segments: readonly PlannedSegment[],
  latestTaskByIndex: ReadonlyMap<number, Pick<VideoQueueItem, 'status'>>,
  isSameFilm: boolean,
): { segments: PlannedSegment[]; joins: boolean } {
  const isMissing = (index: number) => (latestTaskByIndex.get(index)?.status ?? 'failed') === 'failed';
  const missing = segments.map((segment, index) => ({
    ...segment,
    enabled: segment.enabled && isMissing(index),
  }));
  const joins = isSameFilm && missing.some(({ enabled }) => enabled);
  return { joins, segments: joins ? missing : [...segments] };
}
