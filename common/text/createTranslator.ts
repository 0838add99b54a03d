import { chooseUiLanguage, FALLBACK_LANGUAGE, type UiLanguage } from './languages';
import { type TextValues, translate } from './translate';

/** The lookup of one process or window, which remembers the language it speaks. */
export interface Translator {
  translate(key: string, valuesOrDefault?: TextValues | string): string;
  language(): UiLanguage;
  /** A code that is neither Chinese nor English gives Chinese. */
  setLanguage(code: string | null | undefined): void;
  /** Calls back after every change of language, until the returned function is called. */
  onLanguageChanged(listener: () => void): () => void;
}

/** Without an account service some texts are others: those under "withoutService", by their usual keys. */
export function createTranslator(
  language: UiLanguage = FALLBACK_LANGUAGE,
  hasHostedService: () => boolean = () => true,
): Translator {
  const listeners = new Set<() => void>();
  let current = language;
  return {
    translate: (key, valuesOrDefault) =>
      translate(current, key, valuesOrDefault, hasHostedService() ? undefined : 'withoutService'),
    language: () => current,
    setLanguage(code) {
      const next = chooseUiLanguage(code);
      if (next === current) return;
      current = next;
      for (const listener of [...listeners]) listener();
    },
    onLanguageChanged(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
