/*
 * Puts the schedules and the archive of reports beside the open report. Nearly all data lives in
 * the scheduled task store: the view starts both loads on mount, `Archive` asks the store to load,
 * mark or delete a report, and the change comes back through the store to both components. Local
 * state covers only what is being edited, confirmed or refused. What fills the right side is
 * decided in order: the open report, a hint to pick one, the loading text, then the empty state
 * with any error.
 */
import { Newspaper, Plus, Trash2 } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { explainFeedError } from '../../../../common/feeds';
import {
  type DailyReportSummary,
  DEFAULT_SUMMARY_CONFIG,
  type ScheduledTask,
} from '../../../../common/schedule';
import { useTranslation } from '../../../language';
import { formatDateYmd, useScheduledTaskStore, useTaskRuns } from '../../../stores';
import { Button, DeleteDialog, EmptyState, IconButton } from '../../../widgets';
import { UnreadDot } from '../articles/InspirationEntryCard';
import { useRowKeys } from '../useRowKeys';
import { ReportPage, titleWithoutDay } from './ReportPage';
import { ScheduleCard } from './ScheduleCard';
import { ScheduledSummaryTaskDialog } from './ScheduledSummaryTaskDialog';
import './DailyReportsView.css';

/** The schedules of the daily reports, the reports they have written, and the open one. */
export function DailyReportsView() {
  const { t } = useTranslation();
  const { tasks, reports, reportsLoading, selectedReportId, selectedReport, error, loadTasks, loadReports } =
    useScheduledTaskStore();
  // The store also holds tasks of other types. The memo keeps the same array between renders until
  // `tasks` changes, which matters as it is passed to a hook below.
  const summaryTasks = useMemo(() => tasks.filter(({ type }) => type === 'inspiration-summary'), [tasks]);
  // Undefined means no dialog, 'new' a dialog for a fresh schedule, and a task the dialog that
  // edits it.
  const [edited, setEdited] = useState<ScheduledTask | 'new'>();
  useTaskRuns(summaryTasks);
  // The two loads are independent, so neither waits for the other.
  useEffect(() => {
    void loadReports();
    void loadTasks();
  }, [loadReports, loadTasks]);

  // An old one may have left the list.
  const open = reports.find(({ id }) => id === selectedReportId) ?? selectedReport;
  const newSchedule = (
    <Button tone="quiet" onClick={() => setEdited('new')}>
      <Plus size={16} />
      {t('inspiration.dailyReports.createSchedule')}
    </Button>
  );
  return (
    <div className="reports">
      <div className="reports__lists">
        <header className="reports__head">
          <h2>{t('inspiration.dailyReports.scheduleSection')}</h2>
          {newSchedule}
        </header>
        {summaryTasks.length === 0 && (
          <p className="reports__none">{t('inspiration.dailyReports.noSchedule')}</p>
        )}
        <ul className="schedule-list">
          {summaryTasks.map((task) => (
            <ScheduleCard key={task.id} task={task} onEdit={() => setEdited(task)} />
          ))}
        </ul>
        {reports.length > 0 && <Archive reports={reports} selectedId={open?.id} />}
      </div>
      {open ? (
        <ReportPage key={open.id} summary={open} />
      ) : reports.length > 0 ? (
        <EmptyState icon={<Newspaper />} title={t('inspiration.dailyReports.selectHint')} />
      ) : reportsLoading ? (
        <EmptyState title={t('common.loading')} />
      ) : (
        <EmptyState
          icon={<Newspaper />}
          title={t('inspiration.dailyReports.empty')}
          text={error && explainFeedError(error, t)}
          action={
            summaryTasks.length === 0 && (
              <Button tone="primary" size="large" onClick={() => setEdited('new')}>
                {t('inspiration.dailyReports.createSchedule')}
              </Button>
            )
          }
        />
      )}
      {edited && (
        <ScheduledSummaryTaskDialog
          task={edited === 'new' ? undefined : edited}
          defaultPrompt={t('inspiration.dailyReports.prompt')}
          defaultConfig={DEFAULT_SUMMARY_CONFIG}
          onClose={() => setEdited(undefined)}
          onSaved={() => setEdited(undefined)}
        />
      )}
    </div>
  );
}

/**
 * The list of written reports, with keyboard movement between rows, deletion and the loading of
 * older ones.
 */
function Archive({ reports, selectedId }: { reports: DailyReportSummary[]; selectedId?: string }) {
  const { t } = useTranslation();
  const { hasOlderReports, reportsLoading, loadOlderReports } = useScheduledTaskStore();
  const { stop, keys } = useRowKeys();
  const [deleted, setDeleted] = useState<DailyReportSummary>();
  // Keeps the id with the text, so the refusal appears in the row it concerns and not over the
  // whole list.
  const [refused, setRefused] = useState<{ id: string; text: string }>();
  const section = t('inspiration.dailyReports.archiveSection');
  // The row that the Tab key reaches. The remembered stop counts only while its row is listed:
  // once report B is deleted, the stop passes to the open report, or to the first row if none is
  // open.
  const stopAt = reports.some(({ id }) => id === stop) ? stop : (selectedId ?? reports[0]?.id);

  async function openReport(id: string) {
    // The actions are taken from the store at the time of the click, since this component only
    // needs to call them and not to render by them.
    const { loadReport, markReportRead } = useScheduledTaskStore.getState();
    const report = await loadReport(id);
    // Marks a report only after it was loaded. If none came back, `report?.readAt` is undefined,
    // which is not null, so a failed load leaves the row unread. A report that was read before is
    // not marked again.
    if (report?.readAt === null) await markReportRead(id);
  }

  async function deleteReport(id: string) {
    // Removes the message of an earlier attempt, so a retry does not run beneath an old refusal.
    setRefused(undefined);
    const store = useScheduledTaskStore;
    // The state is fetched again after the await, because a snapshot taken before the call would
    // still hold the error from before the deletion.
    if (!(await store.getState().deleteReport(id)))
      setRefused({ id, text: explainFeedError(store.getState().error ?? '', t) });
  }

  return (
    <>
      <header className="reports__head">
        <h2>{section}</h2>
      </header>
      <ul className="report-rows" aria-label={section} {...keys}>
        {reports.map((report) => {
          const { id, createdAt, entryCount, readAt } = report;
          // Both buttons of a row share this value, so Tab goes from the report to its delete
          // button and then leaves the list instead of passing through every row.
          const tabIndex = id === stopAt ? 0 : -1;
          const count = t('inspiration.dailyReports.entryCount', { count: entryCount });
          return (
            <li key={id} className="report-row" data-unread={readAt === null || undefined}>
              <button
                type="button"
                data-row={id}
                tabIndex={tabIndex}
                aria-current={id === selectedId || undefined}
                onClick={() => openReport(id)}
              >
                {readAt === null && <UnreadDot />}
                <h3 className="tl-one-line">{titleWithoutDay(report)}</h3>
                <p className="tl-figures">
                  {formatDateYmd(createdAt)} · {count}
                </p>
              </button>
              <IconButton
                label={t('common.delete')}
                aria-label={`${t('common.delete')} ${report.title}`}
                tabIndex={tabIndex}
                onClick={() => setDeleted(report)}
              >
                <Trash2 size={16} />
              </IconButton>
              {refused?.id === id && (
                <p className="report-row__error" role="alert">
                  {refused.text}
                </p>
              )}
            </li>
          );
        })}
      </ul>
      {hasOlderReports && (
        <Button className="reports__older" disabled={reportsLoading} onClick={() => void loadOlderReports()}>
          {t('inspiration.loadMore')}
        </Button>
      )}
      {deleted && (
        <DeleteDialog
          title={deleted.title}
          onClose={() => setDeleted(undefined)}
          onDelete={() => void deleteReport(deleted.id)}
        >
          {t('inspiration.dailyReports.deleteConfirmMessage')}
        </DeleteDialog>
      )}
    </>
  );
}
