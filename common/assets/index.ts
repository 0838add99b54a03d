export * from './assetFiles';
export * from './assetUrls';
export * from './madeNames';
export * from './projectAssets';
export * from './projectFileUrls';
export * from './thumbnailUrls';
