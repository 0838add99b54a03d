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
const STILLS = ['.png', '.jpg', '.jpeg', '.webp', '.bmp', '.tif', '.tiff'];
const WITHOUT_BITRATE = ['copy', 'pcm_s16le', 'flac'];

const endingOf = (file: string) => extname(file).toLowerCase();

/** The encoders for a file, by its ending: no player finds a film in an MP3, and a WebM holds other codecs than an MP4. */
export function encodersFor(output: string, wishes: EncodingWishes = {}): string[] {
  const ending = endingOf(output);
  if (ending === '.gif') return [];
  if (STILLS.includes(ending)) return ['-frames:v', '1', '-update', '1'];
  const isWebm = ending === '.webm';
  const soundCodec = SOUND_CODECS[ending];
  const audioCodec = wishes.audioCodec ?? soundCodec ?? (isWebm ? 'libopus' : 'aac');
  const bitrate = WITHOUT_BITRATE.includes(audioCodec) ? [] : ['-b:a', wishes.audioBitrate ?? '128k'];
  const sound = ['-c:a', audioCodec, ...bitrate];
  if (soundCodec) return ['-vn', ...sound];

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

/** H.264 takes even sides only, and official sizes such as 853x480 are odd. */
const EVEN_SIDES = 'pad=ceil(iw/2)*2:ceil(ih/2)*2,format=yuv420p';

/** The option that changes the pictures of a file on their way. A film is brought into a form that every player knows. */
export function videoFilter(output: string, ...filters: string[]): string[] {
  const ending = endingOf(output);
  const isH264 = ![...STILLS, '.gif', '.webm'].includes(ending) && !SOUND_CODECS[ending];
  const chain = [...filters, ...(isH264 ? [EVEN_SIDES] : [])];
  return chain.length > 0 ? ['-vf', chain.join(',')] : [];
}
