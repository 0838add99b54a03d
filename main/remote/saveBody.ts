import { randomBytes } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';

/**
 * Writes the body of a response to a file without holding it in memory. The file appears only once all of it
 * has arrived. `onProgress` hears of the bytes received, and of all bytes where the server tells.
 */
export async function saveBody(
  response: Response,
  file: string,
  onProgress?: (received: number, expected: number | undefined) => void,
): Promise<void> {
  const expected = Number(response.headers.get('content-length')) || undefined;
  const temporary = `${file}.${process.pid}.${randomBytes(4).toString('hex')}.tmp`;
  let received = 0;
  const count = new Transform({
    transform(chunk, _, pass) {
      received += chunk.length;
      onProgress?.(received, expected);
      pass(null, chunk);
    },
  });
  await mkdir(dirname(file), { recursive: true });
  try {
    const body = Readable.fromWeb((response.body ?? new Blob([]).stream()) as never);
    await pipeline(body, count, createWriteStream(temporary));
    await rename(temporary, file);
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
}
