export { findCanvasWebMedia, findTextWebMedia } from './findWebMedia';
export { isHostAllowed, toWebAddress, WEB_MEDIA_SCHEME, webMediaPageUrl } from './webMediaAddress';
