import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** The length of a sound or film, 0 when the file does not tell. */
export async function secondsOf(file: string): Promise<number> {
  try {
    const show = ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', `file:${file}`];
    return Number.parseFloat((await run('ffprobe', show)).stdout) || 0;
  } catch (error) {
    throw new Error(`FFprobe failed: ${(error as Error).message}`);
  }
}

/** One channel at 16 000 Hz, as speech recognition wants it. */
export async function writeSpeechWav(source: string, target: string): Promise<void> {
  try {
    await run('ffmpeg', [
      '-v',
      'error',
      '-y',
      '-i',
      source,
      '-vn',
      '-ac',
      '1',
      '-ar',
      '16000',
      '-f',
      'wav',
      target,
    ]);
  } catch (error) {
    throw new Error(`FFmpeg conversion failed: ${(error as Error).message}`);
  }
}
