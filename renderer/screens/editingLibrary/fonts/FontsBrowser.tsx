/*
 * Shows the font catalog of the store as a wall of cards that can be searched and filtered. The
 * filter is kept here, and the shown list is derived from it and the entries at each render, so a
 * refresh needs no extra step to bring them together. `BundledFontFaces` gets all entries, not
 * just the shown ones, so filtering does not change the declared faces. An empty catalog is left
 * to `LoadState`, whereas a filter without a match gets a plain empty notice. The glyph check is
 * put into the foot of the page through `LibraryFoot`.
 */
import { useEffect, useState } from 'react';
import { hasHostedService } from '../../../hasHostedService';
import { useTranslation } from '../../../language';
import { Pills } from '../../../panels';
import { useFontCatalogStore } from '../../../stores';
import { EmptyState } from '../../../widgets';
import { LibraryFoot } from '../LibrarySlots';
import { LibraryTools } from '../LibraryTools';
import { LoadState } from '../LoadState';
import { BundledFontFaces } from './BundledFontFaces';
import { FontCard } from './FontCard';
import {
  FONT_CATEGORY_LABEL_KEYS,
  FONT_CATEGORY_ORDER,
  type FontFilter,
  filterFonts,
  type InstallFilter,
} from './fontWall';
import { GlyphCheck } from './GlyphCheck';
import './fonts.css';

/**
 * Holds translation keys and not texts, because `t` exists only inside a component; the labels
 * thus follow the language at each render.
 */
const INSTALL_FILTERS: readonly { value: InstallFilter; labelKey: string }[] = [
  { value: 'all', labelKey: 'editingLibrary.fonts.installAll' },
  { value: 'subset', labelKey: 'editingLibrary.fonts.installSubset' },
  { value: 'full', labelKey: 'editingLibrary.fonts.installFull' },
];

/** The fonts for captions, each in its own letters. */
export function FontsBrowser() {
  const { t } = useTranslation();
  const { entries, loading, syncing, error, loadFonts, refreshFonts } = useFontCatalogStore();
  useEffect(() => void loadFonts(), [loadFonts]);
  // Keeps what the user wished for, even if the catalog does not have it at the moment.
  const [filter, setFilter] = useState<FontFilter>({ search: '', category: 'all', install: 'all' });

  // Offers only categories that at least one font has, in the fixed order and not that of the
  // catalog. A category missing from that order gets no pill.
  const categories = FONT_CATEGORY_ORDER.filter((name) => entries.some(({ category }) => category === name));
  // A refresh may have taken the chosen one away.
  const category = categories.find((name) => name === filter.category) ?? 'all';
  // Uses the checked category in place of the wished one. If "serif" was chosen and a refresh
  // takes the last serif font away, all fonts are shown; once one is back, "serif" applies again,
  // since the state was not changed.
  const shown = filterFonts(entries, { ...filter, category });
  // What went wrong is in the store.
  const refresh = () => void refreshFonts().catch(() => {});
  // Looks at the whole catalog, not at the filtered list. Otherwise a search without a match would
  // take away the filters needed to undo it.
  const hasFonts = entries.length > 0;
  return (
    <>
      <BundledFontFaces entries={entries} />
      <LibraryTools
        count={hasFonts ? t('editingLibrary.fonts.resultCount', { count: shown.length }) : undefined}
        search={{
          label: t('editingLibrary.fonts.searchPlaceholder'),
          value: filter.search,
          // Each control replaces its own field and spreads the rest, so a new search keeps the
          // chosen category and install state.
          onChange: (search) => setFilter({ ...filter, search }),
        }}
        refreshLabel={t('settings.fonts.refresh')}
        isHosted
        isRefreshing={syncing}
        failure={hasFonts && error}
        onRefresh={refresh}
      />
      {hasFonts && (
        <div className="library-filters">
          <Pills
            label={t('editingLibrary.fonts.filterByCategory')}
            options={[
              { value: 'all', label: t('editingLibrary.fonts.allCategories') },
              ...categories.map((value) => ({ value, label: t(FONT_CATEGORY_LABEL_KEYS[value]!) })),
            ]}
            value={category}
            onChange={(wished) => setFilter({ ...filter, category: wished })}
          />
          {/* Whole fonts are downloaded from the service. */}
          {hasHostedService() && (
            <Pills
              label={t('editingLibrary.fonts.filterByInstall')}
              options={INSTALL_FILTERS.map(({ value, labelKey }) => ({ value, label: t(labelKey) }))}
              value={filter.install}
              onChange={(install) => setFilter({ ...filter, install })}
            />
          )}
        </div>
      )}
      {!hasFonts && (
        <LoadState
          isLoading={loading || syncing}
          loadingLabel={t('settings.fonts.loading')}
          error={error}
          onRetry={refresh}
          emptyTitle={t('editingLibrary.fonts.empty')}
        />
      )}
      {hasFonts && shown.length === 0 && <EmptyState title={t('editingLibrary.fonts.empty')} />}
      <ul className="font-wall">
        {shown.map((entry) => (
          <FontCard key={entry.fontId} entry={entry} />
        ))}
      </ul>
      <LibraryFoot>
        <GlyphCheck />
      </LibraryFoot>
    </>
  );
}
