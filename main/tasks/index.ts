export * from './queue';
export * from './views/broadcasts';
export { followQueue } from './views/followQueue';
export { registerMediaTaskHandlers } from './views/registerMediaTaskHandlers';
export { registerQueueRequests } from './views/registerQueueRequests';
