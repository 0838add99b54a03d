export interface Colours {
  matrix: string;
  range: 'tv' | 'pc';
}

/** How every program reads a JPEG. */
export const JPEG_COLOURS: Colours = { matrix: 'smpte170m', range: 'pc' };
export const FILM_COLOURS: Colours = { matrix: 'bt709', range: 'tv' };

/** FFmpeg's filter between two ways to write colours as numbers; several times quicker than its general scaler. */
export function convertColours(from: Colours, to: Colours): string {
  const sameLight = 'trc=bt709:itrc=bt709:primaries=bt709:iprimaries=bt709:fast=1';
  return (
    `colorspace=ispace=${from.matrix}:space=${to.matrix}:irange=${from.range}:range=${to.range}:` +
    `${sameLight}:format=yuv420p`
  );
}
