/*
 * Switches between three maintenance pages and keeps the open tab in local state. A press inside
 * the storage page comes back through `open`, which turns to another tab here or sets a tab in the
 * project store. The scan line beside the tabs takes no props: it reads the memory store itself,
 * and is drawn only while the storage tab is open.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from '../language';
import { formatClockTime, useMemoryStore, useProjectStore } from '../stores';
import { Button, RefreshIcon, Spinner, Tabs } from '../widgets';
import { LogsView } from './logs/LogsView';
import { StorageView } from './storage/StorageView';
import { TalksView } from './talks/TalksView';
import './DataStorageView.css';

type Tab = 'storage' | 'db' | 'spans';

/** What the studio keeps on the disk: how much it is, the agents' talks, and the logs of their calls. */
export function DataStorageView() {
  const { t } = useTranslation();
  const [tab, setTab] = useState<Tab>('storage');
  // Handed to `LogsView`, which scrolls to its clean-up cards when this is true.
  const [showsCleanup, setShowsCleanup] = useState(false);
  const loadAll = useMemoryStore((state) => state.loadAll);
  // `void` makes the effect return undefined; React would take a returned promise for a clean-up
  // function.
  useEffect(() => void loadAll(), [loadAll]);

  // The storage page's names differ from the tab values: 'threads' opens 'db' and 'spans' opens
  // 'spans', while 'mediaTasks' leaves this component's tab alone.
  function open(target: 'threads' | 'spans' | 'mediaTasks'): void {
    if (target === 'mediaTasks') useProjectStore.getState().setMemoryActiveTab('mediaTasks');
    else setTab(target === 'threads' ? 'db' : 'spans');
    // Set together with the tab, so `LogsView` mounts with the flag already true and scrolls on
    // its first effect.
    setShowsCleanup(target === 'spans');
  }

  return (
    <>
      <div className="memory-bar">
        <Tabs
          value={tab}
          onChange={(next) => {
            setTab(next);
            // A tab chosen by hand drops the earlier wish to see the clean-up cards. Otherwise
            // going back to 'spans' later would mount `LogsView` with the flag still set and
            // scroll down again.
            setShowsCleanup(false);
          }}
          label={t('settings.memory.title')}
          tabs={[
            { value: 'storage', label: t('settings.memory.storage.title') },
            { value: 'db', label: t('settings.memory.databaseInfo') },
            { value: 'spans', label: t('settings.memory.spans.title') },
          ]}
        />
        {tab === 'storage' && <ScanLine />}
      </div>
      {tab === 'storage' && <StorageView onOpen={open} />}
      {tab === 'db' && <TalksView />}
      {tab === 'spans' && <LogsView showsCleanup={showsCleanup} />}
    </>
  );
}

/** Of which folder the figures are, from when, and a press for new ones. */
function ScanLine() {
  const { t } = useTranslation();
  // The figures of an earlier scan stay while a new one runs. After a failed scan the error takes
  // the place of the scan time, so old figures don't pass for new ones.
  const { storageBreakdown, storageBreakdownLoading, storageBreakdownError } = useMemoryStore();
  const { orphanDataLoading, workflowSnapshotCleanupLoading } = useMemoryStore();
  const { loadStorageBreakdown, loadOrphanDataStats } = useMemoryStore();
  // Any of the three keeps the button disabled and busy, so a new scan can't be started from here
  // in the middle of one or of a snapshot clean-up.
  const isScanning = storageBreakdownLoading || orphanDataLoading || workflowSnapshotCleanupLoading;
  return (
    <>
      {storageBreakdown && (
        <>
          <span className="tl-one-line" title={storageBreakdown.appDir}>
            {storageBreakdown.appDir}
          </span>
          {storageBreakdownError && !isScanning ? (
            <span className="memory-bar__failure tl-one-line" role="alert" title={storageBreakdownError}>
              {storageBreakdownError}
            </span>
          ) : (
            <span className="memory-bar__time tl-figures">
              {t('settings.memory.storage.scannedAt', { time: formatClockTime(storageBreakdown.scannedAt) })}
            </span>
          )}
        </>
      )}
      <Button
        disabled={isScanning}
        aria-busy={isScanning || undefined}
        onClick={() => {
          // Both loads start side by side and nothing waits for them here; the loading flags in
          // the store free the button again.
          void loadStorageBreakdown({ force: true });
          void loadOrphanDataStats({ force: true });
        }}
      >
        {isScanning ? <Spinner /> : <RefreshIcon />}
        {t(isScanning ? 'settings.memory.storage.scanning' : 'settings.memory.storage.refresh')}
      </Button>
    </>
  );
}
