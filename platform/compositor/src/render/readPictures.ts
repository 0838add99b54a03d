import type { Readable } from 'node:stream';

/** The pictures of FFmpeg's multipart output: each comes with its length, so no byte of it has to be searched. */
export async function* readPictures(stream: Readable): AsyncGenerator<Uint8Array> {
  let rest = Buffer.alloc(0);
  let chunks: Buffer[] = [];
  let size = 0;
  let missing = 0;
  for await (const chunk of stream as AsyncIterable<Buffer>) {
    chunks.push(chunk);
    size += chunk.length;
    if (size < missing) continue;
    rest = Buffer.concat(chunks, size);
    for (;;) {
      const headerEnd = rest.indexOf('\r\n\r\n');
      const length = Number(
        /Content-length: (\d+)/i.exec(rest.subarray(0, headerEnd).toString('latin1'))?.[1],
      );
      const start = headerEnd + 4;
      if (headerEnd < 0 || !length) {
        missing = 0;
        break;
      }
      if (rest.length < start + length) {
        missing = start + length;
        break;
      }
      yield Buffer.from(rest.subarray(start, start + length));
      rest = rest.subarray(start + length);
      // The line break after a picture belongs to no header.
      if (rest[0] === 13) rest = rest.subarray(2);
    }
    chunks = [rest];
    size = rest.length;
  }
}
