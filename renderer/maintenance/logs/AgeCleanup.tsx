/*
 * Takes an age and a project scope, asks for a confirmation, and then deletes through
 * `cleanupSpans` of the memory store. The loading flag, the error and the last request in that
 * store are shared with the clean-up by project, so the card first works out whether they are its
 * own. A result goes up through `onCleaned`, while a failure is shown in the question, or on the
 * card once the question is closed.
 */
import { useState } from 'react';
import type { SpanCleanupResult } from '../../../bridge';
import { useTranslation } from '../../language';
import { useMemoryStore, useProjectStore } from '../../stores';
import { Button, FieldGroup, Select, Spinner } from '../../widgets';
import { CleanupFailure, LogQuestion } from './LogQuestion';

/**
 * Strings, because they serve as select values and as the end of translation keys such as `days7`;
 * `cleanUp` turns them into numbers. `as const` lets `Age` be the union of exactly these values.
 */
const SPAN_CLEANUP_AGES = ['1', '3', '7', '14', '30'] as const;
type Age = (typeof SPAN_CLEANUP_AGES)[number];

/** Old logs, of all projects or of one. Nothing is counted before: that would take as long as deleting. */
export function AgeCleanup({ onCleaned }: { onCleaned: (result: SpanCleanupResult) => void }) {
  const { t } = useTranslation();
  const { spanCleanupLoading, spanCleanupError, spanCleanupRequest, cleanupSpans } = useMemoryStore();
  const projects = useProjectStore((state) => state.projectList);
  const [days, setDays] = useState<Age>('7');
  // The empty string stands for all projects.
  const [projectId, setProjectId] = useState('');
  const [isAsking, setAsking] = useState(false);
  const text = (key: string, values?: Record<string, string>) =>
    t(`settings.memory.spans.timeCleanup.${key}`, values);
  // Only a request by age belongs to this card. While a clean-up by project runs, the controls
  // here are disabled too, but the button shows no spinner, and that clean-up's error isn't
  // repeated here.
  const isOwn = spanCleanupRequest?.mode === 'beforeDays';
  const isRunning = isOwn && spanCleanupLoading;
  const problem = isOwn ? spanCleanupError : null;
  const topic = projects.find(({ id }) => id === projectId)?.topic;

  // Runs while the question is still open, which shows the progress from the store.
  async function cleanUp(): Promise<void> {
    // For all projects the key is left out rather than sent empty. Age '7' with project 'p1' asks
    // for { mode: 'beforeDays', daysAgo: 7, projectId: 'p1' }; without a project, just the first
    // two.
    const scope = projectId ? { projectId } : {};
    const result = await cleanupSpans({ mode: 'beforeDays', daysAgo: Number(days), ...scope });
    // Without a result the question stays open, so that the failure appears in it and the user can
    // try again or cancel.
    if (!result) return;
    onCleaned(result);
    setAsking(false);
  }

  return (
    <section className="logs-card tl-card" aria-label={text('title')}>
      <h3>{text('title')}</h3>
      <div className="logs-fields">
        <FieldGroup label={text('daysLabel')}>
          <Select
            value={days}
            options={SPAN_CLEANUP_AGES.map((age) => ({
              value: age,
              label: t(`settings.memory.spans.days${age}`),
            }))}
            onChange={setDays}
            label={text('daysLabel')}
            disabled={spanCleanupLoading}
          />
        </FieldGroup>
        <FieldGroup label={text('projectScopeLabel')}>
          <Select
            value={projectId}
            options={[
              { value: '', label: text('allProjects') },
              ...projects.map((project) => ({ value: project.id, label: project.topic })),
            ]}
            onChange={setProjectId}
            label={text('projectScopeLabel')}
            disabled={spanCleanupLoading}
          />
        </FieldGroup>
      </div>
      <p>{text('hintNoEstimate')}</p>
      {problem && !isAsking && <CleanupFailure reason={problem} />}
      <footer>
        <Button size="large" disabled={spanCleanupLoading} onClick={() => setAsking(true)}>
          {isRunning && <Spinner />}
          {isRunning ? text('cleanupRunning') : text('action', { days })}
        </Button>
      </footer>
      {isAsking && (
        <LogQuestion
          title={text('title')}
          onClose={() => setAsking(false)}
          onConfirm={() => void cleanUp()}
          problem={problem}
        >
          {topic ? text('confirmSimpleWithProject', { days, topic }) : text('confirmSimple', { days })}
        </LogQuestion>
      )}
    </section>
  );
}
