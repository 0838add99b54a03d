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
  color_space?: string;
  sample_aspect_ratio?: string;
  avg_frame_rate?: string;
  r_frame_rate?: string;
  time_base?: string;
  sample_rate?: string;
  channels?: number;
  channel_layout?: string;
  bit_rate?: string;
  side_data_list?: { rotation?: number }[];
  /** Its one picture is the cover of a song. */
  disposition?: { attached_pic?: 0 | 1 };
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

/** The latest time at which `extractFrame` finds a picture: the sound may go on for a while. Nothing without pictures. */
export async function getLastPictureTime(file: string): Promise<number | undefined> {
  const facts = await probeMedia(file);
  const start = Number(facts.format.start_time) || 0;
  const times = await readPictureTimes(file, `${start + durationOf(facts)}%`);
  return times.length > 0 ? Math.max(...times) - start : undefined;
}

export async function getVideoInfo(file: string): Promise<VideoInfo> {
  const facts = await probeMedia(file);
  const video = pictureOf(facts);
  const [width = 0, height = 0] = uprightSize(video);
  return { width, height, fps: frameRateOf(video), duration: durationOf(facts) };
}

/** As the picture is seen: phones store every film lying, and say how it must be turned. */
export function uprightSize(
  video: MediaStream | undefined,
  rotation = rotationOf(video),
): [width?: number, height?: number] {
  const { width, height } = video ?? {};
  return rotation % 180 === 90 ? [height, width] : [width, height];
}

/** The same for a photo, which tells its rotation only with its first frame. */
export async function getPhotoSize(
  file: string,
  { streams }: MediaFacts,
  options?: FfmpegOptions,
): Promise<[width?: number, height?: number]> {
  const answer = await runFfprobe(['-show_frames', '-read_intervals', '%+#1', file], options);
  const { frames = [] } = answer as { frames?: MediaStream[] };
  return uprightSize(pictureOf({ streams, format: {} }), rotationOf(frames[0]));
}

/** Whether the file is a single picture, as FFmpeg calls them. */
export function isPhoto({ format: { format_name = '' } }: MediaFacts): boolean {
  return format_name.endsWith('_pipe') || format_name === 'image2';
}

export function pictureOf({ streams }: MediaFacts): MediaStream | undefined {
  return streams.find(({ codec_type }) => codec_type === 'video');
}

export function soundOf({ streams }: MediaFacts): MediaStream | undefined {
  return streams.find(({ codec_type }) => codec_type === 'audio');
}

/** Whether its pictures move: a song may bring a cover. */
export function isFilm({ streams }: MediaFacts): boolean {
  return streams.some(({ codec_type, disposition }) => codec_type === 'video' && !disposition?.attached_pic);
}

/** Seconds; 0 when the file does not say. */
export function durationOf({ format }: MediaFacts): number {
  return Number(format.duration) || 0;
}

/** Pictures a second; 0 when the film does not say. */
export function frameRateOf(video: MediaStream | undefined): number {
  return parseFrameRate(video?.avg_frame_rate ?? video?.r_frame_rate);
}

/** A picture that stands longer, in seconds, is one of a recording of a screen. */
const LONG_PICTURE = 0.25;

/**
 * Recordings of a screen store a picture only when something changes. A copy of a stretch begins with the next one,
 * which may be seconds away.
 */
export async function hasSparsePictures(file: string, facts: MediaFacts, start: number): Promise<boolean> {
  const { avg_frame_rate, r_frame_rate } = pictureOf(facts) ?? {};
  if (parseFrameRate(avg_frame_rate) < parseFrameRate(r_frame_rate) * 0.75) return true;
  if (start === 0) return false;
  // Many files don't tell how many pictures they hold, such as those that browsers record: their rate is a guess.
  const from = (Number(facts.format.start_time) || 0) + start;
  const times = await readPictureTimes(file, `${from}%${from + 1}`);
  const before = Math.max(...times.filter((time) => time <= from));
  const after = Math.min(...times.filter((time) => time > from), from + 1);
  return Number.isFinite(before) && after - before > LONG_PICTURE;
}

/** When the pictures of a stretch begin. Reading it begins with the last one before it that needs no other. */
async function readPictureTimes(file: string, stretch: string): Promise<number[]> {
  const wanted = ['-select_streams', 'v:0', '-show_entries', 'packet=pts_time'];
  const answer = await runFfprobe([...wanted, '-read_intervals', stretch, file]);
  const { packets = [] } = answer as { packets?: { pts_time?: string }[] };
  return packets.map(({ pts_time }) => Number(pts_time)).filter(Number.isFinite);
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
