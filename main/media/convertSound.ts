import { type FfmpegOptions, writeWithFfmpeg } from './runFfmpeg';

/** One channel at 16 kHz, as speech recognition wants it. */
const SPEECH_WAV = ['-ac', '1', '-ar', '16000', '-acodec', 'pcm_s16le', '-f', 'wav'];

/** Silence where a film has no sound yet, or none for a while: plain samples know no times, and all would come too early. */
export const WITHOUT_GAPS = ['-af', 'aresample=async=1:first_pts=0'];

/** The sound of a film or sound file as WAV for speech recognition. */
export function extractAudio(input: string, output: string, options?: FfmpegOptions): Promise<string> {
  return writeWithFfmpeg(['-i', input, '-vn', ...WITHOUT_GAPS, ...SPEECH_WAV], output, options);
}
export const convertToWav = extractAudio;

/** A stretch of it, in seconds. */
export function extractWavSegment(
  input: string,
  start: number,
  duration: number,
  output: string,
  options?: FfmpegOptions,
): Promise<string> {
  const stretch = ['-ss', String(start), '-i', input, '-t', String(duration)];
  return writeWithFfmpeg([...stretch, '-vn', ...WITHOUT_GAPS, ...SPEECH_WAV], output, options);
}

/** The film with another sound; it ends with the shorter of the two. */
export function mergeAudioVideo(
  audio: string,
  video: string,
  output: string,
  options?: FfmpegOptions,
): Promise<string> {
  const tracks = ['-map', '0:v:0', '-map', '1:a:0', '-vcodec', 'copy', '-acodec', 'aac', '-shortest'];
  return writeWithFfmpeg(['-i', video, '-i', audio, ...tracks], output, options);
}
