import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { MIN_SEGMENT_SEC } from '../../../../common/generation';
import { inScratchFolder } from '../../../folders';
import { FfmpegService, isTrimDurationWithinLimit } from '../../../media';

/** In seconds of the source. */
export interface SourcePiece {
  start: number;
  end: number;
}

/**
 * Cuts a piece of at most `longest` seconds out of a film for `use`, exact to the frame. The file is gone afterwards,
 * however that ends.
 */
export async function withSourcePiece<Result>(
  source: string,
  piece: SourcePiece,
  longest: number,
  use: (file: string) => Promise<Result>,
): Promise<Result> {
  const seconds = lengthOfPiece(piece);
  if (!(seconds >= MIN_SEGMENT_SEC)) throw new Error('SEGMENT_TOO_SHORT');
  return inScratchFolder('tl-segment-', async (folder) => {
    const file = join(folder, `${randomUUID()}.mp4`);
    const ffmpeg = new FfmpegService();
    await ffmpeg.trimVideoAccurate(source, file, piece.start, seconds);
    const { duration } = await ffmpeg.getVideoInfo(file);
    if (!isTrimDurationWithinLimit(duration, longest)) throw new Error('TRIM_DURATION_EXCEEDS_MAX');
    return use(file);
  });
}

/** To the millisecond: 5.1 − 4.1 is a little less than the second that it means. */
export function lengthOfPiece({ start, end }: SourcePiece): number {
  return Math.round((end - start) * 1000) / 1000;
}
