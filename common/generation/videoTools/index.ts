export * from './aiVideoEdit';
export * from './lipSync';
export * from './motionReplicate';
export * from './segmentBatch';
export * from './toolProjects';
export type * from './videoToolOrder';
