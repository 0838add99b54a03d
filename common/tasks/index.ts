export * from './BackgroundTask';
export * from './MediaTaskItem';
export * from './normalizePollResponse';
export * from './renderOutputUrl';
export * from './videoTools';
