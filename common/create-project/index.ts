export * from './advertisement';
export * from './projectTypes';
export * from './shortDrama';
export * from './sourceMaterial';
export * from './uploads';
