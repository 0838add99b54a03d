export * from './anchorPrompt';
export * from './buildSeries';
export * from './cast';
export * from './characterProfile';
export * from './continuity';
export * from './episodes';
export * from './referenceVoice';
export * from './shortDrama';
