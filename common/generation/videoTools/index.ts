export * from './aiVideoEdit';
export * from './motionReplicate';
export * from './segmentBatch';
export type * from './videoToolOrder';
