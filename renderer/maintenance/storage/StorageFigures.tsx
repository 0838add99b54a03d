/*
 * Sums up the storage in one row: sizes, counts and the state of the memory database, all from the
 * store's breakdown. It starts no scan itself. During the first scan every value is a placeholder;
 * later a value that is missing becomes a dash.
 */
import type { ReactNode } from 'react';
import type { MemoryDbCategory } from '../../../bridge';
import { useTranslation } from '../../language';
import { formatFileSize, useMemoryStore } from '../../stores';
import { Dot } from '../../widgets';
import { memoryDbConnectionStatus, sumSizes } from './storageShares';

const STATUS_TONES = { connected: 'success', noData: 'warning', disconnected: 'danger' } as const;

/** The figures that matter most, in one line. */
export function StorageFigures() {
  const { t, language } = useTranslation();
  const { storageBreakdown: breakdown, storageBreakdownLoading } = useMemoryStore();
  // A later scan keeps the old figures in sight until the new ones arrive.
  const isFirstScan = storageBreakdownLoading && !breakdown;
  const text = (key: string) => t(`settings.memory.${key}`);
  // Undefined when the breakdown, the category or its count is missing, which shows as a dash. A
  // count of 0 becomes the text "0" and is shown.
  const countOf = (id: MemoryDbCategory['id']) =>
    breakdown?.memoryDb.categories.find((category) => category.id === id)?.count?.toLocaleString(language);
  const status = memoryDbConnectionStatus(breakdown);

  // The labels double as React keys, so no two may be the same. Project assets read as size and
  // number, but with no projects the 0 turns into undefined and is filtered out, leaving the size
  // alone.
  const figures: [label: string, value: ReactNode][] = [
    [text('storage.dashboard.total'), breakdown && formatFileSize(breakdown.totalBytes)],
    [text('storage.dashboard.memoryDb'), breakdown && formatFileSize(breakdown.memoryDb.fileBytes)],
    [
      text('storage.dashboard.projectAssets'),
      breakdown &&
        [formatFileSize(sumSizes(breakdown.projectAssets)), breakdown.projectAssets.length || undefined]
          .filter((part) => part !== undefined)
          .join(' · '),
    ],
    [text('threads'), countOf('threads')],
    [text('messages'), countOf('chatMessages')],
    [
      text('status'),
      <>
        <Dot tone={STATUS_TONES[status]} />
        {text(status)}
      </>,
    ],
  ];
  return (
    <dl className="storage-figures tl-card">
      {figures.map(([label, value]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{isFirstScan ? <i className="storage-figures__coming" /> : (value ?? '—')}</dd>
        </div>
      ))}
    </dl>
  );
}
