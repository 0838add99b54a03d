/*
 * Supplies the ad filter's settings and admits new keywords, without changing the list it is
 * given.
 */
import { type AppSettings, DEFAULT_INSPIRATION_AD_FILTER } from '../../../common/settings';

const MAX_KEYWORDS = 50;
export const MAX_KEYWORD_LENGTH = 50;

type AdFilter = NonNullable<AppSettings['inspirationAdFilter']>;

export function adFilterOrDefault(settings: AppSettings): AdFilter {
  // The copy keeps later changes to the result out of the shared default.
  return settings.inspirationAdFilter ?? structuredClone(DEFAULT_INSPIRATION_AD_FILTER);
}

/** The keywords with a new one, or nothing when it cannot be taken. */
export function withKeyword(keywords: readonly string[], typed: string): string[] | undefined {
  const keyword = typed.trim();
  const isKnown = keywords.some((known) => known.toLowerCase() === keyword.toLowerCase());
  if (!keyword || keyword.length > MAX_KEYWORD_LENGTH) return undefined;
  // With "sale" listed, " SALE " is refused, and so is a 51st keyword.
  return isKnown || keywords.length >= MAX_KEYWORDS ? undefined : [...keywords, keyword];
}
