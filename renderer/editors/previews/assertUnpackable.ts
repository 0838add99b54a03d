import { unzipSync } from 'fflate';

/** In bytes. */
const LARGEST = 300e6;

/** Fails for an Office file that would fill the memory once it is unpacked: a few megabytes of zeros can. */
export function assertUnpackable(bytes: ArrayBuffer, isUnpacked = (_name: string) => true): void {
  let size = 0;
  unzipSync(new Uint8Array(bytes), {
    filter({ name, originalSize }) {
      if (isUnpacked(name)) size += originalSize;
      return false;
    },
  });
  if (size > LARGEST) throw new Error(`The document is too large to be shown: ${size} bytes`);
}
