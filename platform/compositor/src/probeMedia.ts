import { ASK_FOR_HDR, isHdr, knowsHdr } from '../../media';
import type { Colours } from './render/convertColours';
import { runTool } from './runTool';

export interface VideoFacts {
  codec: string;
  width: number;
  height: number;
  hasAlpha: boolean;
  colours: Colours;
  /** Its light is that of HDR, and this machine's FFmpeg can bring it into that of ordinary screens. */
  isHdr: boolean;
}

export interface MediaFacts {
  /** Seconds; 0 when the file does not tell, as a still picture. */
  duration: number;
  video?: VideoFacts;
  audio?: { channels: number };
}

interface Stream {
  codec_type: string;
  codec_name: string;
  channels?: number;
  width?: number;
  height?: number;
  pix_fmt?: string;
  color_space?: string;
  color_range?: string;
  color_transfer?: string;
  duration?: string;
  tags?: Record<string, string>;
  disposition?: { attached_pic?: number };
}

export async function probeMedia(file: string): Promise<MediaFacts> {
  const text = await runTool('ffprobe', ['-of', 'json', '-show_streams', '-show_format', `file:${file}`]);
  const { streams = [], format } = JSON.parse(text) as { streams?: Stream[]; format?: { duration?: string } };
  const audio = streams.find((stream) => stream.codec_type === 'audio');
  const video = streams.find((stream) => stream.codec_type === 'video' && !stream.disposition?.attached_pic);
  return {
    duration: Number(format?.duration ?? video?.duration) || 0,
    video: video && {
      ...videoFacts(video),
      isHdr: isHdr(video.color_transfer) && knowsHdr(await runTool('ffmpeg', ASK_FOR_HDR)),
    },
    audio: audio && { channels: audio.channels ?? 0 },
  };
}

const MATRICES: Record<string, Colours['matrix']> = {
  bt709: 'bt709',
  fcc: 'fcc',
  // The same numbers under two names.
  bt470bg: 'smpte170m',
  smpte170m: 'smpte170m',
  smpte240m: 'smpte240m',
  bt2020nc: 'bt2020ncl',
};

function videoFacts({
  codec_name,
  width = 0,
  height = 0,
  pix_fmt = '',
  tags = {},
  ...colour
}: Stream): Omit<VideoFacts, 'isHdr'> {
  const isRgb = /rgb|bgr|gbr/.test(pix_fmt);
  // Files that say nothing follow the usage of browsers: high definition in one matrix, the rest in the other.
  const usual = height >= 720 && !isRgb ? 'bt709' : 'smpte170m';
  return {
    codec: codec_name,
    width,
    height,
    // WebM carries alpha beside the picture, where only a mark in the container tells of it.
    hasAlpha:
      /^(yuva|rgba|bgra|argb|abgr|gbrap|ya\d|pal8)/.test(pix_fmt) ||
      (tags.alpha_mode ?? tags.ALPHA_MODE) === '1',
    colours: {
      matrix: MATRICES[colour.color_space ?? ''] ?? usual,
      range: colour.color_range === 'pc' ? 'pc' : 'tv',
    },
  };
}
