import { extname } from 'node:path';

export interface EncodingWishes {
  /** "copy" takes the stream over as it is. */
  videoCodec?: string;
  audioCodec?: string;
  /** 0 is lossless, 51 the worst. */
  crf?: number;
  preset?: string;
  audioBitrate?: string;
  /** Players on the web can begin before all of it has arrived. */
  fastStart?: boolean;
}

const SOUND_CODECS: Record<string, string> = {
  '.mp3': 'libmp3lame',
  '.wav': 'pcm_s16le',
  '.flac': 'flac',
  '.ogg': 'libopus',
  '.opus': 'libopus',
  '.m4a': 'aac',
  '.aac': 'aac',
};
/** What these files can hold: a WAV with anything else inside plays nowhere. */
const TAKEN: Record<string, RegExp> = {
  '.webm': /^(opus|vorbis)$/,
  '.mp3': /^mp3$/,
  '.wav': /^pcm_/,
  '.flac': /^flac$/,
  '.ogg': /^(opus|vorbis|flac)$/,
  '.opus': /^opus$/,
  '.m4a': /^(aac|alac)$/,
  '.aac': /^aac$/,
};
const STILLS = ['.png', '.jpg', '.jpeg', '.webp', '.bmp', '.tif', '.tiff'];

const endingOf = (file: string) => extname(file).toLowerCase();

/** Whether the file holds nothing but sound, by its ending. */
export const isSound = (file: string): boolean => endingOf(file) in SOUND_CODECS;

/** Whether a file can hold such a sound as it is: FFmpeg refuses it in some, and players stay silent in others. */
export function takesSound(output: string, codec: string): boolean {
  const ending = endingOf(output);
  const taken = TAKEN[ending];
  return taken ? taken.test(codec) : !['.mp4', '.m4v'].includes(ending) || !codec.startsWith('pcm_');
}

/** The encoders for a file, by its ending: no player finds a film in an MP3, and a WebM holds other codecs than an MP4. */
export function encodersFor(output: string, wishes: EncodingWishes = {}): string[] {
  const ending = endingOf(output);
  if (ending === '.gif') return [];
  if (STILLS.includes(ending)) return ['-frames:v', '1', '-update', '1'];
  const sound = soundEncoder(output, wishes);
  if (isSound(output)) return ['-vn', ...sound];

  const isWebm = ending === '.webm';
  const { videoCodec = isWebm ? 'libvpx-vp9' : 'libx264', crf = 23, preset, fastStart = true } = wishes;
  const quality = videoCodec === 'copy' ? [] : ['-crf', String(crf)];
  // Without it the quality is only an upper limit.
  if (videoCodec === 'libvpx-vp9') quality.push('-b:v', '0', '-row-mt', '1');
  else if (preset) quality.push('-preset', preset);
  const isMp4 = ['.mp4', '.mov', '.m4v'].includes(ending);
  return [
    '-c:v',
    videoCodec,
    ...quality,
    ...sound,
    ...(isMp4 && fastStart ? ['-movflags', '+faststart'] : []),
  ];
}

/** The part of it that concerns the sound. */
export function soundEncoder(output: string, { audioCodec, audioBitrate }: EncodingWishes = {}): string[] {
  const ending = endingOf(output);
  const codec = audioCodec ?? SOUND_CODECS[ending] ?? (ending === '.webm' ? 'libopus' : 'aac');
  const hasBitrate = codec !== 'copy' && codec !== 'flac' && !codec.startsWith('pcm_');
  return ['-c:a', codec, ...(hasBitrate ? ['-b:a', audioBitrate ?? '128k'] : [])];
}

/** H.264 takes even sides only, and official sizes such as 853x480 are odd. */
const EVEN_SIDES = 'pad=ceil(iw/2)*2:ceil(ih/2)*2,format=yuv420p';

/** The option that changes the pictures of a file on their way. A film is brought into a form that every player knows. */
export function videoFilter(output: string, ...filters: string[]): string[] {
  const ending = endingOf(output);
  const isH264 = ![...STILLS, '.gif', '.webm'].includes(ending) && !SOUND_CODECS[ending];
  const chain = [...filters, ...(isH264 ? [EVEN_SIDES] : [])];
  return chain.length > 0 ? ['-vf', chain.join(',')] : [];
}
