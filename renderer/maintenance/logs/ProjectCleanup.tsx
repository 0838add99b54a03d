/*
 * Lists projects with the number and size of their logs, and deletes all logs of the one that is
 * picked. It goes in steps: a press loads the breakdown, a row's button sets `asked`, the question
 * confirms, and `cleanupSpans` deletes. The breakdown, the errors and the running request are in
 * the memory store, shared with the clean-up by age; only what was wanted and asked is local.
 */
import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { SpanCleanupResult, SpanProjectBreakdown } from '../../../bridge';
import { useTranslation } from '../../language';
import { formatFileSize, useMemoryStore } from '../../stores';
import { Button, Notice, RowsInSight, Waiting } from '../../widgets';
import { CleanupFailure, LogQuestion } from './LogQuestion';

/**
 * How many projects the folded list shows. With 8 projects it has 5 rows and a button that offers
 * 3 more; with 5 or fewer there is no button.
 */
const SPAN_PROJECTS_COMPACT_COUNT = 5;

/** All logs of one project. How many each has is counted only on demand. */
export function ProjectCleanup({ onCleaned }: { onCleaned: (result: SpanCleanupResult) => void }) {
  const { t, language } = useTranslation();
  const { spanProjectBreakdown, spanProjectBreakdownLoading, spanProjectBreakdownError } = useMemoryStore();
  const { spanProjectsExpanded, spanCleanupLoading, spanCleanupError, spanCleanupRequest } = useMemoryStore();
  const { loadSpanProjectBreakdown, setSpanProjectsExpanded, cleanupSpans } = useMemoryStore();
  // Local, so it starts as false whenever the card is mounted anew. The card then shows the load
  // hint again, even if the store still has a breakdown.
  const [isWanted, setWanted] = useState(false);
  // The row as it was when pressed, not just its id: the question keeps its topic, count and size
  // even if the breakdown changes beneath it.
  const [asked, setAsked] = useState<SpanProjectBreakdown['projects'][number]>();
  const text = (key: string, values?: Record<string, string | number>) =>
    t(`settings.memory.spans.projectCleanup.${key}`, values);
  const projects = spanProjectBreakdown?.projects ?? [];
  // Cuts without sorting, so the folded list has the first projects in the order of the breakdown.
  const shown = spanProjectsExpanded ? projects : projects.slice(0, SPAN_PROJECTS_COMPACT_COUNT);

  // The project of the last request, if that was a clean-up by project. A failure is told in the
  // question only for the same project: after one for 'a', the question for 'b' opens without it.
  // With no question open, it stands below the list.
  const tried = spanCleanupRequest?.mode === 'projectAll' ? spanCleanupRequest.projectId : undefined;

  // Serves the first press and the retry after an error alike.
  function load(): void {
    setWanted(true);
    void loadSpanProjectBreakdown();
  }

  async function cleanUp(projectId: string): Promise<void> {
    const result = await cleanupSpans({ mode: 'projectAll', projectId });
    // No result leaves `asked` set, so the question stays open for the failure and another try. On
    // success the result is handed up first, then the question closes.
    if (!result) return;
    onCleaned(result);
    setAsked(undefined);
  }

  // The waiting text and the text for no projects need an empty list, so a reload with rows at
  // hand keeps them in sight. An error notice may stand above such rows.
  return (
    <section className="logs-card tl-card" aria-label={text('title')}>
      <h3>{text('title')}</h3>
      {!isWanted && (
        <>
          <p>{text('loadHint')}</p>
          <footer>
            <Button size="large" onClick={load}>
              {text('loadAction')}
            </Button>
          </footer>
        </>
      )}
      {isWanted && spanProjectBreakdownError && (
        <Notice tone="danger">
          <span>
            {t('settings.memory.spans.errors.breakdown')}: {spanProjectBreakdownError}
          </span>
          <Button onClick={load}>{t('settings.memory.spans.errors.retry')}</Button>
        </Notice>
      )}
      {isWanted && spanProjectBreakdownLoading && projects.length === 0 && (
        <Waiting>{t('settings.memory.spans.loading')}</Waiting>
      )}
      {isWanted && !spanProjectBreakdownLoading && !spanProjectBreakdownError && projects.length === 0 && (
        <p>{text('none')}</p>
      )}
      {isWanted && shown.length > 0 && (
        <div className="logs-projects">
          <RowsInSight rows={shown} keyOf={({ projectId }) => projectId} height={36}>
            {(project) => (
              <div className="logs-project">
                <span className="tl-one-line" title={project.topic}>
                  {project.topic}
                </span>
                <span className="tl-figures">
                  {project.count.toLocaleString(language)} · {formatFileSize(project.sizeBytes)}
                </span>
                <Button tone="quiet" disabled={spanCleanupLoading} onClick={() => setAsked(project)}>
                  <Trash2 size={14} />
                  {text('clearProject')}
                </Button>
              </div>
            )}
          </RowsInSight>
        </div>
      )}
      {isWanted && projects.length > SPAN_PROJECTS_COMPACT_COUNT && (
        <Button tone="quiet" onClick={() => setSpanProjectsExpanded(!spanProjectsExpanded)}>
          {spanProjectsExpanded
            ? text('showLess')
            : text('showMore', { count: projects.length - SPAN_PROJECTS_COMPACT_COUNT })}
        </Button>
      )}
      {tried && spanCleanupError && !asked && <CleanupFailure reason={spanCleanupError} />}
      {asked && (
        <LogQuestion
          title={text('clearProject')}
          onClose={() => setAsked(undefined)}
          onConfirm={() => void cleanUp(asked.projectId)}
          problem={tried === asked.projectId ? spanCleanupError : null}
        >
          {text('confirm', {
            topic: asked.topic,
            count: asked.count.toLocaleString(language),
            size: formatFileSize(asked.sizeBytes),
          })}
        </LogQuestion>
      )}
    </section>
  );
}
