export {
  contentTypeOf,
  createLocalFileResponse,
  type FileAnswer,
} from './createLocalFileResponse';
export { findFreePlace } from './findFreePlace';
export { findOnPath } from './findOnPath';
export { fingerprintOf } from './fingerprintOf';
export {
  fileSizeOrZero,
  getDirectorySize,
  getDirectorySizeExcluding,
  listFiles,
  listFolders,
  pathIsDirectory,
  sumOf,
} from './folderSize';
export { expandHome, homeFolder } from './homeFolder';
export { makeFolder } from './makeFolder';
export { putBesideOthers } from './putBesideOthers';
export { readRegularFile, readRegularText, readRegularTextSync } from './readRegularFile';
export { readTextIfThere } from './readTextIfThere';
export { removeLeftovers } from './removeLeftovers';
export { renameWhenFree } from './renameWhenFree';
export { putBackFolders, removeFolder, replaceFolder } from './replaceFolder';
export { requireRoom } from './requireRoom';
export { isPathInside, resolveInside } from './resolveInside';
export { withKeyedLock } from './withKeyedLock';
export {
  copyFileAtomic,
  putInPlace,
  writeFileAtomic,
  writeJsonAtomic,
} from './writeFileAtomic';
