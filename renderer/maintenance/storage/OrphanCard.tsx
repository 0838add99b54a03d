/*
 * Shows what deleted projects have left in storage and removes it once a question is confirmed.
 * The figures, the loading flags and the errors come from the shared store; only whether the
 * question is open is kept here. Without figures a placeholder or a failure card with a retry
 * takes the place of the whole card. The button merely opens the dialog, and confirming there
 * starts the clean-up.
 */
import { useState } from 'react';
import { useTranslation } from '../../language';
import { formatFileSize, useMemoryStore } from '../../stores';
import { CleanupDialog } from '../CleanupDialog';
import { shortKey } from '../talks/threadTitles';
import { CleanupButton, CleanupCard } from './CleanupCard';
import { CardPlaceholder, FailedCard } from './places';

/**
 * Each pair holds the key of a text and the field of the figures it labels, in the order shown.
 * The two can differ: agentThreads labels memoryThreads. The const assertion keeps the fields as
 * literals, so reading them from the figures is type-checked.
 */
const COUNTS = [
  ['projects', 'projectCount'],
  ['chatSessions', 'chatSessions'],
  ['chatMessages', 'chatMessages'],
  ['agentThreads', 'memoryThreads'],
  ['agentMessages', 'memoryMessages'],
  ['observationalMemory', 'observationalMemory'],
  ['detachedOm', 'detachedObservationalMemory'],
  ['workflowRuns', 'workflowRuns'],
  ['workflowSnapshots', 'workflowSnapshots'],
] as const;

/** What projects that are gone have left behind. */
export function OrphanCard() {
  const { t, language } = useTranslation();
  const { orphanDataStats: stats, orphanDataLoading, orphanDataError } = useMemoryStore();
  const { orphanCleanupLoading, orphanCleanupError, loadOrphanDataStats, cleanupOrphanData } =
    useMemoryStore();
  const [isAsking, setAsking] = useState(false);
  const text = (key: string, values?: Record<string, string | number>) =>
    t(`settings.memory.storage.orphan.${key}`, values);
  // The failure card needs an error and no loading, so a retry brings back the placeholder. Once
  // there are figures, a failed reload leaves them standing and its error appears inside the card.
  if (!stats) {
    return orphanDataError && !orphanDataLoading ? (
      <FailedCard title={text('title')} error={orphanDataError} onRetry={() => void loadOrphanDataStats()} />
    ) : (
      <CardPlaceholder />
    );
  }

  const { hasOrphans, projectCount, projectIds, folders, estimatedBytes } = stats;
  // The list of ids may be shorter than the count. With a count of 25 and 20 ids, hidden is 5, and
  // the names are 20 short keys and one entry for the other 5.
  const hidden = projectCount - projectIds.length;
  const names = [
    ...projectIds.map(shortKey),
    ...(hidden > 0 ? [text('moreProjects', { count: hidden })] : []),
  ];
  // Chinese separates the items of a list with its own comma, which takes no space after it.
  const list = (parts: string[]) => parts.join(language === 'zh' ? '、' : ', ');
  // Detached memory gets a row only when there is some; the other rows stay even at 0.
  const counts = COUNTS.filter(([key]) => key !== 'detachedOm' || stats.detachedObservationalMemory > 0);
  return (
    <CleanupCard
      title={text('title')}
      summary={hasOrphans ? text('summary', { projectCount, size: formatFileSize(estimatedBytes) }) : ''}
      isBusy={orphanCleanupLoading}
      error={orphanCleanupError ?? orphanDataError}
      actions={
        hasOrphans && (
          <CleanupButton
            label={text('cleanup')}
            runningLabel={text('cleanupRunning')}
            isRunning={orphanCleanupLoading}
            disabled={orphanDataLoading}
            onClick={() => setAsking(true)}
          />
        )
      }
    >
      {hasOrphans ? (
        <dl className="storage-counts">
          {counts.map(([key, fact]) => (
            <div key={key}>
              <dt className="tl-one-line" title={text(key)}>
                {text(key)}
              </dt>
              <dd>{stats[fact].toLocaleString(language)}</dd>
            </div>
          ))}
        </dl>
      ) : (
        <p>{text('none')}</p>
      )}
      {isAsking && (
        <CleanupDialog
          action={text('cleanup')}
          onClose={() => setAsking(false)}
          onConfirm={() => void cleanupOrphanData()}
        >
          {projectCount > 0 && (
            <>
              <p>{text('lookedFor', { count: projectCount, folder: list(folders) })}</p>
              <p className="tl-dialog__text tl-figures">{list(names)}</p>
            </>
          )}
          <p className="tl-dialog__text">{text('cleanupConfirm', { projectCount })}</p>
        </CleanupDialog>
      )}
    </CleanupCard>
  );
}
