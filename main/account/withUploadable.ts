import { extname, join } from 'node:path';
import { assetTypeOfFile } from '../../common/assets';
import { inScratchFolder } from '../folders';
import { encodersFor, probeMedia, videoFilter, writeWithFfmpeg } from '../media';

/** What films and sounds of other kinds become, for whoever takes it. */
const USUAL = { video: '.mp4', audio: '.mp3' } as const;
const LONGEST_MS = 600_000;

/**
 * Hands on a file whose kind the storage takes, by its ending: the file itself, or a copy of a film or sound that lives
 * for the time of `use`.
 */
export async function withUploadable<Result>(
  file: string,
  allowed: readonly string[],
  use: (file: string) => Promise<Result>,
): Promise<Result> {
  const extension = extname(file).toLowerCase();
  if (allowed.includes(extension)) return use(file);
  const type = assetTypeOfFile(file);
  const usual = type === 'video' || type === 'audio' ? USUAL[type] : undefined;
  if (!usual || !allowed.includes(usual)) throw new Error(`Unsupported file extension: ${extension}`);
  return inScratchFolder('upload-', async (folder) => {
    const copy = join(folder, `copy${usual}`);
    await writeWithFfmpeg(['-i', file, ...(await codecsFor(file, copy))], copy, { timeoutMs: LONGEST_MS });
    return use(copy);
  });
}

/** Most films only need another wrapping. */
async function codecsFor(file: string, copy: string): Promise<string[]> {
  if (copy.endsWith(USUAL.audio)) return encodersFor(copy, { audioBitrate: '192k' });
  const { streams } = await probeMedia(file);
  const isUsual = streams.every(
    ({ codec_type, codec_name = '' }) =>
      !['video', 'audio'].includes(codec_type ?? '') || ['h264', 'aac'].includes(codec_name),
  );
  const tracks = ['-map', '0:v:0', '-map', '0:a:0?'];
  return isUsual
    ? [...tracks, '-c', 'copy', '-movflags', '+faststart']
    : [...tracks, ...videoFilter(copy), ...encodersFor(copy, { crf: 18, preset: 'fast' })];
}
