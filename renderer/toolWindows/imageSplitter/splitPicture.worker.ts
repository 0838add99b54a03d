import { Zip, ZipPassThrough } from 'fflate';
import type { Piece } from './splitLines';
import type { SplitAnswer, SplitOrder } from './splitPicture';

/** That of a worker; the page's types know only its own. */
declare const self: { postMessage(answer: SplitAnswer): void; onmessage: unknown };

self.onmessage = async ({ data: { picture, pieces } }: MessageEvent<SplitOrder>) => {
  try {
    const bitmap = await createImageBitmap(picture);
    const parts: BlobPart[] = [];
    const archive = new Zip((error, chunk) => {
      if (error) throw error;
      parts.push(chunk as Uint8Array<ArrayBuffer>);
    });
    for (const [done, piece] of pieces.entries()) {
      self.postMessage({ done });
      // Pictures are packed already.
      const file = new ZipPassThrough(piece.name);
      archive.add(file);
      file.push(await drawPiece(bitmap, piece), true);
    }
    archive.end();
    self.postMessage({ archive: new Blob(parts) });
  } catch (error) {
    self.postMessage({ error: error instanceof Error ? error.message : '' });
  }
};

async function drawPiece(picture: ImageBitmap, { x, y, width, height }: Piece): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(width, height);
  // Read back at once: the graphics card would only stand in the way.
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.drawImage(picture, x, y, width, height, 0, 0, width, height);
  const file = await canvas.convertToBlob({ type: 'image/png' });
  return new Uint8Array(await file.arrayBuffer());
}
