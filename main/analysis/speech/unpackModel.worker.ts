/*
 * Unpacks a bzip2-compressed tar archive into a folder on a worker thread. Bytes go from the file
 * through the decompressor into the extractor, and `true` is answered only after the extractor has
 * closed.
 */
import { createReadStream } from 'node:fs';
import { Readable } from 'node:stream';
import { workerData } from 'node:worker_threads';
import { x as unpack } from 'tar';
import unbzip2 from 'unbzip2-stream';
import { answerOnce } from '../../../platform/workers';

const { archive, folder }: { archive: string; folder: string } = workerData;

void answerOnce('The archive cannot be unpacked', async () => {
  const packed = createReadStream(archive);
  const plain = new Readable().wrap(packed.pipe(unbzip2()));
  // `pipe` passes no errors on: a failed read would leave the loop below waiting.
  packed.on('error', (error) => plain.destroy(error));
  // Of a model only the files count; the folder that holds them in the archive gets our name.
  const isWanted = (_: string, entry: object) =>
    'type' in entry && (entry.type === 'File' || entry.type === 'Directory');
  const files = unpack({ cwd: folder, strip: 1, strict: true, filter: isWanted });
  const finished = new Promise((resolve, reject) => files.on('close', resolve).on('error', reject));
  finished.catch((error) => plain.destroy(error));
  for await (const bytes of plain) {
    // A full buffer holds up the reading until it drains.
    if (!files.write(bytes)) await new Promise<void>((drained) => files.once('drain', drained));
  }
  files.end();
  await finished;
  return true;
});
