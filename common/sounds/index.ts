export * from './jianyingCache';
export * from './licenses';
export * from './SfxCatalogEntry';
export * from './search';
