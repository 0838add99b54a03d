export { mediaApiKeyPool } from './MediaApiKeyPool';
export { type PexelsSearch, pexelsClient } from './PexelsClient';
export { registerGiphyHandlers, registerPexelsHandlers } from './registerStockHandlers';

/** Where the services keep what they find. */
export const STOCK_MEDIA_HOSTS = ['.pexels.com', '.giphy.com'];
