/*
 * Reads a picture for a Word report and works out how large to show it; the bytes stay as they
 * are.
 */
import { readFile } from 'node:fs/promises';
import { extname } from 'node:path';

export interface DocxImage {
  type: 'png' | 'gif' | 'bmp' | 'jpg';
  data: Buffer;
  width: number;
  height: number;
}

/** Pixels; a page is little wider. */
const REPORT_IMAGE_MAX_WIDTH = 480;
const TYPES: Record<string, DocxImage['type']> = { '.png': 'png', '.gif': 'gif', '.bmp': 'bmp' };

export async function loadDocxImage(path: string): Promise<DocxImage> {
  // Loaded on use: hardly anybody exports a report.
  const { default: sharp } = await import('sharp');
  const data = await readFile(path);
  const { width = 480, height = 270 } = await sharp(data).metadata();
  // Shrinks, never enlarges: 1920 by 1080 gives 0.25 and is shown as 480 by 270.
  const scale = Math.min(1, REPORT_IMAGE_MAX_WIDTH / width);
  const [shownWidth, shownHeight] = [width, height].map((side) => Math.max(1, Math.round(side * scale)));
  // An ending that TYPES does not know counts as "jpg".
  return {
    type: TYPES[extname(path).toLowerCase()] ?? 'jpg',
    data,
    width: shownWidth!,
    height: shownHeight!,
  };
}
