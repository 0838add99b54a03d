import type { StorageBreakdown } from '../../../bridge';

/** What takes room on the disk, by a name of its own. */
export interface StorageItem {
  id: string;
  label: string;
  sizeBytes: number;
}

export interface StorageShare extends StorageItem {
  percent: number;
  colour: string;
}

/** Colours go by the place among those that take room at all, and begin again after the eighth. */
const COLOURS = 8;

/** The items that take room, each with its part of the whole, which is their sum when nothing else is said. */
export function buildStorageSlices(items: readonly StorageItem[], total = sumSizes(items)): StorageShare[] {
  return items
    .filter(({ sizeBytes }) => sizeBytes > 0)
    .map((item, place) => ({
      ...item,
      percent: (item.sizeBytes / (total || 1)) * 100,
      colour: `var(--share-${(place % COLOURS) + 1})`,
    }));
}

export function sumSizes(items: readonly { sizeBytes: number }[]): number {
  return items.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0);
}

/** "12.5%" */
export function formatPercent(percent: number): string {
  return `${percent.toFixed(1)}%`;
}

/** Whether there is a database, and anything in it. */
export function memoryDbConnectionStatus(
  breakdown: Pick<StorageBreakdown, 'memoryDb'> | null,
): 'connected' | 'noData' | 'disconnected' {
  if (!breakdown || breakdown.memoryDb.fileBytes <= 0) return 'disconnected';
  const isFilled = breakdown.memoryDb.categories.some(
    ({ id, count = 0 }) => (id === 'threads' || id === 'chatMessages') && count > 0,
  );
  return isFilled ? 'connected' : 'noData';
}
