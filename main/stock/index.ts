export { registerGiphyHandlers, registerPexelsHandlers } from './registerStockHandlers';
export {
  createSocialDownloadTool,
  type SocialDownloadRequest,
  type SocialDownloadResult,
} from './socialDownloadTool';
export { createPexelsSelectPhotosTool, createPexelsSelectVideosTool } from './stockTools';
