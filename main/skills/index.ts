export * from './packagePaths';
