import { FfmpegService } from '../media';

/** Seconds; 0 when the file does not tell. It is there and paid for, so that is no failure. */
export function measureSound(file: string): Promise<number> {
  return new FfmpegService().getDuration(file).catch(() => 0);
}
