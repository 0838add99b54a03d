import { open } from 'node:fs/promises';
import sharp from 'sharp';

export type Medium = 'image' | 'audio' | 'video';

/** What was fetched is not what was made: a sign-in page, an empty answer, half a file. */
export class NotAMedium extends Error {
  override readonly name = 'NotAMedium';
}

const HEAD_LENGTH = 64;

/** Beginnings of sound and film files, with the place where each stands. */
const BEGINNINGS: readonly [offset: number, bytes: string, medium: 'audio' | 'video' | 'both'][] = [
  [0, 'RIFF', 'both'],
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

/** Looks into a new file before it takes the place of an earlier one. Fails with `NotAMedium`. */
export async function checkMedium(file: string, medium: Medium): Promise<void> {
  if (medium === 'image') {
    // Drawn small, but read to its end: half a picture has a good beginning too.
    const read = sharp(file, { failOn: 'truncated', limitInputPixels: false }).resize(8).raw().toBuffer();
    await read.catch(({ message }) => {
      throw new NotAMedium(`No picture: ${message}`);
    });
    return;
  }
  const head = await readHead(file);
  const isKnown = BEGINNINGS.some(
    ([offset, bytes, kind]) => (kind === 'both' || kind === medium) && head.startsWith(bytes, offset),
  );
  // The frames of MP3 and AAC begin with eleven set bits.
  const isFrames = medium === 'audio' && head.charCodeAt(0) === 0xff && (head.charCodeAt(1) & 0xe0) === 0xe0;
  if (!isKnown && !isFrames) {
    throw new NotAMedium(
      `${medium === 'audio' ? 'No sound' : 'No film'}: it begins with ${JSON.stringify(head.slice(0, 16))}`,
    );
  }
}

async function readHead(file: string): Promise<string> {
  const handle = await open(file);
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(HEAD_LENGTH), 0, HEAD_LENGTH, 0);
    return buffer.toString('latin1', 0, bytesRead);
  } finally {
    await handle.close();
  }
}
