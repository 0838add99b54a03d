/** "#" and the letters, digits and underscores after it, wherever it stands. */
export const HASHTAG_PATTERN = /#([\p{L}\p{Nd}_]+)/gu;

export type HashtagToken = { value: string; keyword?: string };

/** A text cut into hashtags and what lies between them; an empty text is one empty token. */
export function tokenizeHashtags(text: string): HashtagToken[] {
  const tokens: HashtagToken[] = [];
  let end = 0;
  for (const { 0: value, 1: keyword, index } of text.matchAll(HASHTAG_PATTERN)) {
    if (index > end) tokens.push({ value: text.slice(end, index) });
    tokens.push({ value, keyword });
    end = index + value.length;
  }
  if (end < text.length || tokens.length === 0) tokens.push({ value: text.slice(end) });
  return tokens;
}

/** The hashtag a caret is on; right behind its last letter it is on none. */
export function findHashtagAtCaret(
  text: string,
  caret: number,
): { keyword: string; start: number; end: number } | undefined {
  for (const { 0: value, 1: keyword = '', index: start } of text.matchAll(HASHTAG_PATTERN)) {
    const end = start + value.length;
    if (caret >= start && caret < end) return { keyword, start, end };
  }
  return undefined;
}

/** Where a hashtag's media are searched, in the order of the tabs. */
export const HASHTAG_MEDIA_TABS = [
  { id: 'pexels-photo', labelKey: 'canvas.hashtag.tabs.photos', mediaType: 'photo' },
  { id: 'pexels-video', labelKey: 'canvas.hashtag.tabs.videos', mediaType: 'video' },
  { id: 'giphy', labelKey: 'canvas.hashtag.tabs.giphy' },
] as const;

export function hashtagTabMediaType(tab: string): 'photo' | 'video' {
  return tab === 'pexels-video' ? 'video' : 'photo';
}
