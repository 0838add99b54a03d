import { stat } from 'node:fs/promises';
import { extname } from 'node:path';
import { markedEncodingOf } from '../../../common/encoding';
import { readRegularFile } from '../../../platform/files';
import { textOfBytes } from '../../projects';
import { sha256Of } from '../proofs';
import { TOOL_IDS } from '../toolIds';

/** Bytes of text. */
export const LARGEST_FILE = 512 * 1024;

const MEDIA_EXTENSIONS = new Set(
  '.mp4 .mp3 .wav .m4a .aac .ogg .flac .mov .mkv .avi .webm .wmv .png .jpg .jpeg .gif .webp .bmp .ico .pdf .zip .rar .7z .tar .gz .dmg .exe .bin'.split(
    ' ',
  ),
);

/**
 * A text that a model wants to read, in whatever encoding, and the checksum of its bytes; throws for a medium, and for
 * what is larger than `most` bytes.
 */
export async function readTextFile(
  file: string,
  shownPath: string,
  most = LARGEST_FILE,
): Promise<{ text: string; sha256: string }> {
  const { size } = await stat(file);
  const extension = extname(file).toLowerCase();
  const isNoText = () =>
    new Error(
      `${shownPath} 是二进制文件（${extension}，${size} bytes）。请改用 ${TOOL_IDS.fileStat} 或仅传递文件路径。`,
    );
  if (MEDIA_EXTENSIONS.has(extension)) throw isNoText();
  if (size > most) {
    throw new Error(`${shownPath} 体积过大（${size} bytes，限制 ${most} bytes）。请先提炼片段后再读取。`);
  }
  const bytes = await readRegularFile(file);
  if (bytes.includes(0) && !markedEncodingOf(bytes)) throw isNoText();
  return { text: textOfBytes(bytes), sha256: sha256Of(bytes) };
}
