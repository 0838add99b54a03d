/*
 * Draws what fills one place on the disk as a ring, with a legend of names, counts, sizes and
 * percentages beneath. The shares are computed once from the items; the ring takes them directly,
 * and the legend looks them up by id so that its colours match. When nothing takes room, a text
 * stands in place of the ring while the legend still lists the items.
 */
import { useTranslation } from '../../language';
import { formatFileSize } from '../../stores';
import { RowsInSight } from '../../widgets';
import { StorageRing } from './StorageRing';
import { buildStorageSlices, formatPercent, type StorageItem } from './storageShares';

/**
 * The id links a legend row to its share and serves as the row's key, so it has to be unique
 * within a chart.
 */
export interface ChartItem extends StorageItem {
  /**
   * Left undefined, its column stays blank; a count of 0 is written out.
   */
  count?: number;
  /** Stands behind the name. */
  hint?: string;
  /** Leads to the view that shows what is counted here. */
  link?: { label: string; onOpen: () => void };
}

interface StorageChartProps {
  title: string;
  items: readonly ChartItem[];
  note?: string;
}

/** A ring and its legend: what fills one place on the disk. */
export function StorageChart({ title, items, note }: StorageChartProps) {
  const { t, language } = useTranslation();
  // Items of 0 bytes get no share. Sizes of 0, 30, 0 and 10 give two shares, 75 and 25 percent,
  // but four rows in the legend.
  const shares = buildStorageSlices(items);
  // An item that is not found here gets the neutral colour and 0 percent in the legend.
  const shareOf = new Map(shares.map((share) => [share.id, share]));
  return (
    <section className="storage-chart tl-card" aria-label={title}>
      <h3>{title}</h3>
      {shares.length > 0 ? (
        <StorageRing shares={shares} />
      ) : (
        <p className="storage-chart__empty tl-hollow">{t('settings.memory.storage.chartEmpty')}</p>
      )}
      {/* biome-ignore lint/a11y/useSemanticElements: a long list wraps its rows */}
      <div className="storage-legend" role="list">
        <RowsInSight rows={items} keyOf={({ id }) => id} height={26}>
          {({ id, label, sizeBytes, count, hint, link }) => (
            // biome-ignore lint/a11y/useSemanticElements: as above
            <div role="listitem" data-none={sizeBytes || count ? undefined : ''}>
              <i style={{ background: shareOf.get(id)?.colour ?? 'var(--tl-hover)' }} />
              <span className="storage-legend__name">
                <span className="tl-one-line" title={label}>
                  {label}
                </span>
                {link && (
                  <button type="button" title={link.label} onClick={link.onOpen}>
                    {link.label}
                  </button>
                )}
                {hint && (
                  <small className="tl-one-line" title={hint}>
                    {hint}
                  </small>
                )}
              </span>
              <span>{count === undefined ? '' : count.toLocaleString(language)}</span>
              <span>{formatFileSize(sizeBytes)}</span>
              <span>{formatPercent(shareOf.get(id)?.percent ?? 0)}</span>
            </div>
          )}
        </RowsInSight>
      </div>
      {note && <p>{note}</p>}
    </section>
  );
}
