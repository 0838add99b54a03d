/*
 * Puts the thread list and the chosen talk side by side and loads what they need on mount. The
 * refresh made here serves both the list's button and the retry after a failure.
 */
import { useEffect } from 'react';
import { useTranslation } from '../../language';
import { useMemoryStore } from '../../stores';
import { Button, Notice } from '../../widgets';
import { RawSqlDrawer } from './RawSqlDrawer';
import { TalkView } from './TalkView';
import { ThreadList } from './ThreadList';
import './TalksView.css';

/** All talks that the agents remember, beside the one that is read again; under both the database itself. */
export function TalksView() {
  const { t } = useTranslation();
  const { error, sessionThreads, sessionThreadsLoading, showRawSql } = useMemoryStore();
  const { loadAll, loadSessionThreads, loadDiagnosticInfo } = useMemoryStore();
  const refresh = async () => {
    // The loads run side by side, and the promise settles for the list, which shows a spinner
    // until then.
    await Promise.all([loadAll(), loadSessionThreads(), loadDiagnosticInfo()]);
  };
  useEffect(() => {
    void loadSessionThreads();
    void loadDiagnosticInfo();
  }, [loadSessionThreads, loadDiagnosticInfo]);

  // The failure takes the whole view only when there are no threads to show and none on their way.
  if (error && sessionThreads.length === 0 && !sessionThreadsLoading) {
    return (
      <div className="talks-failure">
        <Notice tone="danger">
          <span>{error}</span>
        </Notice>
        <Button onClick={() => void refresh()}>{t('common.retry')}</Button>
      </div>
    );
  }
  return (
    <>
      <section className="session-viewer tl-card">
        <ThreadList onRefresh={refresh} />
        <TalkView />
      </section>
      {showRawSql && <RawSqlDrawer />}
    </>
  );
}
