import { open } from 'node:fs/promises';

/**
 * Whether a film ends before the length that it tells itself, as a download does that broke off. FFmpeg reads what is
 * there without a complaint, and the rest would stand still.
 */
export async function isCutOff(file: string): Promise<boolean> {
  const handle = await open(file);
  try {
    const { size } = await handle.stat();
    // What the file no longer holds reads as zeros.
    const read = async (at: number): Promise<Buffer> =>
      (await handle.read(Buffer.alloc(64), 0, 64, at)).buffer;
    const head = await read(0);
    return head.readUInt32BE(0) === MATROSKA ? endOfMatroska(head) > size : await isMp4CutOff(read, size);
  } finally {
    await handle.close();
  }
}

/** An MP4 is a row of boxes, each with its length first; pictures and sound lie in those named "mdat". */
async function isMp4CutOff(read: (at: number) => Promise<Buffer>, size: number): Promise<boolean> {
  for (let at = 0; at < size; ) {
    const box = await read(at);
    const short = box.readUInt32BE(0);
    const length = short === 1 ? Number(box.readBigUInt64BE(8)) : short;
    if (at + length > size) return box.toString('latin1', 4, 8) === 'mdat';
    // The last box may leave its length open.
    if (length < 8) return false;
    at += length;
  }
  return false;
}

const MATROSKA = 0x1a45dfa3;

/** Matroska and WebM are a short head and one segment, each with its length behind a name of four bytes. */
function endOfMatroska(head: Buffer): number {
  const intro = readLength(head, 4);
  const segment = readLength(head, intro.end + intro.length + 4);
  return segment.end + segment.length;
}

/** The zeros before the first one tell how many bytes follow. All ones mean "unknown", as in live recordings. */
function readLength(bytes: Buffer, at: number): { length: number; end: number } {
  const [first = 0] = bytes.subarray(at);
  const more = Math.clz32(first) - 24;
  const end = at + 1 + more;
  const digits = [first & (0x7f >> more), ...bytes.subarray(at + 1, end)];
  const length = digits.reduce((sum, digit) => sum * 256 + digit, 0);
  return { length: length === 2 ** (7 * digits.length) - 1 ? 0 : length, end };
}
