export * from './BackgroundTask';
export * from './explainTaskError';
export * from './MediaTaskItem';
export * from './normalizePollResponse';
export * from './queueItems';
export * from './renderOutputUrl';
