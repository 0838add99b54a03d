/** The languages of the interface. Chinese comes first and stands in wherever no other is known. */
export type UiLanguage = 'zh' | 'en';

export const FALLBACK_LANGUAGE: UiLanguage = 'zh';

/** The interface language of a language code: "en-US" is English, "zh-TW" Chinese, "fr" none. */
function readUiLanguage(code: string | null | undefined): UiLanguage | undefined {
  const language = code?.trim().toLowerCase().split(/[-_]/)[0];
  return language === 'zh' || language === 'en' ? language : undefined;
}

/** The first candidate that names an interface language decides; without one it is Chinese. */
export function chooseUiLanguage(...candidates: (string | null | undefined)[]): UiLanguage {
  for (const candidate of candidates) {
    const language = readUiLanguage(candidate);
    if (language) return language;
  }
  return FALLBACK_LANGUAGE;
}
