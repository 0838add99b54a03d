/*
 * Lets the user pick the interface language from two cards. A pick goes two ways: to the running
 * interface and to the local settings, which also decide the card that is marked.
 */
import type { UiLanguage } from '../../../common/text';
import { setUiLanguage, useTranslation } from '../../language';
import { ChoiceCards } from './ChoiceCards';
import type { SectionProps } from './SectionProps';
import './LanguageSection.css';

/**
 * The sign is drawn as the card's picture in place of an image; it is hidden from screen readers,
 * which have the label and the hint.
 */
const LANGUAGE_OPTIONS: { value: UiLanguage; sign: string; labelKey: string; descKey: string }[] = [
  { value: 'zh', sign: '文', labelKey: 'settings.langZh', descKey: 'settings.langZhDesc' },
  { value: 'en', sign: 'Aa', labelKey: 'settings.langEn', descKey: 'settings.langEnDesc' },
];

/** The window changes its language at once; the settings keep it when they are saved. */
export function LanguageSection({ localSettings, setLocalSettings }: SectionProps) {
  const { t } = useTranslation();
  return (
    <ChoiceCards
      label={t('settings.language')}
      value={localSettings.language}
      onChange={(language) => {
        // Acts outside the local settings, so both calls are needed: this one for the texts on
        // screen, the next one for the marked card.
        setUiLanguage(language);
        setLocalSettings((settings) => ({ ...settings, language }));
      }}
      choices={LANGUAGE_OPTIONS.map(({ value, sign, labelKey, descKey }) => ({
        value,
        label: t(labelKey),
        hint: t(descKey),
        picture: (
          <span className="language-sign" aria-hidden>
            {sign}
          </span>
        ),
      }))}
    />
  );
}
