const IN_BRACKETS = /!\[(?:[^\]\\]|\\.)*\]\(\s*<?(https?:\/\/[^\s<>)]+)/gi;
const BY_NAME = /^ {0,3}\[[^\]]+\]:\s*<?(https?:\/\/[^\s<>]+)/gim;

/** The media of the web that a Markdown text shows. */
export function findTextWebMedia(text: string): string[] {
  return [IN_BRACKETS, BY_NAME].flatMap((pattern) =>
    [...text.matchAll(pattern)].map(([, address]) => address!),
  );
}

/** The same for a canvas: fields of its nodes that are an address, and texts that show media. */
export function findCanvasWebMedia(value: unknown): string[] {
  if (typeof value === 'string') {
    const text = value.trim();
    return /^https?:\/\/\S+$/i.test(text) ? [text] : findTextWebMedia(text);
  }
  if (typeof value !== 'object' || value === null) return [];
  return Object.values(value).flatMap(findCanvasWebMedia);
}
