/*
 * Lays out the storage page from one breakdown in the memory store. Mounting starts two loads, and
 * the cards follow whatever the store then holds: a breakdown, a failure or neither. Categories
 * are turned into chart items on the way, with translated labels and links that lead back through
 * onOpen. The orphan card and the render cache figures do not hang on the breakdown's own fields.
 */
import { useEffect } from 'react';
import type { StorageBreakdown } from '../../../bridge';
import { useTranslation } from '../../language';
import { useMemoryStore } from '../../stores';
import { joinClassNames } from '../../widgets';
import { OrphanCard } from './OrphanCard';
import { CardPlaceholder, FailedCard } from './places';
import { RenderCacheCard } from './RenderCacheCard';
import { SnapshotCard } from './SnapshotCard';
import { type ChartItem, StorageChart } from './StorageChart';
import { StorageFigures } from './StorageFigures';
import './StorageView.css';

type LinkTarget = 'threads' | 'spans' | 'mediaTasks';

/** What fills the disk, and beside each part what may go of it. */
export function StorageView({ onOpen }: { onOpen: (target: LinkTarget) => void }) {
  const { t } = useTranslation();
  const { storageBreakdown, storageBreakdownLoading, storageBreakdownError } = useMemoryStore();
  const { loadStorageBreakdown, loadOrphanDataStats } = useMemoryStore();
  useEffect(() => {
    void loadStorageBreakdown();
    void loadOrphanDataStats();
  }, [loadStorageBreakdown, loadOrphanDataStats]);

  const text = (key: string) => t(`settings.memory.storage.${key}`);
  const toItem = (
    category: StorageBreakdown['appCategories'][number] | StorageBreakdown['memoryDb']['categories'][number],
  ): ChartItem => {
    // Not all categories in the union have this field, so it is tested before it is read. Without
    // a target the item gets no link.
    const target = 'linkTarget' in category ? category.linkTarget : undefined;
    return {
      ...category,
      label: text(`category.${category.id}`),
      hint: 'deprecated' in category ? text('legacyHint') : undefined,
      link: target && { label: text(`link.${target}`), onOpen: () => onOpen(target) },
    };
  };
  // A failure counts only with nothing to show and no load under way. After a failed reload the
  // old figures stay, and during a retry the placeholders come back.
  const hasFailed = !storageBreakdown && storageBreakdownError && !storageBreakdownLoading;
  // The four placeholders at the end stand for the four cards that a breakdown brings there:
  // database, snapshots, project assets and cache.
  return (
    <div
      className={joinClassNames(
        'storage',
        storageBreakdown && storageBreakdownLoading && 'storage--scanning',
      )}
    >
      <StorageFigures />
      {storageBreakdown ? (
        <StorageChart title={text('appOverview')} items={storageBreakdown.appCategories.map(toItem)} />
      ) : hasFailed ? (
        <FailedCard
          title={text('appOverview')}
          error={storageBreakdownError}
          onRetry={() => void loadStorageBreakdown()}
        />
      ) : (
        <CardPlaceholder />
      )}
      {/* The same one all the time: its question stays open while the other figures come. */}
      <OrphanCard />
      {storageBreakdown ? (
        <>
          <StorageChart
            title={text('memoryDbBreakdown')}
            items={storageBreakdown.memoryDb.categories.map(toItem)}
            note={text('contentEstimateNote')}
          />
          <SnapshotCard breakdown={storageBreakdown} />
          <StorageChart
            title={text('projectAssets.title')}
            items={storageBreakdown.projectAssets.map(({ projectId, topic, sizeBytes }) => ({
              id: projectId,
              label: topic,
              sizeBytes,
            }))}
          />
          <CacheCard />
        </>
      ) : (
        !hasFailed && [1, 2, 3, 4].map((place) => <CardPlaceholder key={place} />)
      )}
    </div>
  );
}

/**
 * Selects this one value, so other changes in the store do not by themselves draw it again. It can
 * still be a placeholder when the breakdown is there.
 */
function CacheCard() {
  const stats = useMemoryStore((state) => state.zeravurarusCacheStats);
  return stats ? <RenderCacheCard stats={stats} /> : <CardPlaceholder />;
}
