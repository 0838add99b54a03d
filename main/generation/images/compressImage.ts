import { readFile } from 'node:fs/promises';
import { messageOf } from '../../../common/errors';
import { withoutDrawing } from '../../media';

/** The most that the gateway takes for one reference picture. */
const MAX_REFERENCE_IMAGE_BYTES = 3_145_728;
const REFERENCE_IMAGE_MAX_EDGE = 1536;
const REFERENCE_IMAGE_MIN_EDGE = 512;

/** Any picture as a JPEG that the gateway takes: first the quality falls, then the size. */
export async function compressImage(picture: Uint8Array): Promise<Buffer> {
  const { default: sharp } = await import('sharp');
  const drawn = await withoutDrawing(picture);
  let bytes = 0;
  for (let edge = REFERENCE_IMAGE_MAX_EDGE; edge >= REFERENCE_IMAGE_MIN_EDGE; edge -= 256) {
    for (const quality of [85, 70, 55, 40, 30]) {
      const jpeg = await sharp(drawn)
        // What the camera noted beside the picture is lost in the new one.
        .autoOrient()
        .flatten({ background: 'white' })
        .resize({ width: edge, height: edge, fit: 'inside', withoutEnlargement: true })
        .jpeg({ quality })
        .toBuffer();
      if (jpeg.length <= MAX_REFERENCE_IMAGE_BYTES) return jpeg;
      bytes = jpeg.length;
    }
  }
  throw new ImageTooLarge(bytes);
}

class ImageTooLarge extends Error {
  constructor(bytes: number) {
    const size = Math.round(bytes / 1024 / 1024);
    super(`Reference image exceeds ${MAX_REFERENCE_IMAGE_BYTES} bytes after compression (${size}MB)`);
  }
}

export async function readImageAsCompressedDataUrl(file: string): Promise<string> {
  return toJpegDataUrl(await compressImage(await readFile(file)));
}

/** The picture of a data URL as another, of a small enough JPEG. */
export async function compressReferenceImageDataUrl(dataUrl: string): Promise<string> {
  const invalid = (reason: string) => new Error(`Invalid reference image data URL (${reason})`);
  const [, payload] = /^data:image\/[a-z0-9.+-]+;base64,(.*)$/is.exec(dataUrl) ?? [];
  if (payload === undefined) throw invalid('expected data:image/*;base64,...');
  if (!payload.trim()) throw invalid('empty base64 payload');
  const picture = Buffer.from(payload, 'base64');
  if (picture.length === 0) throw invalid('base64 decoded to empty buffer');
  try {
    return toJpegDataUrl(await compressImage(picture));
  } catch (error) {
    if (error instanceof ImageTooLarge) throw error;
    throw new Error(`Failed to decode reference image data URL: ${messageOf(error)}`);
  }
}

function toJpegDataUrl(jpeg: Buffer): string {
  return `data:image/jpeg;base64,${jpeg.toString('base64')}`;
}
