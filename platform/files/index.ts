export {
  type ByteRange,
  contentTypeOf,
  type FileAnswer,
  fileAnswer,
  parseRangeHeader,
} from './fileAnswer';
export { isInside, resolveInside } from './resolveInside';
export { withKeyedLock } from './withKeyedLock';
export { writeFileAtomic, writeJsonAtomic } from './writeFileAtomic';
