export * from './advertisement';
export type * from './CreateProjectRequest';
export * from './fieldTexts';
export * from './pickerFilters';
export * from './projectTypes';
export * from './shortDrama';
export * from './sourceMaterial';
export * from './uploads';
