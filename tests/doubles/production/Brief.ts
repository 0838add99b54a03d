/** What an agent knows when it writes its file. */
export interface Brief {
  /** The user's own words. */
  wish: string;
  /** What the film is about. */
  subject: string;
  /** The file as it stood; empty when it is new, or written anew. */
  before: string;
  isDrama: boolean;
  /** "720x1280" or "1280x720", or another frame. */
  size: string;
  /** Kind, file, episodes and genre of a drama that is made from a text; else empty. */
  source: string;
  /** Files that earlier steps have left, and what was found on the web. */
  read(name: string): string;
  found: { title: string; url: string }[];
  /** What the user has wanted changed so far. */
  changes: string[];
}

/** Begins the lines of a document that say what the user has wanted changed. */
export const CHANGE = '- 按要求：';

export function listChanges(text: string): string[] {
  return text.split('\n').flatMap((line) => (line.startsWith(CHANGE) ? line.slice(CHANGE.length) : []));
}

const REPLACEMENTS = [
  /把\s*[“"「]?(.+?)[”"」]?\s*(?:改成|换成|改为)\s*[“"「]?([^”"」，。]+)/,
  /\b(?:change|replace)\s+[“"](.+?)[”"]\s+(?:to|into|with|by)\s+[“"]([^”"]+)/i,
  /\b(?:change|replace)\s+(.+?)\s+(?:to|into|with|by)\s+([^.,]+)/i,
];

/** What a change wants in place of what, when it says so. */
export function replacementOf(wish: string): { from: string; to: string } | undefined {
  const [, from, to] = REPLACEMENTS.map((pattern) => pattern.exec(wish)).find(Boolean) ?? [];
  return from && to ? { from, to } : undefined;
}
