export * from './assetFiles';
export * from './assetUrls';
