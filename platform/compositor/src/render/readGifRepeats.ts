import { open } from 'node:fs/promises';

/** Its place in the file: behind the colours, at times behind the notes of a painting program. */
const HEAD_BYTES = 65_536;

/** How often a GIF begins again, as it says itself; -1 is without end. */
export async function readGifRepeats(file: string): Promise<number> {
  const handle = await open(file);
  try {
    const { buffer } = await handle.read(Buffer.alloc(HEAD_BYTES));
    const mark = buffer.indexOf('NETSCAPE2.0');
    return mark < 0 ? 0 : buffer.readUInt16LE(mark + 13) || -1;
  } finally {
    await handle.close();
  }
}
