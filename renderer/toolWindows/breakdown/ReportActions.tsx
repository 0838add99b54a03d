/*
 * Shows what can be done with a finished report: copy its text, export it as a Word document, or
 * save it to a task. The text, frame addresses and save state come from the run store, while the
 * export itself belongs to the tool store. Export and save both go through one helper, which turns
 * a rejection into the alert below the buttons. Once the store holds a savedImportTaskId, a status
 * line replaces the save button; with neither that nor a sessionId, nothing stands there.
 */
import { Check, Copy, Download } from 'lucide-react';
import { useState } from 'react';
import { messageOf } from '../../../common/errors';
import { useTranslation } from '../../language';
import { useVideoVudeziToolStore, useVudeziRunStore } from '../../stores';
import { Button, Spinner, useCopied } from '../../widgets';
import { ToolPath } from '../frame';

/** What can be done with a report. */
export function ReportActions() {
  const { t } = useTranslation();
  const { reportMarkdown, hookFrameUrls, sessionId, savedImportTaskId, hasBrief, saveToTask } =
    useVudeziRunStore();
  const { isCopied, copy } = useCopied(reportMarkdown);
  const [isExporting, setExporting] = useState(false);
  const [exportedTo, setExportedTo] = useState('');
  const [problem, setProblem] = useState('');

  // The old problem is cleared first, so a retry that succeeds leaves no stale alert. A rejection
  // of `work` ends here as text, so callers can go on after the await.
  async function attempt(work: () => Promise<unknown>, fallback: string): Promise<void> {
    setProblem('');
    await work().catch((reason) => setProblem(messageOf(reason, fallback)));
  }

  async function exportWord(): Promise<void> {
    setExporting(true);
    await attempt(async () => {
      const { saveReportDocx } = useVideoVudeziToolStore.getState();
      // A falsy path changes nothing, so the path of an earlier export stays on show.
      const path = await saveReportDocx(reportMarkdown, [...hookFrameUrls]);
      if (path) setExportedTo(path);
    }, t('vudezi.exportFailed'));
    // Reached after a failure too, because `attempt` has caught it; otherwise the button would
    // stay disabled.
    setExporting(false);
  }

  return (
    <>
      <Button onClick={() => void copy()}>
        {isCopied ? <Check size={16} /> : <Copy size={16} />}
        {t(isCopied ? 'vudezi.copied' : 'vudezi.copy')}
      </Button>
      <Button disabled={isExporting} onClick={() => void exportWord()}>
        {isExporting ? <Spinner /> : <Download size={16} />}
        {t('vudezi.exportWord')}
      </Button>
      {exportedTo && <ToolPath path={exportedTo} />}
      {problem && (
        <span className="breakdown-problem" role="alert">
          {problem}
        </span>
      )}
      {savedImportTaskId ? (
        <span className="breakdown-saved" role="status">
          {t(hasBrief ? 'vudezi.saveToTaskDone' : 'vudezi.saveToTaskDoneWithoutBrief')}
        </span>
      ) : (
        sessionId && (
          <Button
            tone="primary"
            size="main"
            onClick={() => void attempt(saveToTask, t('vudezi.saveToTaskFailed'))}
          >
            {t('vudezi.saveToTask')}
          </Button>
        )
      )}
    </>
  );
}
