import { open, readFile } from 'node:fs/promises';
import { animationType, HEAD_BYTES, isMovingGif } from './pictureKinds';

/** Whether a picture moves by itself. Only GIFs have to be read whole for it. */
export async function isAnimated(file: string): Promise<boolean> {
  const type = animationType(await readHead(file));
  return type === 'image/gif' ? isMovingGif(await readFile(file)) : type !== undefined;
}

async function readHead(file: string): Promise<Uint8Array> {
  const handle = await open(file);
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(HEAD_BYTES));
    return buffer.subarray(0, bytesRead);
  } finally {
    await handle.close();
  }
}
