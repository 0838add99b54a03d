import { useSyncExternalStore } from 'react';
import { chooseUiLanguage, createTranslator, type UiLanguage } from '../../common/text';
import { hasHostedService } from '../hasHostedService';

const LANGUAGE_KEY = 'tessaloom-lang';

const translator = createTranslator(
  chooseUiLanguage(
    new URLSearchParams(location.search).get('lang'),
    localStorage.getItem(LANGUAGE_KEY),
    ...navigator.languages,
  ),
  hasHostedService,
);
rememberLanguage();

/** The text of a key in the window's language, for code outside components; components use `useTranslation`. */
export const t = translator.translate;

export const uiLanguage = translator.language;

/** Switches this window's language, and that of windows opened later. */
export function setUiLanguage(code: string): void {
  translator.setLanguage(code);
  rememberLanguage();
}

function rememberLanguage(): void {
  localStorage.setItem(LANGUAGE_KEY, translator.language());
  document.documentElement.lang = translator.language();
}

/** One function a language: what a component keeps of its texts is made anew when the language changes. */
const lookups: Record<UiLanguage, typeof t> = {
  zh: (...asked) => t(...asked),
  en: (...asked) => t(...asked),
};

/** The lookup and the language code; the component is drawn anew when the language changes. */
export function useTranslation(): { t: typeof t; language: UiLanguage } {
  const language = useSyncExternalStore(translator.onLanguageChanged, translator.language);
  return { t: lookups[language], language };
}
