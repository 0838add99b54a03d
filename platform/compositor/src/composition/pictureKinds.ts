/** Enough of a file to tell; some carry colour profiles and notes before the mark. */
export const HEAD_BYTES = 65_536;

/** Two pictures with times of their own. */
const GIF_PICTURES = /!\xf9\x04.{4}\0.*!\xf9\x04.{4}\0/s;

const MARKS: [type: string, mark: RegExp][] = [
  // The second picture may come late, but the mark of a repetition comes first.
  ['image/gif', new RegExp(`^GIF8.*?(NETSCAPE2\\.0|${GIF_PICTURES.source})`, 's')],
  ['image/png', /^.PNG((?!IDAT).)*acTL(?!\0\0\0\x01)/s],
  ['image/webp', /^RIFF.{4}WEBPVP8X.{14}(ICCP.*)?ANIM/s],
  ['image/avif', /^.{4}ftypavis/s],
];

/** The kind of a picture that may be animated, by the first bytes of its file; undefined for one that is not. */
export function animationType(head: Uint8Array): string | undefined {
  const text = textOf(head);
  return MARKS.find(([, mark]) => mark.test(text))?.[0];
}

/** Whether a whole GIF moves: some programs mark still ones as repeating. */
export function isMovingGif(file: Uint8Array): boolean {
  return GIF_PICTURES.test(textOf(file));
}

/** Whether a drawing moves by itself. */
export function isMovingDrawing(svg: string): boolean {
  // Programs that draw may leave the steps of an animation that nothing uses.
  const usesSteps = /@keyframes/.test(svg) && /\banimation(-name)?\s*:/.test(svg);
  return usesSteps || /<(animate|set\b)/.test(svg);
}

function textOf(bytes: Uint8Array): string {
  return new TextDecoder('latin1').decode(bytes);
}
