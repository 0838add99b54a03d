import type { ChildProcessByStdio } from 'node:child_process';
import type { Readable } from 'node:stream';
import type { Media } from '../composition/Composition';
import type { VideoPictures } from '../page/RuntimeSettings';
import type { MediaFacts, VideoFacts } from '../probeMedia';
import { startTool } from '../runTool';
import { convertColours, JPEG_COLOURS } from './convertColours';
import type { RenderPlan } from './RenderPlan';
import { readPictures } from './readPictures';

/** Decoded ahead of the last picture asked for. */
const AHEAD = 8;

/** A picture whose time lies this near after a frame's still belongs to it: containers round their times. */
const TOLERANCE = 0.001;

const JPEG_SCALE = { draft: '5', standard: '3', high: '2' };

/**
 * The pictures of one video element at the film's rate, numbered as the film's frames. One decoder runs through
 * the video once for all browsers; pictures that the film has passed are forgotten.
 */
export class VideoFrames {
  readonly span: VideoPictures;
  private readonly pictures = new Map<number, Uint8Array>();
  private readonly sourceStart: number;
  private wanted = -1;
  private passed = 0;
  private latest: Uint8Array | undefined;
  private state: 'idle' | 'decoding' | 'ended' = 'idle';
  private failure: unknown;
  private waiting: (() => void)[] = [];

  constructor(
    index: number,
    private readonly file: string,
    private readonly media: Media,
    private readonly facts: MediaFacts & { video: VideoFacts },
    private readonly plan: RenderPlan,
  ) {
    const { span, sourceStart, loop } = media;
    const { frames, timeOf } = plan;
    const perSecond = plan.rate.frames / plan.rate.seconds;
    const frameAt = (time: number): number => Math.ceil((time - timeOf(0)) * perSecond - 0.001);
    const first = Math.min(Math.max(0, frameAt(span.start)), frames - 1);
    const source = Math.max(0, timeOf(first) - span.start) + sourceStart;
    const length = facts.duration || Number.POSITIVE_INFINITY;
    // Beyond its end a video shows its last picture.
    this.sourceStart = loop ? source % length : Math.min(source, Math.max(0, length - 0.1));
    const naturalEnd = loop ? frames : first + Math.ceil((length - this.sourceStart) * perSecond);
    const end = span.end === undefined ? frames : frameAt(span.end);
    this.span = { media: index, first, last: Math.max(first, Math.min(naturalEnd, end, frames) - 1) };
  }

  /** The picture at a frame of the film; undefined when the film has passed it. */
  async at(frame: number): Promise<Uint8Array | undefined> {
    if (this.state === 'idle') void this.decode();
    this.wanted = Math.max(this.wanted, frame);
    this.wake();
    for (;;) {
      const picture = this.pictures.get(frame);
      if (picture) return picture;
      if (this.failure) throw this.failure;
      if (this.state === 'ended') return this.latest;
      if (frame < this.passed && frame !== this.span.last) return undefined;
      await this.change();
    }
  }

  /** The film has all frames before this one. */
  pass(frame: number): void {
    for (let number = this.passed; number < frame; number++) this.pictures.delete(number);
    this.passed = frame;
    if (frame <= this.span.last) return;
    // Let the decoder come to its end.
    this.wanted = this.span.last;
    this.wake();
  }

  private async decode(): Promise<void> {
    this.state = 'decoding';
    const { child, done } = startTool<ChildProcessByStdio<null, Readable, Readable>>(
      'ffmpeg',
      this.arguments(),
      ['ignore', 'pipe', 'pipe'],
    );
    try {
      let number = this.span.first;
      for await (const picture of readPictures(child.stdout)) {
        this.latest = picture;
        if (number >= this.passed) this.pictures.set(number, picture);
        number++;
        this.wake();
        while (number > this.wanted + AHEAD) await this.change();
      }
      await done;
    } catch (error) {
      // What came before a damaged place is shown on.
      if (!this.latest) this.failure = error;
    }
    if (!this.latest) this.failure ??= new Error(`no picture could be read from ${this.media.address}`);
    this.state = 'ended';
    this.wake();
  }

  private arguments(): string[] {
    const { codec, hasAlpha, colours, ...size } = this.facts.video;
    const { rate, quality } = this.plan;
    // A little earlier, so that the picture that shows at the first frame is there even if it began before.
    const seek = Math.max(0, this.sourceStart - 0.5);
    const shift = Math.round((this.sourceStart - seek + TOLERANCE) * 1e6);
    // FFmpeg's own decoders drop the alpha of these two.
    const decoder =
      hasAlpha && /^vp[89]$/.test(codec) ? ['-c:v', codec === 'vp9' ? 'libvpx-vp9' : 'libvpx'] : [];
    const filters = [
      'settb=AVTB',
      `setpts=PTS-${shift}`,
      `fps=${rate.frames}/${rate.seconds}:round=up:start_time=0`,
      // Pixels that are not square are made so; the new width stays even.
      "scale=w='if(eq(sar,1),iw,2*round(iw*sar/2))':h=ih",
      'setsar=1',
      hasAlpha ? 'format=rgba' : `${convertColours(colours, JPEG_COLOURS, size)},format=yuvj420p`,
    ];
    return [
      ...decoder,
      ...['-ss', seek.toFixed(6)],
      ...(this.media.loop ? ['-stream_loop', '-1'] : []),
      ...['-i', `file:${this.file}`, '-map', '0:V:0', '-vf', filters.join(',')],
      ...['-frames:v', String(this.span.last - this.span.first + 1)],
      ...(hasAlpha
        ? ['-c:v', 'png', '-compression_level', '1']
        : ['-c:v', 'mjpeg', '-q:v', JPEG_SCALE[quality]]),
      ...['-f', 'mpjpeg', 'pipe:1'],
    ];
  }

  private change(): Promise<void> {
    return new Promise((resolve) => this.waiting.push(resolve));
  }

  private wake(): void {
    const waiting = this.waiting;
    this.waiting = [];
    for (const resolve of waiting) resolve();
  }
}
