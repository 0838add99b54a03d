import { type FileHandle, open, readFile, writeFile } from 'node:fs/promises';
import { withoutDrawing } from './withoutDrawing';

export type Medium = 'image' | 'audio' | 'video';

/** What was fetched is not what was made: a sign-in page, an empty answer, half a file. */
export class NotAMedium extends Error {
  override readonly name = 'NotAMedium';
}

const HEAD_LENGTH = 64;

/** Beginnings of sound and film files, with the place where each stands. */
const BEGINNINGS: readonly [offset: number, bytes: string, medium: 'audio' | 'video' | 'both'][] = [
  [8, 'WAVE', 'audio'],
  [8, 'AVI ', 'video'],
  [0, 'OggS', 'both'],
  [0, '\x1a\x45\xdf\xa3', 'both'],
  [4, 'ftyp', 'both'],
  [4, 'moov', 'both'],
  [4, 'mdat', 'both'],
  [0, 'ID3', 'audio'],
  [0, 'fLaC', 'audio'],
  [0, 'FORM', 'audio'],
  [0, '#!AMR', 'audio'],
  [0, 'FLV', 'video'],
  [0, '\x00\x00\x01\xba', 'video'],
  [0, '\x47', 'video'],
];

/**
 * Looks into a new file before it takes the place of an earlier one. Fails with `NotAMedium`. Of a drawing its pixels are
 * kept: its place has the name of a picture, under which nobody could show it.
 */
export async function checkMedium(file: string, medium: Medium): Promise<void> {
  if (medium === 'image') {
    const { default: sharp } = await import('sharp');
    // The library keeps files open that it reads itself, and Windows renames none that is.
    const picture = await readFile(file);
    // Drawn small, but read to its end: half a picture has a good beginning too. Few bytes can hold so many pixels that
    // reading them takes minutes and gigabytes, so the library keeps its own limit.
    const read = async () => {
      const pixels = await withoutDrawing(picture);
      await sharp(pixels, { failOn: 'truncated' }).resize(8).raw().toBuffer();
      return pixels;
    };
    const pixels = await read().catch(({ message }) => {
      throw new NotAMedium(`No picture: ${message}`);
    });
    if (pixels !== picture) await writeFile(file, pixels);
    return;
  }
  const handle = await open(file);
  try {
    const fault = await findFault(handle, medium);
    if (fault) throw new NotAMedium(`${medium === 'audio' ? 'No sound' : 'No film'}: ${fault}`);
  } finally {
    await handle.close();
  }
}

async function findFault(handle: FileHandle, medium: 'audio' | 'video'): Promise<string | undefined> {
  const { buffer, bytesRead } = await handle.read(Buffer.alloc(HEAD_LENGTH), 0, HEAD_LENGTH, 0);
  const head = buffer.toString('latin1', 0, bytesRead);
  const known = BEGINNINGS.find(
    ([offset, bytes, kind]) => (kind === 'both' || kind === medium) && head.startsWith(bytes, offset),
  );
  // The frames of MP3 and AAC begin with eleven set bits.
  const isFrames = medium === 'audio' && head.charCodeAt(0) === 0xff && (head.charCodeAt(1) & 0xe0) === 0xe0;
  if (!known && !isFrames) return `it begins with ${JSON.stringify(head.slice(0, 16))}`;
  const isWhole =
    known?.[0] === 4
      ? await holdsWholeBoxes(handle)
      : known?.[0] !== 8 || isWholeRiff(buffer, (await handle.stat()).size);
  return isWhole ? undefined : 'a part of it is missing';
}

/**
 * WAV and AVI files tell their length. Some count a little too much, and a service that sends one while it is made
 * writes a huge number there.
 */
function isWholeRiff(head: Buffer, size: number): boolean {
  const length = head.readUInt32LE(4);
  return length > 2 ** 30 || size > 0.9 * length;
}

/** An MP4 file is a row of boxes. Each begins with its length and its name; "moov" tells where the pictures are in "mdat". */
async function holdsWholeBoxes(handle: FileHandle): Promise<boolean> {
  const { size } = await handle.stat();
  const start = Buffer.alloc(16);
  let hasIndex = false;
  for (let at = 0; at + 8 <= size; ) {
    await handle.read(start, 0, 16, at);
    const name = start.toString('latin1', 4, 8);
    const short = start.readUInt32BE(0);
    const length = short === 1 ? Number(start.readBigUInt64BE(8)) : short;
    hasIndex ||= name === 'moov';
    // The last box may leave its length out.
    if (length < 8) break;
    at += length;
    if (at > size && (name === 'moov' || name === 'mdat')) return false;
  }
  return hasIndex;
}
