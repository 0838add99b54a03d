import type { PageSize } from '../engine/Engine';

export interface Colours {
  matrix: 'bt709' | 'fcc' | 'smpte170m' | 'smpte240m' | 'bt2020ncl';
  range: 'tv' | 'pc';
}

/** How every program reads a JPEG. */
export const JPEG_COLOURS: Colours = { matrix: 'smpte170m', range: 'pc' };
export const FILM_COLOURS: Colours = { matrix: 'bt709', range: 'tv' };

/** The FFmpeg filter between two ways to write colours as numbers. */
export function convertColours(from: Colours, to: Colours, { width, height }: PageSize): string {
  const isSame = from.matrix === to.matrix && from.range === to.range;
  if (!isSame && width % 2 === 0 && height % 2 === 0) {
    // Several times quicker than the general scaler, but for even sides only, and it fails where nothing changes.
    const sameLight = 'trc=bt709:itrc=bt709:primaries=bt709:iprimaries=bt709:fast=1:format=yuv420p';
    return `colorspace=ispace=${from.matrix}:space=${to.matrix}:irange=${from.range}:range=${to.range}:${sameLight}`;
  }
  return `${readColours(from)}:out_color_matrix=${scalerName(to)}:out_range=${to.range}`;
}

/** The general scaler, told how its input's colours are written. */
export function readColours(from: Colours): string {
  return `scale=in_color_matrix=${scalerName(from)}:in_range=${from.range}`;
}

function scalerName({ matrix }: Colours): string {
  return matrix === 'bt2020ncl' ? 'bt2020' : matrix;
}
