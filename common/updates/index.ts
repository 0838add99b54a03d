export type * from './UpdateInfo';
export * from './versions';
