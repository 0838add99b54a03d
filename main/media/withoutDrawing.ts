import { runProcess } from '../../platform/workers';

/** Two kilobytes can take for ever to be drawn, and inside our process nothing could stop it. */
const DRAWING = {
  script: new URL('./drawSvg.worker.ts', import.meta.url),
  timeLimitMs: 5000,
  texts: {
    failed: 'The drawing cannot be drawn',
    timedOut: 'The drawing takes too long',
    exited: 'The process that draws has ended',
  },
};

/**
 * The picture as the library may read it here. An SVG, whatever its file is called, comes back as pixels: `width` of them
 * in a row, else as large as it is itself.
 */
export async function withoutDrawing(
  picture: Uint8Array,
  { width, signal }: { width?: number; signal?: AbortSignal } = {},
): Promise<Uint8Array> {
  if (!isDrawing(picture)) return picture;
  return Buffer.from(await runProcess<Uint8Array>(DRAWING, { svg: picture, width }, signal));
}

/** Before its first element stands as much as its author likes, but no other picture begins like a text or packed one. */
export function isDrawing(picture: Uint8Array): boolean {
  const first = picture.find((byte) => !BLANKS.includes(byte)) ?? 0;
  return BEGINNINGS.includes(first);
}

const BLANKS = [...Buffer.from(' \t\r\n')];
/** A tag, the mark of UTF-8, and that of a packed file. */
const BEGINNINGS = [0x3c, 0xef, 0x1f];
