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

  if (!storageBreakdown) {
    return (
      <div className="storage">
        <StorageFigures />
        {storageBreakdownError && !storageBreakdownLoading ? (
          <FailedCard
            title={t('settings.memory.storage.appOverview')}
            error={storageBreakdownError}
            onRetry={() => void loadStorageBreakdown()}
          />
        ) : (
          <CardPlaceholder />
        )}
        <OrphanCard />
        {storageBreakdownLoading && [1, 2, 3, 4].map((place) => <CardPlaceholder key={place} />)}
      </div>
    );
  }
  return (
    <div className={joinClassNames('storage', storageBreakdownLoading && 'storage--scanning')}>
      <StorageFigures />
      <Charts breakdown={storageBreakdown} onOpen={onOpen} />
    </div>
  );
}

function Charts(props: { breakdown: StorageBreakdown; onOpen: (target: LinkTarget) => void }) {
  const { t } = useTranslation();
  const { breakdown, onOpen } = props;
  const text = (key: string) => t(`settings.memory.storage.${key}`);
  const toItem = (
    category: StorageBreakdown['appCategories'][number] | StorageBreakdown['memoryDb']['categories'][number],
  ): ChartItem => {
    const target = 'linkTarget' in category ? category.linkTarget : undefined;
    return {
      ...category,
      label: text(`category.${category.id}`),
      hint: 'deprecated' in category ? text('legacyHint') : undefined,
      link: target && { label: text(`link.${target}`), onOpen: () => onOpen(target) },
    };
  };
  return (
    <>
      <StorageChart title={text('appOverview')} items={breakdown.appCategories.map(toItem)} />
      <OrphanCard />
      <StorageChart
        title={text('memoryDbBreakdown')}
        items={breakdown.memoryDb.categories.map(toItem)}
        note={text('contentEstimateNote')}
      />
      <SnapshotCard breakdown={breakdown} />
      <StorageChart
        title={text('projectAssets.title')}
        items={breakdown.projectAssets.map(({ projectId, topic, sizeBytes }) => ({
          id: projectId,
          label: topic,
          sizeBytes,
        }))}
      />
      <CacheCard />
    </>
  );
}

function CacheCard() {
  const stats = useMemoryStore((state) => state.zeravurarusCacheStats);
  return stats ? <RenderCacheCard stats={stats} /> : <CardPlaceholder />;
}
