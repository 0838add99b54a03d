import { createHash } from 'node:crypto';
import { open, stat } from 'node:fs/promises';
import { assertRegular } from './readRegularFile';

const PIECE = 64 * 1024;
const PIECES = 6;

/** By path: what the file was when it was read last. */
const known = new Map<string, { state: string; fingerprint: string }>();
const MOST_KNOWN = 20_000;

/**
 * Tells whether a file holds what it held, wherever it lies and whenever it was written. Of a large one only pieces are
 * read, spread over all of it: enough for media, which change as a whole. Fails when there is no such ordinary file.
 */
export async function fingerprintOf(path: string): Promise<string> {
  const found = await stat(path);
  assertRegular(path, found);
  const { size, mtimeMs, ctimeMs, ino } = found;
  const state = [size, mtimeMs, ctimeMs, ino].join();
  const before = known.get(path);
  if (before?.state === state) return before.fingerprint;
  const hash = createHash('sha256').update(String(size));
  const file = await open(path);
  try {
    const isSmall = size <= PIECE * PIECES;
    const buffer = Buffer.alloc(isSmall ? size : PIECE);
    const starts = isSmall
      ? [0]
      : Array.from({ length: PIECES }, (_, at) => Math.floor(((size - PIECE) * at) / (PIECES - 1)));
    for (const start of starts) {
      const { bytesRead } = await file.read(buffer, 0, buffer.length, start);
      hash.update(buffer.subarray(0, bytesRead));
    }
  } finally {
    await file.close();
  }
  const fingerprint = hash.digest('hex').slice(0, 24);
  if (known.size >= MOST_KNOWN) known.clear();
  known.set(path, { state, fingerprint });
  return fingerprint;
}
