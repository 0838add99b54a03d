export * from './goals';
export * from './limits';
export * from './readWrittenBrief';
export * from './VudeziBrief';
export * from './VudeziRun';
