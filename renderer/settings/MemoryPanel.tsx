import { X } from 'lucide-react';
import type { ComponentType } from 'react';
import { useNavigate } from 'react-router';
import { RoomButton } from '../frame';
import { useTranslation } from '../language';
import { isRoomClosed, useProjectStore } from '../stores';
import { DatabaseIcon, IconButton, ScheduleClockIcon, TableGridIcon, UserIcon } from '../widgets';
import { PersonaPanel } from './personas/PersonaPanel';
import './SettingsPanel.css';

interface MemoryTab {
  id: string;
  labelKey: string;
  Icon: ComponentType;
  /** Absent while the tab is one of the closed rooms. */
  View?: ComponentType;
}

const MEMORY_TABS: MemoryTab[] = [
  { id: 'mediaTasks', labelKey: 'settings.memory.tabMediaTasks', Icon: TableGridIcon },
  { id: 'scheduledTasks', labelKey: 'settings.memory.tabScheduledTasks', Icon: ScheduleClockIcon },
  { id: 'dataStorage', labelKey: 'settings.memory.navLabel', Icon: DatabaseIcon },
  { id: 'persona', labelKey: 'persona.manage', Icon: UserIcon, View: PersonaPanel },
];

/** What the studio keeps beside the projects, a tab each. */
export function MemoryPanel() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const wanted = useProjectStore((state) => state.memoryActiveTab);
  const setTab = useProjectStore((state) => state.setMemoryActiveTab);
  const open = MEMORY_TABS.filter(({ id }) => !isRoomClosed(id));
  const tab = open.find(({ id }) => id === wanted) ?? open[0];

  return (
    <div className="settings-panel">
      <header className="settings-panel__head">
        <h1>
          <DatabaseIcon />
          {t('settings.memory.title')}
        </h1>
        <IconButton label={t('common.close')} onClick={() => navigate('/')}>
          <X size={16} />
        </IconButton>
      </header>
      <div className="settings-panel__body">
        <nav className="settings-panel__nav" aria-label={t('settings.memory.tabs')}>
          {MEMORY_TABS.map(({ id, labelKey, Icon }) => (
            <RoomButton
              key={id}
              room={id}
              label={t(labelKey)}
              showsLabel
              aria-current={id === tab?.id || undefined}
              onClick={() => setTab(id)}
            >
              <Icon />
              {t(labelKey)}
            </RoomButton>
          ))}
        </nav>
        <div className="settings-panel__page">
          <div className="settings-panel__column">
            <section className="settings-panel__section">{tab?.View && <tab.View />}</section>
          </div>
        </div>
      </div>
    </div>
  );
}
