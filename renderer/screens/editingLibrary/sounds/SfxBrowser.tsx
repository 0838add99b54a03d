/*
 * Shows one page of the sound catalog with its search, categories, refresh and paging.
 * useSfxCatalog holds the state: the controls call its setters, and the page it gives back as
 * shown is drawn as rows. While shown is missing, LoadState stands in for the list and tells of
 * the failure; once there is a page, a failure goes to the tools above and the rows stay.
 * Listening runs through preview, which knows the sound that plays and those that failed.
 */
import { useTranslation } from '../../../language';
import { Pills, SfxPages, useSfxCatalog } from '../../../panels';
import { EmptyState } from '../../../widgets';
import { LibraryFoot } from '../LibrarySlots';
import { LibraryTools } from '../LibraryTools';
import { LoadState } from '../LoadState';
import { SfxBrowserRow } from './SfxBrowserRow';
import './sounds.css';

/** So many fit a window of usual height. */
const PAGE_SIZE = 15;

/** The sound library, to listen to and to name a sound from. */
export function SfxBrowser() {
  const { t } = useTranslation();
  const catalog = useSfxCatalog({ pageSize: PAGE_SIZE });
  // An empty page has two readings below: with a query or a total above 0 it means that nothing
  // matched, and with a blank query and a total of 0 that the library is empty.
  const { query, category, categories, shown, failure, isLoading, pageCount, preview } = catalog;
  // Undefined when nothing loads, so that the ?? below falls through to the number of results.
  const isWaiting = isLoading ? t('common.loading') : undefined;
  return (
    <>
      <LibraryTools
        count={isWaiting ?? (shown && t('editingLibrary.sfx.resultCount', { count: shown.total }))}
        search={{
          label: t('editingLibrary.sfx.searchPlaceholder'),
          value: query,
          onChange: catalog.setQuery,
        }}
        refreshLabel={t('editingLibrary.sfx.refresh')}
        isRefreshing={isLoading}
        failure={shown && failure}
        onRefresh={catalog.reload}
      />
      <div className="library-filters">
        {categories.length > 1 && (
          <Pills
            label={t('editingLibrary.sfx.filterByCategory')}
            options={categories}
            value={category}
            onChange={catalog.setCategory}
          />
        )}
      </div>
      {!shown && (
        <LoadState
          isLoading={isLoading}
          loadingLabel={t('editingLibrary.loading')}
          error={failure}
          onRetry={catalog.reload}
          emptyTitle={t('editingLibrary.sfx.empty')}
        />
      )}
      {shown?.entries.length === 0 && !isLoading && (
        <EmptyState
          title={t(
            query.trim() || shown.total > 0 ? 'editingLibrary.sfx.noResults' : 'editingLibrary.sfx.empty',
          )}
        />
      )}
      <ul className="sound-list" data-waits={isLoading || undefined}>
        {shown?.entries.map((entry) => (
          <SfxBrowserRow
            key={entry.id}
            entry={entry}
            isPlaying={preview.playingId === entry.id}
            previewFailed={preview.failedIds.includes(entry.id)}
            onPlayToggle={({ id, previewUrl }) => preview.toggle(id, previewUrl)}
          />
        ))}
      </ul>
      {shown && pageCount > 1 && (
        <LibraryFoot>
          <SfxPages catalog={catalog} />
        </LibraryFoot>
      )}
    </>
  );
}
