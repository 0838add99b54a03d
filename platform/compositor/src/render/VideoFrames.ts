import type { ChildProcessByStdio } from 'node:child_process';
import type { Readable } from 'node:stream';
import { fromHdr } from '../../../media';
import type { Media } from '../composition/Composition';
import { messageOf, Problem } from '../Problem';
import type { VideoPictures } from '../page/RuntimeSettings';
import type { MediaFacts, VideoFacts } from '../probeMedia';
import { startTool } from '../runTool';
import { convertColours, JPEG_COLOURS, readColours } from './convertColours';
import type { RenderPlan } from './RenderPlan';
import { readPictures } from './readPictures';

/** Decoded ahead of the last picture asked for, however large they are. */
const AHEAD = 8;

/** As long as a video's waiting pictures take less, all are decoded that the browsers may ask for next. */
const WAITING_BYTES = 64e6;

/** A picture whose time lies this near after a frame's still belongs to it: containers round their times. */
const TOLERANCE_US = 1000;

const JPEG_SCALE = { draft: '5', standard: '3', high: '2' };

/**
 * The pictures of one video element at the film's rate, numbered as the film's frames. One decoder runs through
 * the video once for all browsers; pictures that the film has passed are forgotten.
 */
export class VideoFrames {
  readonly span: VideoPictures;
  /** Why there are no more pictures. */
  failure: Problem | undefined;
  private readonly pictures = new Map<number, Uint8Array>();
  private readonly sourceStart: number;
  private isDecoding = false;
  private wanted = -1;
  private passed = 0;
  private waitingBytes = 0;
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
    this.sourceStart = Math.max(0, timeOf(first) - span.start) + sourceStart;
    const length = loop ? Number.POSITIVE_INFINITY : facts.duration || Number.POSITIVE_INFINITY;
    // The frame after the last picture's beginning is the first to show it, however short it is.
    const naturalEnd = first + Math.ceil((length - this.sourceStart) * perSecond) + 1;
    const end = span.end === undefined ? frames : frameAt(span.end);
    this.span = { media: index, first, last: Math.max(first, Math.min(naturalEnd, end, frames) - 1) };
  }

  /** The picture at a frame of the film; undefined when the film has passed it. */
  async at(frame: number): Promise<Uint8Array | undefined> {
    if (!this.isDecoding) void this.decode();
    this.wanted = Math.max(this.wanted, frame);
    this.wake();
    for (;;) {
      const picture = this.pictures.get(frame);
      if (picture) return picture;
      if (this.failure) throw this.failure;
      if (this.isPassed(frame)) return undefined;
      await this.change();
    }
  }

  /** The film has all frames before this one: a video that comes soon begins, so that no browser waits for it. */
  pass(frame: number): void {
    const before = this.passed;
    this.passed = frame;
    for (let number = before; number < frame; number++) if (this.isPassed(number)) this.forget(number);
    // Let the decoder come to its end.
    if (frame > this.span.last) this.wanted = this.span.last;
    else if (this.comesSoon(this.span.first) && !this.isDecoding) void this.decode();
    this.wake();
  }

  private forget(number: number): void {
    this.waitingBytes -= this.pictures.get(number)?.length ?? 0;
    this.pictures.delete(number);
  }

  private comesSoon(frame: number): boolean {
    return frame < this.passed + this.plan.reach && this.waitingBytes < WAITING_BYTES;
  }

  /** The last picture stays for as long as the film shows the element. */
  private isPassed(frame: number): boolean {
    return frame < this.passed && frame !== this.span.last;
  }

  private async decode(): Promise<void> {
    this.isDecoding = true;
    let number = this.span.first;
    try {
      const { child, done } = startTool<ChildProcessByStdio<null, Readable, Readable>>(
        'ffmpeg',
        this.arguments(),
        ['ignore', 'pipe', 'pipe'],
      );
      for await (const picture of readPictures(child.stdout)) {
        if (!this.isPassed(number)) {
          this.pictures.set(number, picture);
          this.waitingBytes += picture.length;
        }
        number++;
        this.wake();
        while (number > this.wanted + AHEAD && !this.comesSoon(number)) await this.change();
      }
      await done;
      if (number <= this.span.last) throw new Error('it holds no picture that can be read');
    } catch (error) {
      this.failure = new Problem(`The video ${this.media.address} cannot be read: ${messageOf(error)}`);
    }
    this.wake();
  }

  private arguments(): string[] {
    const { codec, hasAlpha, isHdr, colours, ...size } = this.facts.video;
    const { loop } = this.media;
    const { rate, quality } = this.plan;
    const fps = `fps=${rate.frames}/${rate.seconds}`;
    // FFmpeg's own decoders drop the alpha of these two.
    const decoder =
      hasAlpha && /^vp[89]$/.test(codec) ? ['-c:v', codec === 'vp9' ? 'libvpx-vp9' : 'libvpx'] : [];
    // A loop that begins elsewhere than at the file's start would be joined at the wrong time.
    const skipped = loop ? this.sourceStart : 0;
    const asPicture = hasAlpha
      ? `${readColours(colours)},format=rgba`
      : isHdr
        ? fromHdr('picture')
        : `${convertColours(colours, JPEG_COLOURS, size)},format=yuvj420p`;
    const filters = [
      // Some files tell no length of their last picture, which would then be left out.
      'tpad=stop=1:stop_mode=clone',
      'settb=AVTB',
      `setpts=PTS-${Math.round(skipped * 1e6) + TOLERANCE_US}`,
      // Beyond its end a video shows its last picture.
      `${fps}:round=up,tpad=stop=-1:stop_mode=clone,${fps}:start_time=0`,
      // Pixels that are not square are made so; the new width stays even.
      "scale=w='if(eq(sar,1),iw,2*round(iw*sar/2))':h=ih",
      'setsar=1',
      asPicture,
    ];
    return [
      ...decoder,
      // The picture that shows at the first frame may have begun long before it.
      ...(loop ? ['-stream_loop', '-1'] : ['-noaccurate_seek', '-ss', this.sourceStart.toFixed(6)]),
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
