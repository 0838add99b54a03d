/*
 * Shows how much render cache the projects hold, as a bar with one share for each, and clears
 * either the temporary files or all of it. A button only records the scope it asks about; the
 * dialog then words its question by that scope, and confirming passes it to the store. The button
 * for temporary files appears only when there are some. Loading flags and errors come from the
 * shared store.
 */
import { useState } from 'react';
import type { ZeravurarusCacheCleanupRequest, ZeravurarusCacheStats } from '../../../bridge';
import { useTranslation } from '../../language';
import { formatFileSize, useMemoryStore } from '../../stores';
import { CleanupDialog } from '../CleanupDialog';
import { CleanupButton, CleanupCard, StorageBar } from './CleanupCard';

/** What renders have left in the projects' folders. */
export function RenderCacheCard({ stats }: { stats: ZeravurarusCacheStats }) {
  const { t } = useTranslation();
  const { zeravurarusCleanupLoading, zeravurarusCleanupError } = useMemoryStore();
  const { zeravurarusCacheLoading, cleanupZeravurarusCache } = useMemoryStore();
  // The scope the open question is about; undefined means that no dialog is open.
  const [asked, setAsked] = useState<ZeravurarusCacheCleanupRequest['scope']>();
  // The scope confirmed last. It is not reset when the clean-up ends, so it means something only
  // together with the loading flag of the store.
  const [running, setRunning] = useState<ZeravurarusCacheCleanupRequest['scope']>();
  const text = (key: string, values?: Record<string, string | number>) =>
    t(`settings.memory.storage.zeravurarus.${key}`, values);
  const { projectCount, totalBytes, tempFileCount, tempBytes, renderWorkBytes, renderWorkDirCount } = stats;
  // The size of everything, used in the summary and in the question about cleaning all; the
  // question about temporary files has its own figure.
  const size = formatFileSize(totalBytes);
  // The text key for each scope, shared by its button and its dialog so that both name the action
  // alike.
  const actions = { tempFiles: 'cleanupTemp', all: 'cleanupAll' } as const;

  return (
    <CleanupCard
      title={text('title')}
      summary={stats.hasCache ? text('summary', { projectCount, size }) : ''}
      isBusy={zeravurarusCleanupLoading}
      error={zeravurarusCleanupError}
      note={[
        text('description').replaceAll('`', ''),
        renderWorkBytes > 0 &&
          text('renderWorkNote', { size: formatFileSize(renderWorkBytes), count: renderWorkDirCount }),
      ]
        .filter(Boolean)
        .join(' ')}
      actions={
        stats.hasCache &&
        (['tempFiles', 'all'] as const)
          .filter((scope) => scope === 'all' || tempFileCount > 0)
          .map((scope) => (
            <CleanupButton
              key={scope}
              label={text(actions[scope])}
              runningLabel={text('cleanupRunning')}
              isRunning={zeravurarusCleanupLoading && running === scope}
              disabled={zeravurarusCleanupLoading || zeravurarusCacheLoading}
              onClick={() => setAsked(scope)}
            />
          ))
      }
    >
      <StorageBar
        items={stats.projects.map((project) => ({
          id: project.projectId,
          label: project.topic,
          sizeBytes: project.totalBytes,
        }))}
        total={totalBytes}
        empty={text('none')}
      />
      {asked && (
        <CleanupDialog
          action={text(actions[asked])}
          onClose={() => setAsked(undefined)}
          onConfirm={() => {
            // Tells the two buttons apart while the store has one loading flag for both: either
            // clean-up disables both, but only the button of this scope shows the running label.
            setRunning(asked);
            void cleanupZeravurarusCache(asked);
          }}
        >
          <p className="tl-dialog__text">
            {asked === 'tempFiles'
              ? text('cleanupTempConfirm', { count: tempFileCount, size: formatFileSize(tempBytes) })
              : text('cleanupAllConfirm', { projectCount, size })}
          </p>
        </CleanupDialog>
      )}
    </CleanupCard>
  );
}
