export * from './buildSeries';
export * from './cast';
export * from './continuity';
export * from './episodes';
export * from './referenceVoice';
export * from './shortDrama';
