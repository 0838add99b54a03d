/*
 * Shows one report with its text and sources, and can turn it into a project. The headline comes
 * from the summary in the list, while the text comes from the store's `selectedReport`, which may
 * arrive later. The import creates the project through the project store, opens it and then moves
 * to its overview page; a failure on the way ends in a toast and leaves the user here.
 */
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { messageOf } from '../../../../common/errors';
import { explainFeedError } from '../../../../common/feeds';
import type { DailyReportSummary, InspirationDailyReport } from '../../../../common/schedule';
import { useTranslation } from '../../../language';
import {
  formatDateTimeMinutes,
  formatDateYmd,
  projectRoutes,
  useProjectStore,
  useScheduledTaskStore,
} from '../../../stores';
import { Button, MarkdownView, Notice, useToastStore } from '../../../widgets';
import { openNewProject } from '../../createProject/submitCreateProject';
import { DailyReportSourcesPane } from './DailyReportSourcesPane';
import '../reading.css';

/** The open report. Its headline is there before its text. */
export function ReportPage({ summary }: { summary: DailyReportSummary }) {
  const { t } = useTranslation();
  const { selectedReport, reportError } = useScheduledTaskStore();
  // The store may still hold the report that was open before. Without the comparison of ids, its
  // text and sources would stand under the new headline, and the button would import the wrong
  // one.
  const report = selectedReport?.id === summary.id ? selectedReport : undefined;
  const { importReport, isImporting } = useReportImport();
  const facts = [
    formatDateTimeMinutes(summary.createdAt),
    t('inspiration.dailyReports.entryCount', { count: summary.entryCount }),
  ];

  return (
    <section className="report tl-card">
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a text that scrolls must be reached by keys */}
      <div className="report__text" tabIndex={0}>
        <header className="report__head">
          <div>
            <h2 className="reading-title">{titleWithoutDay(summary)}</h2>
            <p className="reading-facts tl-figures">{facts.join(' · ')}</p>
          </div>
          <Button
            tone="primary"
            size="large"
            disabled={!report?.contentMd.trim() || isImporting}
            onClick={() => report && importReport(report)}
          >
            {t(`inspiration.dailyReports.${isImporting ? 'importingProject' : 'importProject'}`)}
          </Button>
        </header>
        {reportError ? (
          <Notice tone="danger">{explainFeedError(reportError, t)}</Notice>
        ) : report?.contentMd.trim() ? (
          <MarkdownView className="reading" content={report.contentMd} />
        ) : report ? (
          <p className="reading-facts">{t('inspiration.entryDetail.noContent')}</p>
        ) : (
          <div className="report__waiting" role="status" aria-label={t('common.loading')}>
            <i />
            <i />
            <i />
          </div>
        )}
      </div>
      {report && <DailyReportSourcesPane sources={report.sources} />}
    </section>
  );
}

/** The line under the title gives the day. */
export function titleWithoutDay({ title, createdAt }: DailyReportSummary): string {
  const day = formatDateYmd(createdAt);
  // With D for the day, "D Morning news" becomes "Morning news". A title that is nothing but D
  // would leave an empty string, so the full title is kept, as it is when the title does not start
  // with the day.
  return (title.startsWith(day) && title.slice(day.length).trim()) || title;
}

/**
 * Keeps the import and its busy flag together; the button is disabled by the flag, which prevents
 * a second project from a double click.
 */
function useReportImport() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const [isImporting, setImporting] = useState(false);

  async function importReport({ title, contentMd }: InspirationDailyReport) {
    setImporting(true);
    try {
      // Takes the full title as the topic, with the day still in it, and the Markdown of the
      // report as the body.
      const project = await useProjectStore.getState().createProject({
        topic: title,
        projectType: 'general',
        topicMarkdownBody: contentMd,
        pipelineKind: 'video',
      });
      // Awaited before the route changes, so the overview page is not entered if this step fails.
      await openNewProject(project);
      navigate(projectRoutes.overview(project.id));
    } catch (error) {
      const message = messageOf(error, t('inspiration.dailyReports.importFailed'));
      useToastStore.getState().addToast({ message });
    } finally {
      // Runs after a failure too, so the button can be used for another try.
      setImporting(false);
    }
  }
  return { importReport, isImporting };
}
