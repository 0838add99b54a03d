export * from './addSegments';
export * from './directorNode';
export * from './editTimeline';
export * from './frameRate';
export * from './fromStoryboard';
export * from './repairDirectorTimeline';
export * from './scalars';
export * from './snapping';
export * from './timeline';
export {
  firstFreeStart,
  MIN_SEGMENT_FRAMES,
  type SegmentBoundary,
  segmentBoundaries,
  type TimelineGap,
  timelineGaps,
} from './track';
export * from './validateLtxDirectorRequest';
