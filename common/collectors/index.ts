export * from './jobs';
export * from './platforms';
export * from './posts';
export * from './requests';
