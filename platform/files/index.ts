export {
  type ByteRange,
  contentTypeOf,
  type FileAnswer,
  fileAnswer,
  parseRangeHeader,
} from './fileAnswer';
export {
  fileSizeOrZero,
  getDirectorySize,
  getDirectorySizeExcluding,
  listFiles,
  listFolders,
  pathIsDirectory,
  sumOf,
} from './folderSize';
export { readTextIfThere } from './readTextIfThere';
export { isInside, resolveInside } from './resolveInside';
export { withKeyedLock } from './withKeyedLock';
export {
  type AtomicWriteOptions,
  copyFileAtomic,
  putInPlace,
  writeFileAtomic,
  writeJsonAtomic,
} from './writeFileAtomic';
