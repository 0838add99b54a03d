export * from './BackgroundTask';
export * from './normalizePollResponse';
export * from './MediaTaskItem';
export * from './renderOutputUrl';
