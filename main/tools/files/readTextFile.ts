import { stat } from 'node:fs/promises';
import { extname } from 'node:path';
import { readRegularFile } from '../../../platform/files';
import { TOOL_IDS } from '../toolIds';

const LARGEST_FILE = 512 * 1024;

const MEDIA_EXTENSIONS = new Set(
  '.mp4 .mp3 .wav .m4a .aac .ogg .flac .mov .mkv .avi .webm .wmv .png .jpg .jpeg .gif .webp .bmp .ico .pdf .zip .rar .7z .tar .gz .dmg .exe .bin'.split(
    ' ',
  ),
);

/** The bytes of a text that a model wants to read; throws for a medium, and for what is larger than `most` bytes. */
export async function readTextFile(file: string, shownPath: string, most = LARGEST_FILE): Promise<Buffer> {
  const { size } = await stat(file);
  const extension = extname(file).toLowerCase();
  if (MEDIA_EXTENSIONS.has(extension)) {
    throw new Error(
      `${shownPath} 是二进制文件（${extension}，${size} bytes）。请改用 ${TOOL_IDS.fileStat} 或仅传递文件路径。`,
    );
  }
  if (size > most) {
    throw new Error(`${shownPath} 体积过大（${size} bytes，限制 ${most} bytes）。请先提炼片段后再读取。`);
  }
  return readRegularFile(file);
}
