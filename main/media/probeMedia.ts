import type { VideoInfo } from '../../common/analysis';
import { type FfmpegOptions, runFfprobe } from './runFfmpeg';

export interface MediaStream {
  codec_type?: 'video' | 'audio' | 'subtitle' | 'data' | 'attachment';
  codec_name?: string;
  /** A checksum of what a decoder must know before the first picture. */
  extradata_hash?: string;
  width?: number;
  height?: number;
  pix_fmt?: string;
  color_transfer?: string;
  sample_aspect_ratio?: string;
  avg_frame_rate?: string;
  r_frame_rate?: string;
  time_base?: string;
  sample_rate?: string;
  channels?: number;
  channel_layout?: string;
  side_data_list?: { rotation?: number }[];
  tags?: Record<string, string>;
}

export interface MediaFacts {
  streams: MediaStream[];
  /** Numbers are texts here. */
  format: {
    format_name?: string;
    format_long_name?: string;
    duration?: string;
    start_time?: string;
    size?: string;
    bit_rate?: string;
  };
}

export async function probeMedia(file: string, options?: FfmpegOptions): Promise<MediaFacts> {
  const wanted = ['-show_streams', '-show_format', '-show_data_hash', 'CRC32'];
  const answer = await runFfprobe([...wanted, file], options);
  const { streams = [], format = {} } = answer as Partial<MediaFacts>;
  return { streams, format };
}

/** Seconds; 0 when the file does not say. */
export async function getDuration(file: string): Promise<number> {
  return durationOf(await probeMedia(file));
}

/** Times are written with fewer digits than they have. */
const ROUNDING_SEC = 0.001;

/** The latest time at which `extractFrame` finds a picture: the sound may go on for a while. Nothing without pictures. */
export async function getLastPictureTime(file: string): Promise<number | undefined> {
  const facts = await probeMedia(file);
  const start = Number(facts.format.start_time) || 0;
  // Reading begins with the last picture before the end that needs no other one.
  const end = ['-read_intervals', `${start + durationOf(facts)}%`];
  const wanted = ['-select_streams', 'v:0', '-show_entries', 'packet=pts_time'];
  const { packets = [] } = (await runFfprobe([...wanted, ...end, file])) as {
    packets?: { pts_time?: string }[];
  };
  const times = packets.map(({ pts_time }) => Number(pts_time)).filter(Number.isFinite);
  return times.length > 0 ? Math.max(...times) - start - ROUNDING_SEC : undefined;
}

export async function getVideoInfo(file: string): Promise<VideoInfo> {
  const facts = await probeMedia(file);
  const video = pictureOf(facts);
  const { width = 0, height = 0 } = video ?? {};
  // Phones store every film lying, and say how it must be turned.
  const isLying = rotationOf(video) % 180 === 90;
  return {
    width: isLying ? height : width,
    height: isLying ? width : height,
    fps: frameRateOf(video),
    duration: durationOf(facts),
  };
}

export function pictureOf({ streams }: MediaFacts): MediaStream | undefined {
  return streams.find(({ codec_type }) => codec_type === 'video');
}

/** Seconds; 0 when the file does not say. */
export function durationOf({ format }: MediaFacts): number {
  return Number(format.duration) || 0;
}

/** Pictures a second; 0 when the film does not say. */
export function frameRateOf(video: MediaStream | undefined): number {
  return parseFrameRate(video?.avg_frame_rate ?? video?.r_frame_rate);
}

/** "30000/1001" or "25"; 0 for anything else. */
export function parseFrameRate(text = ''): number {
  const [count, seconds = '1'] = text.split('/');
  const rate = count ? Number(count) / Number(seconds) : 0;
  return Number.isFinite(rate) ? rate : 0;
}

/** How far the picture must be turned clockwise to stand upright: 0, 90, 180 or 270 for every phone. */
export async function getVideoRotation(file: string): Promise<number> {
  return rotationOf(pictureOf(await probeMedia(file)));
}

export function rotationOf(video: MediaStream | undefined): number {
  // Side data counts counter-clockwise with a sign, the older tag clockwise.
  const turned = video?.side_data_list?.find(({ rotation }) => rotation)?.rotation;
  const clockwise = turned === undefined ? Number(video?.tags?.rotate) || 0 : -turned;
  return (clockwise + 360) % 360;
}
