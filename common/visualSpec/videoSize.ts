import { ASPECT_RATIOS, type AspectRatio } from './aspectRatio';

/** Resolution keys and their short side in pixels. */
const SHORT_SIDES = { '1080p': 1080, '720p': 720, '480p': 480 } as const;
export type Resolution = keyof typeof SHORT_SIDES;
export const RESOLUTIONS = Object.keys(SHORT_SIDES) as Resolution[];

export interface VideoSize {
  width: number;
  height: number;
  /** As "1280x720". */
  size: string;
  ratio: AspectRatio;
  resolution: Resolution;
}

const shapeOf = (ratio: AspectRatio) => {
  const [wide = 1, high = 1] = ratio.split(':').map(Number);
  return wide / high;
};

export function resolveVideoSize(resolution: Resolution, ratio: AspectRatio): VideoSize {
  const short = SHORT_SIDES[resolution];
  if (!short || !ASPECT_RATIOS.includes(ratio))
    throw new Error(`Unknown video size: ${resolution}, ${ratio}`);
  const { width, height } = frameOfShortSide(short, ratio);
  return { width, height, size: `${width}x${height}`, ratio, resolution };
}

function frameOfShortSide(short: number, ratio: AspectRatio): Pick<VideoSize, 'width' | 'height'> {
  const value = shapeOf(ratio);
  return {
    width: value > 1 ? Math.round(short * value) : short,
    height: value < 1 ? Math.round(short / value) : short,
  };
}

/** What the usual sizes of pictures differ by from the frames for which they stand: 1536x1024 is offered as 4:3. */
const SAME_SHAPE = 1.15;

/** The frame in its new shape, as sharp as before; nothing for one that has not had the old shape. */
export function reshapeFrame(
  { width, height }: Pick<VideoSize, 'width' | 'height'>,
  from: AspectRatio,
  to: AspectRatio,
): Pick<VideoSize, 'width' | 'height'> | undefined {
  const off = width / height / shapeOf(from);
  const isAlike = off < SAME_SHAPE && off > 1 / SAME_SHAPE;
  return isAlike ? frameOfShortSide(Math.min(width, height), to) : undefined;
}

export function resolutionClassOf(width: number, height: number): Resolution {
  const short = Math.min(width, height);
  return short <= 480 ? '480p' : short <= 720 ? '720p' : '1080p';
}

export function nearestAspectRatio(width?: number, height?: number): AspectRatio {
  if (!width || !height) return '16:9';
  const distance = (ratio: AspectRatio) => Math.abs(shapeOf(ratio) - width / height);
  return ASPECT_RATIOS.reduce((best, ratio) => (distance(ratio) < distance(best) ? ratio : best));
}

export function resolveVideoSizeForDimensions(
  width: number,
  height: number,
  ratio?: AspectRatio,
  resolution?: Resolution,
): VideoSize {
  return resolveVideoSize(
    resolution ?? resolutionClassOf(width, height),
    ratio ?? nearestAspectRatio(width, height),
  );
}
