export * from './BackgroundTask';
export * from './MediaTaskItem';
export * from './normalizePollResponse';
export * from './queueItems';
export * from './renderOutputUrl';
