/*
 * Lets the user pick the colour theme from picture cards. The current choice comes from the local
 * settings in the props, and a pick writes the new theme back to them; nothing here applies it to
 * the window. The cards are built from one option list, and each gets a small swatch drawn from
 * its own theme value.
 */
import type { Theme } from '../../../common/settings';
import { useTranslation } from '../../language';
import { ChoiceCards } from './ChoiceCards';
import type { SectionProps } from './SectionProps';
import './AppearanceSection.css';

/**
 * Labels are kept as translation keys, since t exists only inside a component; they are looked up
 * on each render.
 */
const THEME_OPTIONS: { value: Theme; labelKey: string }[] = [
  { value: 'light', labelKey: 'settings.themeLight' },
  { value: 'dark', labelKey: 'settings.themeDark' },
  { value: 'system', labelKey: 'settings.themeSystem' },
];

/** The window takes the theme on when the settings are saved. */
export function AppearanceSection({ localSettings, setLocalSettings }: SectionProps) {
  const { t } = useTranslation();
  return (
    <ChoiceCards
      label={t('settings.appearance')}
      value={localSettings.theme}
      onChange={(theme) => setLocalSettings((settings) => ({ ...settings, theme }))}
      choices={THEME_OPTIONS.map(({ value, labelKey }) => ({
        value,
        label: t(labelKey),
        picture: <ThemeSwatch theme={value} />,
      }))}
    />
  );
}

/** A small studio in the colours of the theme; half and half for the system's choice. */
function ThemeSwatch({ theme }: { theme: Theme }) {
  // 'system' gives two halves, light and then dark, while 'dark' gives a single one. The mode ends
  // up in the class name, so the style sheet needs a modifier for light and dark but none for
  // system.
  const modes = theme === 'system' ? ['light', 'dark'] : [theme];
  return (
    <span className="theme-swatch" aria-hidden>
      {modes.map((mode) => (
        <span key={mode} className={`theme-swatch__half theme-swatch__half--${mode}`}>
          <i className="theme-swatch__bar" />
          <i className="theme-swatch__line" />
          <i className="theme-swatch__line theme-swatch__line--accent" />
          <i className="theme-swatch__line" />
        </span>
      ))}
    </span>
  );
}
