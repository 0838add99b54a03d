/*
 * Writes the film either as one video file or as a folder of numbered PNG files, behind the same
 * two calls. For a video, FFmpeg starts at once and reads an IVF stream from its standard input:
 * one stream header, then each changed picture under its frame number. Gaps in the numbers are
 * filled by FFmpeg's fps filter. Call `add` once per frame, waiting for each call before the next,
 * and `finish` once at the end.
 */
import type { ChildProcessByStdio } from 'node:child_process';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import type { PageSize, PictureKind } from '../engine/Engine';
import { failWith, Problem } from '../Problem';
import { type RunningTool, runTool, startTool } from '../runTool';
import { convertColours, FILM_COLOURS, JPEG_COLOURS } from './convertColours';
import { SOUND_RATE } from './mixSound';
import type { FrameRate, Quality, RenderPlan } from './RenderPlan';

/** Takes the film's pictures in order and makes the file. */
export interface Encoder {
  /** 'unchanged' repeats the picture before. */
  add(picture: Uint8Array | 'unchanged'): Promise<void>;
  /** Resolves when the film is complete. */
  finish(): Promise<void>;
}

const fail = failWith('The film could not be written');

/** Tells players how the film's colours are written. */
const FILM_TAGS = 'setparams=color_primaries=bt709:color_trc=bt709:colorspace=bt709:range=tv';

/**
 * A lower CRF means a better picture and a larger file. The scales of H.264 and VP9 differ, hence
 * separate tables.
 */
const H264_CRF: Record<Quality, string> = { draft: '28', standard: '20', high: '16' };
const H264_PRESET: Record<Quality, string> = { draft: 'veryfast', standard: 'veryfast', high: 'fast' };
const VP9_CRF: Record<Quality, string> = { draft: '38', standard: '31', high: '24' };

/** @param sound raw samples as the mix writes them; undefined for a silent film */
export async function openEncoder(
  plan: RenderPlan,
  size: PageSize,
  sound: string | undefined,
  target: string,
): Promise<Encoder> {
  return plan.format === 'png-sequence'
    ? openSequence(sound, target)
    : new VideoEncoder(plan, size, sound, target);
}

class VideoEncoder implements Encoder {
  private readonly tool: RunningTool<ChildProcessByStdio<Writable, null, Readable>>;
  private frame = 0;
  /**
   * Kept so that `finish` can send it once more.
   */
  private last: Uint8Array | undefined;
  private lastSent = -1;
  private failure: unknown;

  constructor(
    private readonly plan: RenderPlan,
    size: PageSize,
    sound: string | undefined,
    private readonly target: string,
  ) {
    const { rate, picture } = plan;
    // The order of inputs matters: pictures are input 0 and sound is input 1, as the maps say.
    const args = [
      ...['-f', 'ivf', '-i', 'pipe:0'],
      ...(sound ? [...soundInput(sound), '-map', '0:v', '-map', '1:a'] : []),
      ...['-vf', `${pictureFilters(plan, size)},${FILM_TAGS},fps=${rate.frames}/${rate.seconds}`],
      ...codecArguments(plan),
      `file:${target}`,
    ];
    this.tool = startTool('ffmpeg', args, ['pipe', 'ignore', 'pipe']);
    // FFmpeg may fail while nobody waits for it. Noting the error avoids an unhandled rejection
    // and lets the next `send` report it.
    this.tool.done.catch((error) => {
      this.failure = error;
    });
    this.tool.child.stdin.write(streamHeader(size, rate, picture));
  }

  async add(picture: Uint8Array | 'unchanged'): Promise<void> {
    // Pictures carry their number, so a still costs nothing: the encoder repeats the one before over the gap.
    if (picture !== 'unchanged') {
      this.last = picture;
      await this.send(picture);
    }
    // Counted after the sending, since `send` writes this number into the stream.
    this.frame++;
  }

  async finish(): Promise<void> {
    // The last frame closes the last gap.
    if (this.last && this.lastSent < this.frame - 1) {
      // After five calls whose last new picture was number 2, `frame` is 5; that picture goes out
      // again as number 4, so 3 is filled as well.
      this.frame--;
      await this.send(this.last);
    }
    this.tool.child.stdin.end();
    await this.tool.done.catch(fail);
    const output = await runTool('ffprobe', [
      ...['-select_streams', 'v:0', '-count_packets', '-show_entries', 'stream=nb_read_packets'],
      ...['-of', 'csv=p=0', `file:${this.target}`],
    ]);
    // Without a leading number this gives NaN, which differs from any count and so is refused too.
    const frames = Number.parseInt(output, 10);
    if (frames !== this.plan.frames) {
      throw new Problem(`The film has ${frames} pictures in place of ${this.plan.frames}`);
    }
  }

  private async send(picture: Uint8Array): Promise<void> {
    if (this.failure) fail(this.failure);
    // An IVF frame header: the picture's length in four bytes, then its number in eight, both
    // little-endian.
    const header = Buffer.alloc(12);
    header.writeUInt32LE(picture.length, 0);
    header.writeBigUInt64LE(BigInt(this.frame), 4);
    const { stdin } = this.tool.child;
    stdin.write(header);
    this.lastSent = this.frame;
    // Waiting while the pipe is full keeps pictures from piling up in memory.
    if (!stdin.write(picture)) await drained(stdin);
    if (!stdin.destroyed) return;
    // FFmpeg's own error tells more, so it gets its chance first; the general one below is for an
    // end without an error.
    await this.tool.done.catch(fail);
    throw new Problem('The film could not be written: the encoder ended early');
  }
}

/** Resolves when the stream takes more, or never will. */
function drained(stream: Writable): Promise<void> {
  return new Promise((resolve) => {
    // It then tells no more.
    if (stream.destroyed) return resolve();
    // Both listeners go whichever event comes first, or they would gather on the stream with every
    // wait.
    const end = (): void => {
      stream.off('drain', end).off('close', end);
      resolve();
    };
    stream.on('drain', end).on('close', end);
  });
}

/** An IVF stream: the simplest one whose pictures have numbers. */
function streamHeader({ width, height }: PageSize, rate: FrameRate, picture: PictureKind): Buffer {
  const header = Buffer.alloc(32);
  header.write('DKIF', 0, 'latin1');
  header.writeUInt16LE(header.length, 6);
  header.write(picture.type === 'png' ? 'MPNG' : 'MJPG', 8, 'latin1');
  header.writeUInt16LE(width, 12);
  header.writeUInt16LE(height, 14);
  // Rate first, then scale: at 30000 frames in 1001 seconds, picture 30 stands at 30 × 1001 /
  // 30000 = 1.001 seconds.
  header.writeUInt32LE(rate.frames, 16);
  header.writeUInt32LE(rate.seconds, 20);
  return header;
}

function soundInput(sound: string): string[] {
  // Raw samples have no header, so their format, rate and channels must be given before the input.
  return ['-f', 's16le', '-ar', String(SOUND_RATE), '-ac', '2', '-i', `file:${sound}`];
}

function pictureFilters({ format, picture }: RenderPlan, { width, height }: PageSize): string {
  // This pixel format has an alpha plane, so transparency survives the filter.
  if (picture.type === 'png') return 'scale=out_color_matrix=bt709:out_range=limited,format=yuva444p10le';
  const toFilm = `${convertColours(JPEG_COLOURS, FILM_COLOURS, { width, height })},format=yuv420p`;
  // At 1921 by 1080 `right` is 1 and `bottom` 0: the picture is padded to 1922 by 1080 and its
  // last column smeared into the new one.
  const right = width % 2;
  const bottom = height % 2;
  if (format !== 'mp4' || right + bottom === 0) return toFilm;
  // H.264 needs even sides: the last column or row is repeated, which takes a colour for every pixel.
  return [
    'format=yuvj444p',
    `pad=${width + right}:${height + bottom}`,
    `fillborders=right=${right}:bottom=${bottom}:mode=smear`,
    toFilm,
  ].join(',');
}

function codecArguments({ format, quality }: RenderPlan): string[] {
  switch (format) {
    case 'webm':
      // VP9 needs a bit rate of 0 for the CRF alone to set the quality.
      return [
        ...['-c:v', 'libvpx-vp9', '-b:v', '0', '-crf', VP9_CRF[quality], '-deadline', 'realtime'],
        ...['-cpu-used', quality === 'high' ? '4' : '6', '-row-mt', '1', '-tile-columns', '2'],
        ...['-c:a', 'libopus', '-b:a', '160k', '-f', 'webm'],
      ];
    case 'mov':
      return ['-c:v', 'prores_ks', '-profile:v', '4444', '-c:a', 'pcm_s16le', '-f', 'mov'];
    default:
      // With faststart the index moves to the front of the file, so playback can begin before all
      // of it has loaded.
      return [
        ...['-c:v', 'libx264', '-preset', H264_PRESET[quality], '-crf', H264_CRF[quality]],
        ...['-c:a', 'aac', '-b:a', '192k', '-movflags', '+faststart', '-f', 'mp4'],
      ];
  }
}

async function openSequence(sound: string | undefined, target: string): Promise<Encoder> {
  await mkdir(target, { recursive: true });
  let frame = 0;
  let last: Uint8Array = new Uint8Array();
  return {
    async add(picture) {
      // A folder of pictures can have no gaps, so an unchanged frame is written out again in full.
      // Numbers begin at 000001.
      if (picture !== 'unchanged') last = picture;
      await writeFile(join(target, `frame-${String(++frame).padStart(6, '0')}.png`), last).catch(fail);
    },
    async finish() {
      if (sound)
        await runTool('ffmpeg', [...soundInput(sound), `file:${join(target, 'sound.wav')}`]).catch(fail);
    },
  };
}
