import { isUtf8 } from 'node:buffer';
import { decodeText } from '../../../common/encoding';

/** UTF-8 comes to the last byte, so that an editor can write it back; any other text in letters one can read. */
export function textOfBytes(bytes: Buffer): string {
  return isUtf8(bytes) ? bytes.toString() : decodeText(bytes);
}
