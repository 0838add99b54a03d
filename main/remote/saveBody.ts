import { createWriteStream } from 'node:fs';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { putInPlace } from '../../platform/files';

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
      received += chunk.length;
      onProgress?.(received, expected);
      pass(null, chunk);
    },
  });
  return putInPlace(file, (temporary) => {
    const body = Readable.fromWeb((response.body ?? new Blob([]).stream()) as never);
    return pipeline(body, count, createWriteStream(temporary));
  });
}
