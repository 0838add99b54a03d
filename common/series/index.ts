export * from './buildSeries';
export * from './cast';
export * from './episodes';
export * from './shortDrama';
