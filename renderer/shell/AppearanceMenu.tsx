/*
 * Offers the theme and the language in one menu in the top bar. The check marks come from the
 * settings store and the translation hook, and each choice goes back through a single store
 * action, so the menu holds no state of its own.
 */
import { Monitor, Moon, Sun, SunMoon } from 'lucide-react';
import type { UiLanguage } from '../../common/text';
import { useTranslation } from '../language';
import { THEME_MODES, useSettingsStore } from '../stores';
import { IconButton, Menu } from '../widgets';

const THEME_LABELS = { light: 'topBar.light', dark: 'topBar.dark', system: 'topBar.auto' } as const;
const THEME_ICONS = { light: Sun, dark: Moon, system: Monitor };
/**
 * Each language is named in itself and not translated, so that its readers find it whatever the
 * window's language is.
 */
const LANGUAGES: [UiLanguage, string][] = [
  ['zh', '中文'],
  ['en', 'English'],
];

/** Theme and language at hand. Both take effect at once, and are kept in the settings. */
export function AppearanceMenu() {
  const { t, language } = useTranslation();
  const theme = useSettingsStore((state) => state.theme);

  // Takes only the part that changes; the other key is left out. A failed save is logged and not
  // shown to the user.
  function choose(look: { theme?: typeof theme; language?: UiLanguage }) {
    useSettingsStore
      .getState()
      .chooseLook(look)
      .catch((error) => console.error('[AppearanceMenu] Settings not saved:', error));
  }

  return (
    <Menu
      align="end"
      trigger={
        <IconButton label={t('topBar.appearance')}>
          <SunMoon size={16} />
        </IconButton>
      }
      entries={[
        { heading: t('topBar.theme') },
        ...THEME_MODES.map((mode) => {
          // Icons and labels are looked up by mode, so a new entry in `THEME_MODES` needs one in
          // both tables.
          const Icon = THEME_ICONS[mode];
          return {
            label: t(THEME_LABELS[mode]),
            icon: <Icon size={16} />,
            checked: theme === mode,
            onSelect: () => choose({ theme: mode }),
          };
        }),
        'separator',
        { heading: t('topBar.language') },
        ...LANGUAGES.map(([code, label]) => ({
          label,
          checked: language === code,
          onSelect: () => choose({ language: code }),
        })),
      ]}
    />
  );
}
