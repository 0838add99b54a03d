export { mediaApiKeyPool } from './MediaApiKeyPool';
export { type PexelsSearch, pexelsClient } from './PexelsClient';
export { registerGiphyHandlers, registerPexelsHandlers } from './registerStockHandlers';
