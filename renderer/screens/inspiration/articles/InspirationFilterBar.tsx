/*
 * Lets the list be narrowed by feed, category and time, and shows or hides ads. It keeps no state:
 * the current filter comes in, and each choice goes out as a change that names just the one field
 * touched. Selects work with strings while the filter holds numeric ids, so ids are converted on
 * the way in and out, with the empty string standing for "all".
 */
import { X } from 'lucide-react';
import { useTranslation } from '../../../language';
import { Button, Select, Tabs } from '../../../widgets';
import type { FilterChange, InspirationFilter } from '../createInspirationFeed';
import { DEFAULT_TIME_RANGE, TIME_RANGE_OPTIONS } from '../timeRanges';
import type { InspirationFeedState } from '../useInspirationFeed';

import './InspirationFilterBar.css';

type FilterBarProps = Pick<
  InspirationFeedState,
  'filter' | 'categories' | 'feeds' | 'showAds' | 'filteredCount'
> & {
  /**
   * Receives just the changed field, for example a categoryId of 3, and not a whole filter.
   */
  onFilterChange: (change: FilterChange) => void;
  onClearAll: () => void;
  onToggleShowAds: () => void;
};

/** What narrows the list down; it stays while the list scrolls under it. */
export function InspirationFilterBar(props: FilterBarProps) {
  const { filter, categories, feeds, showAds, filteredCount, onFilterChange } = props;
  const { t } = useTranslation();
  // Also decides whether the button for clearing appears: at 0 there is nothing to clear.
  const count = countActiveFilters(filter);
  // Used three times below, as tooltip, visible word and, with the count, as the label for screen
  // readers.
  const clear = t('inspiration.filter.clearAll');
  return (
    <div className="library-filters reader-filters tl-bar">
      <Select
        label={t('inspiration.filter.feed')}
        value={String(filter.feedId ?? '')}
        options={withAll(t('inspiration.filter.allFeeds'), feeds)}
        onChange={(id) => onFilterChange({ feedId: toId(id) })}
      />
      {categories.length > 0 && (
        <Select
          label={t('inspiration.filter.category')}
          value={String(filter.categoryId ?? '')}
          options={withAll(t('inspiration.filter.allCategories'), categories)}
          onChange={(id) => onFilterChange({ categoryId: toId(id) })}
        />
      )}
      <Tabs
        label={t('inspiration.filter.time')}
        value={filter.timeRange}
        tabs={TIME_RANGE_OPTIONS.map(({ value, labelKey }) => ({ value, label: t(labelKey) }))}
        onChange={(timeRange) => onFilterChange({ timeRange })}
      />
      <hr />
      <Button className="reader-filters__ads" aria-pressed={showAds} onClick={props.onToggleShowAds}>
        {t('inspiration.adFilter.showAds')}
      </Button>
      {!showAds && filteredCount > 0 && (
        <span className="tl-figures">{t('inspiration.adFilter.hiddenCount', { count: filteredCount })}</span>
      )}
      {count > 0 && (
        <Button
          tone="quiet"
          className="reader-filters__clear"
          title={clear}
          aria-label={`${clear} ${count}`}
          onClick={props.onClearAll}
        >
          <X size={16} />
          <span className="reader-filters__word">{clear}</span>
          <span className="tl-figures">{count}</span>
        </Button>
      )}
    </div>
  );
}

/** The usual time is no filter, and what is searched for stands in its own box. */
function countActiveFilters({ categoryId, feedId, starred, timeRange }: InspirationFilter): number {
  // A categoryId of 3 and starred set, with the default time range, count as 2. The time range is
  // never empty, so it is compared with the default instead of being tested for a value.
  return [categoryId, feedId, starred, timeRange !== DEFAULT_TIME_RANGE].filter(Boolean).length;
}

function withAll(all: string, list: { id: number; title: string }[]) {
  // The first option has the value that an unset id turns into above, so that "all" shows as
  // chosen when there is no filter.
  return [{ value: '', label: all }, ...list.map(({ id, title }) => ({ value: String(id), label: title }))];
}

/**
 * Undoes that conversion: "12" becomes 12, and the empty string becomes undefined. Without the
 * check Number would turn it into 0, which is an id and not the lack of one.
 */
const toId = (value: string) => (value ? Number(value) : undefined);
