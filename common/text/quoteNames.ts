import type { UiLanguage } from './languages';

const MOST_NAMES = 5;

/** “Ann”, “Bo”, and “Cem”: names within a sentence, the first of many. */
export function quoteNames(names: readonly string[], language: UiLanguage): string {
  const some = names.slice(0, MOST_NAMES).map((name) => `“${name}”`);
  return new Intl.ListFormat(language).format(names.length > MOST_NAMES ? [...some, '…'] : some);
}
