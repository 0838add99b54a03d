import { X } from 'lucide-react';
import { type ComponentType, useEffect, useRef, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { RoomButton } from '../frame';
import { useTranslation } from '../language';
import { useProjectStore, useSettingsStore } from '../stores';
import {
  BellIcon,
  BookIcon,
  Button,
  CableIcon,
  EmptyState,
  FolderIcon,
  GearIcon,
  GlobeIcon,
  IconButton,
  InfoIcon,
  PaletteIcon,
  ShieldIcon,
  Spinner,
} from '../widgets';
import { AboutSection } from './sections/AboutSection';
import { ApiSettingsSection } from './sections/ApiSettingsSection';
import { AppearanceSection } from './sections/AppearanceSection';
import { InspirationAdFilterSection } from './sections/InspirationAdFilterSection';
import { LanguageSection } from './sections/LanguageSection';
import { NotificationsSection } from './sections/NotificationsSection';
import { OutputSection } from './sections/OutputSection';
import type { SectionProps } from './sections/SectionProps';
import { type SaveStatus, useWorkingCopy } from './useWorkingCopy';
import './SettingsPanel.css';

interface SettingsSection {
  id: string;
  labelKey: string;
  textKey?: string;
  Icon: ComponentType;
  Section: ComponentType<SectionProps>;
}

/** In the order of the list and of the page. */
const SETTINGS_SECTIONS: SettingsSection[] = [
  {
    id: 'appearance',
    labelKey: 'settings.appearance',
    textKey: 'settings.appearanceDesc',
    Icon: PaletteIcon,
    Section: AppearanceSection,
  },
  {
    id: 'language',
    labelKey: 'settings.language',
    textKey: 'settings.languageDesc',
    Icon: GlobeIcon,
    Section: LanguageSection,
  },
  {
    id: 'api',
    labelKey: 'settings.apiConfig',
    textKey: 'settings.apiConfigDesc',
    Icon: CableIcon,
    Section: ApiSettingsSection,
  },
  {
    id: 'output',
    labelKey: 'settings.output',
    textKey: 'settings.outputDesc',
    Icon: FolderIcon,
    Section: OutputSection,
  },
  {
    id: 'notifications',
    labelKey: 'settings.notifications',
    textKey: 'settings.notificationsDesc',
    Icon: BellIcon,
    Section: NotificationsSection,
  },
  {
    id: 'inspirationAdFilter',
    labelKey: 'settings.inspirationAdFilter.title',
    textKey: 'settings.inspirationAdFilter.desc',
    Icon: ShieldIcon,
    Section: InspirationAdFilterSection,
  },
  { id: 'about', labelKey: 'about.title', Icon: InfoIcon, Section: AboutSection },
];

/** Another page may be still on its way in when it asks for a section. */
const SCROLL_DELAY_MS = 100;

export function SettingsPanel({ onShowOnboarding }: { onShowOnboarding: () => void }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { localSettings, setLocalSettings, isDirty, status, save } = useWorkingCopy();
  const { column, activeId, goTo } = useSectionNavigation();
  useModelCatalog();

  return (
    <div className="settings-panel">
      <header className="settings-panel__head">
        <h1>
          <GearIcon />
          {t('settings.title')}
        </h1>
        <RoomButton
          room="onboarding"
          label={t('settings.onboardingGuide')}
          hint={t('settings.onboardingGuideTitle')}
          showsLabel
          className="tl-button tl-button--quiet"
          onClick={onShowOnboarding}
        >
          <BookIcon />
          {t('settings.onboardingGuide')}
        </RoomButton>
        <IconButton label={t('common.close')} onClick={() => navigate('/')}>
          <X size={16} />
        </IconButton>
      </header>
      {localSettings ? (
        <div className="settings-panel__body">
          <nav className="settings-panel__nav" aria-label={t('settings.title')}>
            {SETTINGS_SECTIONS.map(({ id, labelKey, Icon }) => (
              <button
                key={id}
                type="button"
                aria-current={id === activeId || undefined}
                onClick={() => goTo(id)}
              >
                <Icon />
                {t(labelKey)}
              </button>
            ))}
          </nav>
          <div className="settings-panel__page">
            <div ref={column} className="settings-panel__column">
              {SETTINGS_SECTIONS.map(({ id, labelKey, textKey, Section }) => (
                <section key={id} tabIndex={-1} data-settings-anchor={id} className="settings-panel__section">
                  <h2>{t(labelKey)}</h2>
                  {textKey && <p className="settings-panel__text">{t(textKey)}</p>}
                  <Section localSettings={localSettings} setLocalSettings={setLocalSettings} />
                </section>
              ))}
            </div>
            {(isDirty || status.state === 'saving' || status.state === 'success') && (
              <SaveBar isDirty={isDirty} status={status} onSave={save} />
            )}
          </div>
        </div>
      ) : (
        <EmptyState icon={<Spinner />} title={t('common.loading')} />
      )}
    </div>
  );
}

const STATUS_KEYS: Partial<Record<SaveStatus['state'], string>> = {
  success: 'common.saved',
  error: 'common.saveFailed',
};

function SaveBar(props: { isDirty: boolean; status: SaveStatus; onSave: () => void }) {
  const { t } = useTranslation();
  const { state } = props.status;
  const isSaving = state === 'saving';
  return (
    <footer className="settings-panel__save">
      <div>
        <div>
          <span role="status" data-status={state}>
            {t(STATUS_KEYS[state] ?? 'settings.unsavedChanges')}
          </span>
          {props.status.state === 'error' && <small>{props.status.reason}</small>}
        </div>
        <Button tone="primary" size="large" disabled={!props.isDirty || isSaving} onClick={props.onSave}>
          {t(isSaving ? 'common.saving' : 'settings.saveSettings')}
        </Button>
      </div>
    </footer>
  );
}

/** Brings a section to the top when the user, or the page they come from, asks for it. */
function useSectionNavigation() {
  const column = useRef<HTMLDivElement>(null);
  const { state } = useLocation();
  const [activeId, setActiveId] = useState(SETTINGS_SECTIONS[0]?.id);

  function scrollTo(id: string) {
    const anchor = column.current?.querySelector<HTMLElement>(`[data-settings-anchor="${id}"]`);
    column.current?.scrollTo({ top: anchor?.offsetTop, behavior: 'smooth' });
    // The next Tab leads to the section's first control, not through those of all sections before it.
    anchor?.focus({ preventScroll: true });
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: the column stays the same
  useEffect(() => {
    if (!state?.section) return;
    setActiveId(state.section);
    const timer = setTimeout(() => scrollTo(state.section), SCROLL_DELAY_MS);
    return () => clearTimeout(timer);
  }, [state]);

  return {
    column,
    activeId,
    goTo(id: string) {
      setActiveId(id);
      scrollTo(id);
    },
  };
}

/** The account has its own catalog: read when the page opens, and when somebody signs in. */
function useModelCatalog(): void {
  const isLoggedIn = useProjectStore((state) => state.accountLoggedIn);
  useEffect(() => {
    if (isLoggedIn) void useSettingsStore.getState().loadModels();
  }, [isLoggedIn]);
}
