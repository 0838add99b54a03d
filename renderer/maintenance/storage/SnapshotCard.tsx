/*
 * Shows how much room workflow snapshots take, split by workflow, and deletes those of a chosen
 * scope. The scope picks its figures from the breakdown, and from them follow the estimate, the
 * request and the question. A press on the button stores request and question together, and the
 * dialog shows the one and sends the other. The store runs the clean-up and reports loading and
 * errors.
 */
import { useState } from 'react';
import type { StorageBreakdown, WorkflowSnapshotCleanupRequest } from '../../../bridge';
import { useTranslation } from '../../language';
import { formatFileSize, useMemoryStore } from '../../stores';
import { Select } from '../../widgets';
import { CleanupDialog } from '../CleanupDialog';
import { CleanupButton, CleanupCard, StorageBar } from './CleanupCard';

type Scope = WorkflowSnapshotCleanupRequest['scope'];

/**
 * The order here is the order of the choices in the list. Each label is the key of a text, not the
 * text itself.
 */
const SCOPES: readonly [scope: Scope, label: string][] = [
  ['olderThan', 'scopeOlderThan30'],
  ['unlinked', 'scopeUnlinked'],
  ['project', 'scopeProject'],
  ['all', 'scopeAll'],
];
/**
 * Keyed by scope, so the compiler demands a question for each kind of clean-up.
 */
const QUESTIONS: Record<Scope, string> = {
  olderThan: 'cleanupOlderConfirm',
  unlinked: 'cleanupUnlinkedConfirm',
  project: 'cleanupProjectConfirm',
  all: 'cleanupAllConfirm',
};
/**
 * Goes into both the request and the question. The label key scopeOlderThan30 names the same
 * number, and the stale figures arrive already counted, so a change here does not reach either of
 * them.
 */
const OLD_DAYS = 30;

/** The stored states of workflow runs. */
export function SnapshotCard({ breakdown }: { breakdown: StorageBreakdown }) {
  const { t, language } = useTranslation();
  const { workflowSnapshotCleanupLoading: isRunning, workflowSnapshotCleanupError } = useMemoryStore();
  const { storageBreakdownLoading, cleanupWorkflowSnapshots } = useMemoryStore();
  const [scope, setScope] = useState<Scope>('olderThan');
  // Holds what was picked, which may since have left the list. The project in force is derived
  // from it below, and the request uses that one.
  const [chosenProject, setChosenProject] = useState('');
  // As they were at the press: new figures may come while the question is open.
  const [asked, setAsked] = useState<{ request: WorkflowSnapshotCleanupRequest; question: string }>();
  const text = (key: string, values?: Record<string, string | number>) =>
    t(`settings.memory.storage.workflowSnapshots.${key}`, values);
  const stats = breakdown.workflowSnapshots;
  const { topProjects, topWorkflows, unlinkedBytes, totalBytes, totalCount, hasSnapshots } = stats;

  // One that was cleaned up is in the list no more.
  const project = topProjects.find(({ projectId }) => projectId === chosenProject) ?? topProjects[0];
  // A project without an entry among the assets is named by the first 8 characters of its id.
  const nameOf = (id: string) =>
    breakdown.projectAssets.find(({ projectId }) => projectId === id)?.topic ?? id.slice(0, 8);
  // All four estimates are built and the scope picks one. Without any project the third is zero,
  // which hides the estimate and disables the button, so no request without a project id can be
  // sent from here.
  const estimate = {
    olderThan: { count: stats.staleCount, sizeBytes: stats.staleBytes },
    unlinked: { count: stats.unlinkedCount, sizeBytes: stats.unlinkedBytes },
    project: project ?? { count: 0, sizeBytes: 0 },
    all: { count: totalCount, sizeBytes: totalBytes },
  }[scope];
  // Formatted once, so the estimate beside the button and the question in the dialog give the same
  // figures.
  const amount = {
    count: estimate.count.toLocaleString(language),
    size: formatFileSize(estimate.sizeBytes),
  };
  // Spreading false adds nothing, so each extra field goes only with its own scope: olderThan
  // sends 30 days, project sends an id, and unlinked and all send the scope alone.
  const request: WorkflowSnapshotCleanupRequest = {
    scope,
    ...(scope === 'olderThan' && { olderThanDays: OLD_DAYS }),
    ...(scope === 'project' && { projectId: project?.projectId }),
  };

  // Made anew at each render from the current figures; the press keeps the wording of that moment
  // with the request it describes.
  const question = text(QUESTIONS[scope], {
    ...amount,
    days: OLD_DAYS,
    project: project ? nameOf(project.projectId) : '',
  });

  return (
    <CleanupCard
      title={text('title')}
      summary={
        hasSnapshots
          ? text('summary', { count: totalCount.toLocaleString(language), size: formatFileSize(totalBytes) })
          : ''
      }
      isBusy={isRunning}
      error={workflowSnapshotCleanupError}
      note={text(stats.estimated ? 'estimatedNote' : 'description')}
      actions={
        hasSnapshots && (
          <>
            <Select
              value={scope}
              options={SCOPES.map(([value, label]) => ({ value, label: text(label) }))}
              onChange={setScope}
              label={text('cleanupScope')}
              disabled={isRunning}
            />
            {scope === 'project' && (
              <Select
                value={project?.projectId}
                options={topProjects.map(({ projectId, count }) => ({
                  value: projectId,
                  label: `${nameOf(projectId)} (${count.toLocaleString(language)})`,
                }))}
                onChange={setChosenProject}
                label={text('scopeProject')}
                disabled={isRunning}
              />
            )}
            {estimate.count > 0 && <span>{text('cleanupEstimate', amount)}</span>}
            <CleanupButton
              label={text('cleanup')}
              runningLabel={text('cleanupRunning')}
              isRunning={isRunning}
              disabled={storageBreakdownLoading || estimate.count === 0}
              onClick={() => setAsked({ request, question })}
            />
          </>
        )
      }
    >
      <StorageBar
        items={[
          ...topWorkflows.map(({ workflowName, sizeBytes }) => ({
            id: workflowName,
            label: workflowName,
            sizeBytes,
          })),
          { id: '', label: text('unlinked'), sizeBytes: unlinkedBytes },
        ]}
        total={totalBytes}
        empty={text('none')}
      />
      {asked && (
        <CleanupDialog
          action={text('cleanup')}
          onClose={() => setAsked(undefined)}
          onConfirm={() => void cleanupWorkflowSnapshots(asked.request)}
        >
          <p className="tl-dialog__text">{asked.question}</p>
        </CleanupDialog>
      )}
    </CleanupCard>
  );
}
