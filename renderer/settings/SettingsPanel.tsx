import { type ComponentType, useEffect, useRef, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { chooseUiLanguage } from '../../common/text';
import { RoomButton } from '../frame';
import { hasHostedService } from '../hasHostedService';
import { setUiLanguage, useTranslation } from '../language';
import { useBrowserMcpDisconnected, useProjectStore, useSettingsStore } from '../stores';
import {
  BellIcon,
  BookIcon,
  Button,
  CableIcon,
  CentredPage,
  ConversationsIcon,
  Dot,
  EmptyState,
  FolderIcon,
  GlobeIcon,
  InfoIcon,
  leavePage,
  MicIcon,
  PaletteIcon,
  PlugIcon,
  ShieldIcon,
  Spinner,
  UnsavedDialog,
  useEscape,
  useLeaveQuestion,
} from '../widgets';
import { AboutSection } from './sections/AboutSection';
import { ApiSettingsSection } from './sections/ApiSettingsSection';
import { AppearanceSection } from './sections/AppearanceSection';
import { ConnectorsSection } from './sections/ConnectorsSection';
import { InspirationAdFilterSection } from './sections/InspirationAdFilterSection';
import { LanguageSection } from './sections/LanguageSection';
import { LocalAsrSection } from './sections/LocalAsrSection';
import { McpServersSection } from './sections/McpServersSection';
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
  /** Stands behind its name in the list while something waits there. */
  Mark?: ComponentType;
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
    id: 'mcp',
    labelKey: 'settings.mcpServers',
    textKey: 'settings.mcpDesc',
    Icon: PlugIcon,
    Section: McpServersSection,
    Mark: BrowserControlMark,
  },
  {
    id: 'connectors',
    labelKey: 'settings.connectors.title',
    textKey: 'settings.connectors.desc',
    Icon: ConversationsIcon,
    Section: ConnectorsSection,
  },
  {
    id: 'localAsr',
    labelKey: 'settings.localAsr',
    textKey: 'speech.text',
    Icon: MicIcon,
    Section: LocalAsrSection,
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
  ...(hasHostedService()
    ? [
        {
          id: 'inspirationAdFilter',
          labelKey: 'settings.inspirationAdFilter.title',
          textKey: 'settings.inspirationAdFilter.desc',
          Icon: ShieldIcon,
          Section: InspirationAdFilterSection,
        },
      ]
    : []),
  { id: 'about', labelKey: 'about.title', Icon: InfoIcon, Section: AboutSection },
];

/** Another page may be still on its way in when it asks for a section. */
const SCROLL_DELAY_MS = 100;

/** Only the main window shows the guide to the studio. */
export function SettingsPanel({ onShowOnboarding }: { onShowOnboarding?: () => void }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { localSettings, setLocalSettings, isDirty, status, save } = useWorkingCopy();
  const { column, activeId, goTo } = useSectionNavigation();
  useModelCatalog();
  const [leave, stay] = useLeaveQuestion(isDirty);

  function discard() {
    // The page has shown the language that was chosen on it.
    setUiLanguage(chooseUiLanguage(useSettingsStore.getState().settings?.language));
    leave?.();
  }
  const leaveOrAsk = () => leavePage(() => navigate('/'));
  // With nothing to lose, the page over the window takes the key itself.
  useEscape(leaveOrAsk, isDirty);

  return (
    <CentredPage
      title={t('settings.title')}
      onBack={leaveOrAsk}
      actions={
        onShowOnboarding && (
          <RoomButton
            label={t('settings.onboardingGuide')}
            hint={t('settings.onboardingGuideTitle')}
            showsLabel
            className="tl-button tl-button--quiet"
            onClick={() => leavePage(onShowOnboarding)}
          >
            <BookIcon />
            {t('settings.onboardingGuide')}
          </RoomButton>
        )
      }
      navLabel={t('settings.title')}
      nav={SETTINGS_SECTIONS.map(({ id, labelKey, Icon, Mark }) => (
        <button
          key={id}
          type="button"
          className="centred-page__entry"
          aria-current={id === activeId || undefined}
          onClick={() => goTo(id)}
        >
          <Icon />
          {t(labelKey)}
          {Mark && <Mark />}
        </button>
      ))}
      column={column}
      foot={
        localSettings &&
        (isDirty || status.state === 'saving' || status.state === 'success') && (
          <SaveLine isDirty={isDirty} status={status} onSave={save} />
        )
      }
    >
      {localSettings ? (
        SETTINGS_SECTIONS.map(({ id, labelKey, textKey, Section }) => (
          <section
            key={id}
            tabIndex={-1}
            data-settings-anchor={id}
            className="settings-section"
            aria-label={t(labelKey)}
          >
            <h2>{t(labelKey)}</h2>
            {textKey && <p className="settings-section__text">{t(textKey)}</p>}
            <Section localSettings={localSettings} setLocalSettings={setLocalSettings} />
          </section>
        ))
      ) : (
        <EmptyState icon={<Spinner />} title={t('common.loading')} />
      )}
      {leave && (
        <UnsavedDialog
          title={t('settings.title')}
          onClose={stay}
          onDiscard={discard}
          onSave={async () => {
            stay();
            if (await save()) leave();
          }}
        />
      )}
    </CentredPage>
  );
}

/** The studio cannot reach the user's browser. */
function BrowserControlMark() {
  const { t } = useTranslation();
  const isDisconnected = useBrowserMcpDisconnected();
  if (!isDisconnected) return null;
  const [name, status] = [t('tray.mcpServer.browser'), t('tray.mcpServerStatus.disconnected')];
  return (
    <span role="img" className="settings-panel__mark" aria-label={t('tray.mcpServerRow', { name, status })}>
      <Dot tone="warning" />
    </span>
  );
}

const STATUS_KEYS: Partial<Record<SaveStatus['state'], string>> = {
  success: 'common.saved',
  error: 'common.saveFailed',
};

/** Under the settings while they wait to be saved, and for a moment after. */
function SaveLine(props: { isDirty: boolean; status: SaveStatus; onSave: () => void }) {
  const { t } = useTranslation();
  const { state } = props.status;
  const isSaving = state === 'saving';
  const tone = state === 'error' ? 'danger' : state === 'success' ? 'success' : 'warning';
  return (
    <div className="settings-panel__save">
      <Dot tone={tone} />
      <span role="status">
        {t(STATUS_KEYS[state] ?? 'settings.unsavedChanges')}
        {props.status.state === 'error' && <small>{props.status.reason}</small>}
      </span>
      <Button tone="primary" size="large" disabled={!props.isDirty || isSaving} onClick={props.onSave}>
        {t(isSaving ? 'common.saving' : 'settings.saveSettings')}
      </Button>
    </div>
  );
}

/** Brings a section to the top when the user, or the page they come from, asks for it. */
function useSectionNavigation() {
  const column = useRef<HTMLDivElement>(null);
  const { state } = useLocation();
  const [activeId, setActiveId] = useState(SETTINGS_SECTIONS[0]?.id);
  /** On the way to a section others pass by. */
  const isGoing = useRef(false);
  useEffect(() => {
    const page = column.current;
    if (!page) return;
    const follow = () => {
      if (!isGoing.current) setActiveId(findSectionInView(page));
    };
    // Where a section was there already nothing scrolls, and nothing ends.
    const arrive = () => {
      isGoing.current = false;
    };
    page.addEventListener('scroll', follow);
    for (const event of ['scrollend', 'wheel', 'pointerdown']) page.addEventListener(event, arrive);
    return () => {
      page.removeEventListener('scroll', follow);
      for (const event of ['scrollend', 'wheel', 'pointerdown']) page.removeEventListener(event, arrive);
    };
  }, []);

  function scrollTo(id: string) {
    const anchor = column.current?.querySelector<HTMLElement>(`[data-settings-anchor="${id}"]`);
    isGoing.current = true;
    column.current?.scrollTo({ top: anchor?.offsetTop, behavior: 'smooth' });
    // The next Tab leads to the section's first control, not through those of all sections before it.
    anchor?.focus({ preventScroll: true });
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: the column stays the same
  useEffect(() => {
    if (!state?.section) return;
    setActiveId(state.section);
    const timer = setTimeout(() => {
      // Who types already would lose the field under his hands.
      if (!document.activeElement?.closest('[data-settings-anchor]')) scrollTo(state.section);
    }, SCROLL_DELAY_MS);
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

/** The one that begins in the upper third; at the end of the page the last, which may never come up there. */
function findSectionInView(page: HTMLElement): string | undefined {
  const { scrollTop, clientHeight, scrollHeight } = page;
  const isAtEnd = scrollTop + clientHeight >= scrollHeight - 1;
  const sections = [...page.querySelectorAll<HTMLElement>('[data-settings-anchor]')];
  const inView = sections.findLast(({ offsetTop }) => isAtEnd || offsetTop <= scrollTop + clientHeight / 3);
  return (inView ?? sections[0])?.dataset.settingsAnchor;
}

/** The account has its own catalog: read when the page opens, and when somebody signs in. */
function useModelCatalog(): void {
  const isLoggedIn = useProjectStore((state) => state.accountLoggedIn);
  useEffect(() => {
    if (isLoggedIn) void useSettingsStore.getState().loadModels();
  }, [isLoggedIn]);
}
