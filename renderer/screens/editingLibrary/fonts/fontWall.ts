/*
 * Narrows the font catalog to what a search text, a category and an install choice leave over, and
 * tells which fonts can be shown or still be fetched in full. filterFonts prepares the term once
 * and puts each entry through the tests in turn, with canDownloadFullFont as the test for
 * "subset". Nothing here holds state, and the order of the catalog is kept.
 */
import type { FontCatalogEntry } from '../../../../common/compositions';

/** In the order in which they are offered. */
export const FONT_CATEGORY_ORDER = ['sans', 'serif', 'display', 'handwriting', 'rounded', 'mono'] as const;

export const FONT_CATEGORY_LABEL_KEYS: Readonly<Record<string, string>> = {
  sans: 'settings.fonts.categorySans',
  serif: 'settings.fonts.categorySerif',
  display: 'settings.fonts.categoryDisplay',
  handwriting: 'settings.fonts.categoryHandwriting',
  rounded: 'settings.fonts.categoryRounded',
  mono: 'settings.fonts.categoryMono',
};

export type InstallFilter = 'all' | 'subset' | 'full';

export interface FontFilter {
  search: string;
  /** "all", or one of the catalog's. */
  category: string;
  install: InstallFilter;
}

export function filterFonts(
  entries: readonly FontCatalogEntry[],
  { search, category, install }: FontFilter,
): FontCatalogEntry[] {
  const term = search.trim().toLowerCase();
  return entries.filter((entry) => {
    if (category !== 'all' && entry.category !== category) return false;
    if (install === 'full' && !entry.fullFontInstalled) return false;
    // A bundled font without a fullFontOssUrl has nothing further to fetch, so it appears under
    // "all" but neither here nor under "full".
    if (install === 'subset' && !canDownloadFullFont(entry)) return false;
    return fontMatchesSearch(entry, term);
  });
}

/** `term` is in lower case. */
function fontMatchesSearch(entry: FontCatalogEntry, term: string): boolean {
  const { displayName, familyName, fontId, sceneTags, emotionTags } = entry;
  const texts = [displayName, familyName, fontId, ...sceneTags, ...emotionTags];
  // An empty term is contained in each text, so a blank search keeps the entry.
  return texts.join(' ').toLowerCase().includes(term);
}

export const canDownloadFullFont = ({ fullFontOssUrl, fullFontInstalled }: FontCatalogEntry) =>
  Boolean(fullFontOssUrl) && !fullFontInstalled;

/** Whether its letters are on this machine. */
export const canShowFont = ({ bundled, fullFontInstalled }: FontCatalogEntry) => bundled || fullFontInstalled;
