import { open } from 'node:fs/promises';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { putInPlace } from '../../platform/files';
import { RequestTimeout } from './request';

/** A connection that has died in silence, as after a sleep of the computer. */
const LONGEST_SILENCE_MS = 60_000;

/**
 * Writes the body of a response to a file without holding it in memory. The file appears only once all of it
 * has arrived. `onProgress` hears of the bytes received, and of all bytes where the server tells.
 */
export function saveBody(
  response: Response,
  file: string,
  onProgress?: (received: number, expected: number | undefined) => void,
): Promise<void> {
  const expected = Number(response.headers.get('content-length')) || undefined;
  let received = 0;
  const count = new Transform({
    transform(chunk, _, pass) {
      silence.refresh();
      received += chunk.length;
      onProgress?.(received, expected);
      pass(null, chunk);
    },
  });
  const giveUp = () => count.destroy(new RequestTimeout('Nothing more of the file came'));
  const silence = setTimeout(giveUp, LONGEST_SILENCE_MS);
  return putInPlace(file, async (temporary) => {
    // Open before anything can go wrong: a stream of its own may make the file after it was given up.
    const handle = await open(temporary, 'w');
    const body = Readable.fromWeb((response.body ?? new Blob([]).stream()) as never);
    await pipeline(body, count, handle.createWriteStream()).finally(() => handle.close());
  }).finally(() => clearTimeout(silence));
}
