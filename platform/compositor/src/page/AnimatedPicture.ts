import { animationType, HEAD_BYTES } from '../composition/pictureKinds';
import { real } from './filmClock';

/** A picture whose time lies this near after a frame's still belongs to it: files round their times. */
const TOLERANCE_MS = 1;

/** An animated GIF, WebP, PNG or AVIF that shows the picture of a given time, not the one the browser has got to. */
export class AnimatedPicture {
  private static opened = 0;
  readonly id = String(++AnimatedPicture.opened);
  /** When the pictures known so far end, in milliseconds: a file tells it only with each picture. */
  private readonly ends: number[] = [];
  /** Held, so that the browser has the picture at hand when a style names it. */
  private shown: { index: number; picture: HTMLImageElement } | undefined;

  private constructor(
    private readonly decoder: ImageDecoder,
    private readonly track: ImageTrack,
  ) {}

  /** Undefined for still pictures, and for what this browser cannot read. */
  static async open(address: string): Promise<AnimatedPicture | undefined> {
    try {
      const start = await real.fetch(address, { headers: { Range: `bytes=0-${HEAD_BYTES - 1}` } });
      const type = animationType(new Uint8Array(await start.arrayBuffer()));
      if (!type) return undefined;
      const { body } = await real.fetch(address);
      if (!body) return undefined;
      const decoder = new ImageDecoder({ data: body, type });
      await decoder.completed;
      const track = decoder.tracks.selectedTrack;
      return track?.animated ? new AnimatedPicture(decoder, track) : undefined;
    } catch {
      return undefined;
    }
  }

  /** The picture at a time since the animation's start. Its address holds until the next call. */
  async at(seconds: number): Promise<HTMLImageElement> {
    const index = await this.indexAt(seconds * 1000 + TOLERANCE_MS);
    if (this.shown?.index === index) return this.shown.picture;
    const { image } = await this.decoder.decode({ frameIndex: index });
    const picture = new Image();
    const loaded = new Promise((done) => {
      picture.onload = picture.onerror = done;
    });
    picture.src = URL.createObjectURL(toBitmap(image));
    image.close();
    await loaded;
    if (this.shown) URL.revokeObjectURL(this.shown.picture.src);
    this.shown = { index, picture };
    return picture;
  }

  private async indexAt(time: number): Promise<number> {
    const { frameCount, repetitionCount } = this.track;
    while (this.ends.length < frameCount && time >= (this.ends.at(-1) ?? 0)) {
      const { image } = await this.decoder.decode({ frameIndex: this.ends.length });
      const length = (image.duration ?? 0) / 1000;
      image.close();
      // As browsers do: shorter ones stem from programs that meant "as fast as it goes".
      this.ends.push((this.ends.at(-1) ?? 0) + (length > 10 ? length : 100));
    }
    const total = this.ends.at(-1) ?? 0;
    if (time >= total * (repetitionCount + 1)) return frameCount - 1;
    return this.ends.findIndex((end) => time % total < end);
  }
}

/** A file of plain pixels. Canvases write their own files when the browser is idle, which it never is while it films. */
function toBitmap(image: VideoFrame): Blob {
  const { displayWidth: width, displayHeight: height } = image;
  const canvas = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  canvas.drawImage(image, 0, 0);
  const pixels = canvas.getImageData(0, 0, width, height).data;
  const header = new DataView(new ArrayBuffer(122));
  header.setUint16(0, 0x424d);
  header.setUint32(2, header.byteLength + pixels.length, true);
  header.setUint32(10, header.byteLength, true);
  header.setUint32(14, 108, true);
  header.setInt32(18, width, true);
  // Negative: the first row is the top one.
  header.setInt32(22, -height, true);
  header.setUint16(26, 1, true);
  header.setUint16(28, 32, true);
  // The order of the colours follows: red, green, blue, alpha.
  header.setUint32(30, 3, true);
  for (const [index, mask] of [0xff, 0xff00, 0xff0000, 0xff000000].entries())
    header.setUint32(54 + index * 4, mask, true);
  return new Blob([header, pixels], { type: 'image/bmp' });
}
