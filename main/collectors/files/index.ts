export { type DownloadPlace, openDownloadPlace, resolveUserDownloadDir } from './destinations';
export { downloadMediaDirect, downloadMediaViaBrowser, downloadPostMedia } from './downloadMedia';
export { datedName, idName, uniqueFilePath } from './fileNames';
export { assertMediaUrl, isMediaHost, withHttps } from './mediaAddresses';
