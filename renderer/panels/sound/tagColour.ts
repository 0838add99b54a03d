const COLOURS = 8;

/** Which of the eight colours a tag has: the same one wherever it shows. */
export function tagColour(tag: string): number {
  let hash = 0;
  for (let at = 0; at < tag.length; at += 1) hash = (Math.imul(hash, 31) + tag.charCodeAt(at)) >>> 0;
  return hash % COLOURS;
}
