import type { InspirationEntry } from '../../../../common/feeds';
import { cutText } from '../../../../common/text';
import { t, uiLanguage } from '../../../language';
import { localeOf } from '../../../stores';

interface Gist {
  summary: string;
  /** Its first picture. */
  picture?: string;
}

const SUMMARY_LENGTH = 180;
/** The gist of an article stands at its beginning; some are books. */
const BEGINNING = 100_000;
/** The first words behind them would else be one with the last before. */
const BLOCKS = /<(?=\/?(?:p|div|br|li|h[1-6]|tr|td|blockquote|figure|figcaption|section|pre)\b)/gi;

const gists = new WeakMap<InspirationEntry, Gist>();

/** What a card shows of an article. */
export function gistOf(entry: InspirationEntry): Gist {
  const known = gists.get(entry) ?? readGist(entry);
  gists.set(entry, known);
  return known;
}

function readGist({ content, url }: InspirationEntry): Gist {
  // Nothing in it is loaded or run.
  const page = new DOMParser().parseFromString(
    (content ?? '').slice(0, BEGINNING).replace(BLOCKS, ' <'),
    'text/html',
  );
  for (const element of page.querySelectorAll('script, style, noscript')) element.remove();
  return {
    summary: cutText((page.body.textContent ?? '').replace(/\s+/g, ' ').trim(), SUMMARY_LENGTH),
    picture: [...page.querySelectorAll('img')]
      // Some count their readers by a picture that nobody sees.
      .filter((image) => !(Math.min(numberOf(image, 'width'), numberOf(image, 'height')) <= 3))
      .map((image) => toPictureUrl(image, url))
      .find((address) => address !== undefined),
  };
}

const numberOf = (image: HTMLImageElement, name: string) =>
  Number.parseFloat(image.getAttribute(name) ?? '') || Number.POSITIVE_INFINITY;

/** An address in an article counts from that of the article. Only those of the web lead anywhere. */
export function toWebUrl(address: string | null, base: string): string | undefined {
  const from = URL.canParse(base) ? base : undefined;
  if (!address || !URL.canParse(address, from)) return undefined;
  const { protocol, href } = new URL(address, from);
  return /^https?:$/.test(protocol) ? href : undefined;
}

/** Windows load pictures of the web over a safe connection alone, as browsers do; nearly every server has one. */
export function toPictureUrl(image: HTMLImageElement, base: string): string | undefined {
  return toWebUrl(image.getAttribute('src'), base)?.replace(/^http:(?=\/\/(?!localhost|127\.))/, 'https:');
}

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;

/** How old an article is: "3h ago" on cards, "3h" in rows, and the day after a week. */
export function formatEntryAge(publishedAt: string, form: 'card' | 'row', now = Date.now()): string {
  const age = now - Date.parse(publishedAt);
  if (Number.isNaN(age)) return publishedAt;
  if (age < HOUR_MS) return t('inspiration.age.now');
  const key = form === 'card' ? 'inspiration.age' : 'inspiration.ageShort';
  if (age < DAY_MS) return t(`${key}.hours`, { count: Math.floor(age / HOUR_MS) });
  if (age < 7 * DAY_MS) return t(`${key}.days`, { count: Math.floor(age / DAY_MS) });
  return new Date(publishedAt).toLocaleDateString(localeOf(uiLanguage()));
}

/** How old an entry of a feed is that is only looked at. A date that nobody understands stays as it is. */
export function formatPreviewAge(date: string, now = Date.now()): string {
  const age = now - Date.parse(date);
  if (Number.isNaN(age)) return date;
  if (age < MINUTE_MS) return t('inspiration.age.now');
  if (age < HOUR_MS) return t('inspiration.previewAge.minutes', { count: Math.floor(age / MINUTE_MS) });
  if (age < DAY_MS) return t('inspiration.previewAge.hours', { count: Math.floor(age / HOUR_MS) });
  const days = Math.floor(age / DAY_MS);
  if (days < 30) return t('inspiration.previewAge.days', { count: days });
  return t('inspiration.previewAge.months', { count: Math.floor(days / 30) });
}

/** A text on one line, without tags; what does not fit gives way to dots. */
export function stripHtmlAndTruncate(text: string | null | undefined, length: number): string {
  const plain = (text ?? '')
    .replace(/<[^<>]*>/g, '')
    .replace(/\s+/g, ' ')
    .trim();
  return plain.length <= length ? plain : `${cutText(plain, length)}...`;
}
