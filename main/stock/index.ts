export { registerGiphyHandlers, registerPexelsHandlers } from './registerStockHandlers';
export { createPexelsSelectPhotosTool, createPexelsSelectVideosTool } from './stockTools';
