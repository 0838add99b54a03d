export * from './aiVideoEdit';
export * from './lipSync';
export * from './motionReplicate';
export * from './segmentBatch';
export type * from './videoToolOrder';
