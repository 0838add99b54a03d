import { stripTags } from '../text';
import type { InspirationEntry, InspirationFeed } from './InspirationEntry';

export interface AdVerdict {
  isAd: boolean;
  reason?: 'keyword' | 'emoji-flood' | 'emoji-density';
  matchedKeyword?: string;
}

export const BUILTIN_AD_KEYWORDS: readonly string[] = [
  '推广',
  '赞助',
  '广告',
  '限时优惠',
  '限时折扣',
  '优惠券',
  '返现',
  '点击领取',
  '免费领取',
  '优惠码',
  '促销',
  '带货',
  '种草',
  'sponsored',
  'advertisement',
  '[ad]',
  '[sponsor]',
];

/** Pictographs in a row that make an advertisement. */
const EMOJI_FLOOD_MIN_RUN = 6;
const EMOJI_DENSITY_THRESHOLD = 0.35;
/** Shorter texts are not judged by their density. */
const EMOJI_DENSITY_MIN_GRAPHEMES = 8;

const PICTOGRAPH = /\p{Extended_Pictographic}/gu;
const FLOOD = new RegExp(`(?:\\p{Extended_Pictographic}\\s*){${EMOJI_FLOOD_MIN_RUN}}`, 'u');
/** Telegram itself, or a bridge that makes feeds of its channels. */
const TELEGRAM = /t\.me|telegram\.(?:org|me)|rsshub\..*\/telegram|rss\.app.*telegram/i;

const graphemes = new Intl.Segmenter();

/** The keywords that advertisements are known by: the built-in ones, then the user's own, each once. */
export function mergeAdKeywords(customKeywords: readonly string[]): string[] {
  const merged = new Map<string, string>();
  for (const keyword of [...BUILTIN_AD_KEYWORDS, ...customKeywords]) {
    const trimmed = keyword.trim();
    const key = trimmed.toLowerCase();
    if (key && !merged.has(key)) merged.set(key, trimmed);
  }
  return [...merged.values()];
}

export function classifyAdWithSettings(
  entry: InspirationEntry,
  { customKeywords }: { customKeywords: readonly string[] },
): AdVerdict {
  return classifyAd(entry, mergeAdKeywords(customKeywords));
}

/** Whether an article is an advertisement, by keywords from `mergeAdKeywords`. */
export function classifyAd(entry: InspirationEntry, keywords: readonly string[]): AdVerdict {
  const text = `${entry.title ?? ''} ${htmlToPlainText(entry.content ?? '')}`;
  const lowered = text.toLowerCase();
  const matchedKeyword = keywords.find((keyword) => lowered.includes(keyword.toLowerCase()));
  if (matchedKeyword !== undefined) return { isAd: true, reason: 'keyword', matchedKeyword };

  if (!isTelegramFeed(entry.feed)) return { isAd: false };
  if (FLOOD.test(text)) return { isAd: true, reason: 'emoji-flood' };
  const length = countGraphemes(text);
  if (length < EMOJI_DENSITY_MIN_GRAPHEMES) return { isAd: false };
  const pictographs = text.match(PICTOGRAPH)?.length ?? 0;
  if (pictographs / length < EMOJI_DENSITY_THRESHOLD) return { isAd: false };
  return { isAd: true, reason: 'emoji-density' };
}

/** The words of an article on one line. */
export function htmlToPlainText(html: string): string {
  return stripTags(html, ' ')
    .replaceAll('&nbsp;', ' ')
    .replaceAll('&amp;', '&')
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replace(/\s+/g, ' ')
    .trim();
}

export function isTelegramFeed(feed?: Partial<InspirationFeed>): boolean {
  return TELEGRAM.test(`${feed?.feed_url ?? ''} ${feed?.site_url ?? ''}`);
}

export function countGraphemes(text: string): number {
  let count = 0;
  for (const _ of graphemes.segment(text)) count++;
  return count;
}
