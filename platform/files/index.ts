export {
  type ByteRange,
  contentTypeOf,
  type FileAnswer,
  fileAnswer,
  parseRangeHeader,
} from './fileAnswer';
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
