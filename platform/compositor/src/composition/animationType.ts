/** Enough of a file to tell; some carry colour profiles and notes before the mark. */
export const HEAD_BYTES = 65_536;

const MARKS: [type: string, mark: RegExp][] = [
  // The mark of a repetition, or two pictures with times of their own.
  ['image/gif', /^GIF8.*?(NETSCAPE2\.0|!\xf9\x04.*!\xf9\x04)/s],
  ['image/png', /^.PNG((?!IDAT).)*acTL/s],
  ['image/webp', /^RIFF.{4}WEBPVP8X.*ANIM/s],
  ['image/avif', /^.{4}ftypavis/s],
];

/** The kind of an animated picture by the first bytes of its file; undefined for a still one. */
export function animationType(head: Uint8Array): string | undefined {
  const text = new TextDecoder('latin1').decode(head);
  return MARKS.find(([, mark]) => mark.test(text))?.[0];
}
