/*
 * Shows a page whose list of tabs picks the one view mounted beside it. The choice is kept as an
 * id in the project store, not in the component. A click writes the new id there through
 * leavePage, and the render that follows looks it up in the tab table to find the view.
 */
import type { ComponentType } from 'react';
import { useNavigate } from 'react-router';
import { RoomButton } from '../frame';
import { useTranslation } from '../language';
import { DataStorageView, MediaTasksView, ScheduledTasksView } from '../maintenance';
import { useProjectStore } from '../stores';
import {
  CentredPage,
  DatabaseIcon,
  joinClassNames,
  leavePage,
  ScheduleClockIcon,
  TableGridIcon,
  UserIcon,
} from '../widgets';
import { PersonaPanel } from './personas/PersonaPanel';
import './SettingsPanel.css';

interface MemoryTab {
  id: string;
  labelKey: string;
  Icon: ComponentType;
  /** Absent while the tab is one of the closed rooms. */
  View?: ComponentType;
  /** A table. The others are columns of text in the same page, so that the list of tabs stays where it is. */
  isWide?: boolean;
}

/**
 * The array order is the order of the list, and the first entry is also the fallback tab. The ids
 * are what the store holds, so renaming one here makes a stored choice miss.
 */
const MEMORY_TABS: MemoryTab[] = [
  {
    id: 'mediaTasks',
    labelKey: 'settings.memory.tabMediaTasks',
    Icon: TableGridIcon,
    View: MediaTasksView,
    isWide: true,
  },
  {
    id: 'scheduledTasks',
    labelKey: 'settings.memory.tabScheduledTasks',
    Icon: ScheduleClockIcon,
    View: ScheduledTasksView,
  },
  {
    id: 'dataStorage',
    labelKey: 'settings.memory.navLabel',
    Icon: DatabaseIcon,
    View: DataStorageView,
    isWide: true,
  },
  { id: 'persona', labelKey: 'persona.manage', Icon: UserIcon, View: PersonaPanel },
];

/** What the studio keeps beside the projects, a tab each. */
export function MemoryPanel() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const wanted = useProjectStore((state) => state.memoryActiveTab);
  const setTab = useProjectStore((state) => state.setMemoryActiveTab);
  // An id that matches no entry shows the media tasks; the store keeps the unmatched id until a
  // tab is clicked.
  const tab = MEMORY_TABS.find(({ id }) => id === wanted) ?? MEMORY_TABS[0];

  // Clicks are compared with the tab on show, not with the stored id, so clicking the current
  // entry never goes through leavePage.
  return (
    <CentredPage
      title={t('settings.memory.title')}
      onBack={() => leavePage(() => navigate('/'))}
      isWide
      navLabel={t('settings.memory.tabs')}
      nav={MEMORY_TABS.map(({ id, labelKey, Icon }) => (
        <RoomButton
          key={id}
          label={t(labelKey)}
          showsLabel
          className="centred-page__entry"
          aria-current={id === tab?.id || undefined}
          onClick={() => id !== tab?.id && leavePage(() => setTab(id))}
        >
          <Icon />
          {t(labelKey)}
        </RoomButton>
      ))}
    >
      {tab && <h2 className="tl-visually-hidden">{t(tab.labelKey)}</h2>}
      <section className={joinClassNames('settings-section', !tab?.isWide && 'settings-section--text')}>
        {tab?.View && <tab.View />}
      </section>
    </CentredPage>
  );
}
