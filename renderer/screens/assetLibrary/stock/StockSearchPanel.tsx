/*
 * Draws the search form, the wall of results, the notices and the preview for any of the stock
 * tabs. Its state is small: the typed words and the previewed position. Results, loading, failure
 * and import marks come from useStockFeed, and the wall and the preview dialog read the same feed,
 * so a picture taken in one is marked in the other. Submitting the form starts a search at page
 * one, while the wall itself asks for further pages as it is scrolled.
 */
import { Lock, SearchX } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useTranslation } from '../../../language';
import { localeOf, type StockMediaTab } from '../../../stores';
import { Button, EmptyState, Notice, PublishedMedia, SearchField, Spinner, Waiting } from '../../../widgets';
import { StockPreviewDialog } from './StockPreviewDialog';
import { StockWall } from './StockWall';
import { useStockFeed } from './useStockFeed';
import './stock.css';

export interface StockPanelProps {
  /** The project that takes what is chosen. */
  projectId: string;
  onAssetImported: () => void;
}

interface StockSearchPanelProps extends StockPanelProps {
  tab: StockMediaTab;
  /**
   * Picks the texts only. What is fetched goes by the tab, so the two have to agree.
   */
  service: 'pexels' | 'giphy';
  /** While the first page is on its way. */
  feedText: string;
  /** Stands beside the search. */
  kinds?: ReactNode;
  /** Says whose pictures these are. */
  attribution: ReactNode;
  noResultsHint?: string;
  /** Where one learns about keys. */
  keyLink?: ReactNode;
}

/** Free pictures and films, to look at and to take into the project with one press. */
export function StockSearchPanel(props: StockSearchPanelProps) {
  const { projectId, onAssetImported, tab, service, feedText, kinds, attribution } = props;
  const { t, language } = useTranslation();
  const [query, setQuery] = useState('');
  // A position in the list, not the result itself, so that a step is just another number.
  // Undefined means closed, and a position beyond the end of a shorter list draws no dialog.
  const [previewed, setPreviewed] = useState<number>();
  // A change of tab or language makes this load what the service recommends, from page one.
  const feed = useStockFeed(tab, projectId, onAssetImported);
  const { shown, loading, failure } = feed;
  const items = shown?.items ?? [];
  // With service "pexels", 'end' becomes 'assets.pexels.end', so a key used through this is needed
  // under both services.
  const text = (key: string, words?: object) => t(`assets.${service}.${key}`, words as never);
  const figure = (count: number) => count.toLocaleString(localeOf(language));

  // The keys are lent by the hosted account: only a failure tells that there is none, or that nobody could be asked.
  if (failure && /api key/i.test(failure) && !/failed to fetch/i.test(failure)) {
    // A failure that also says "failed to fetch" does not come here but into the notice above the
    // results, since it tells of the connection and not of the key. Retry clears the failure at
    // once, which brings the form back; the typed words are kept, as their state lives in this
    // component.
    return (
      <EmptyState
        icon={<Lock size={28} />}
        title={text('apiKeyTitle')}
        text={failure}
        action={
          <span className="stock-panel__lock">
            <Button onClick={() => feed.search(query)}>{t('common.retry')}</Button>
            {props.keyLink}
          </span>
        }
      />
    );
  }
  // Not yet enough for the "no results" text: that also needs a keyword. Just after a change of
  // tab nothing is shown yet, and an empty list of recommendations is no failed search.
  const hasNothing = items.length === 0 && !loading;
  return (
    <PublishedMedia>
      <div className="stock-panel">
        <form
          className="stock-panel__head"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page anew.
            event.preventDefault();
            feed.search(query);
          }}
        >
          {kinds}
          <SearchField label={text('searchPlaceholder')} value={query} onChange={setQuery} />
          <Button type="submit">{loading === 'first' ? text('searching') : t('common.search')}</Button>
        </form>
        {failure && <Notice tone="danger">{failure}</Notice>}
        {!shown && loading && <Waiting className="stock-panel__waiting">{feedText}</Waiting>}
        {items.length > 0 && (
          <StockWall key={`${tab}\n${shown?.keyword}`} tab={tab} feed={feed} onPreview={setPreviewed} />
        )}
        {hasNothing && !failure && shown?.keyword && (
          <EmptyState icon={<SearchX size={28} />} title={text('noResults')} text={props.noResultsHint} />
        )}
        <footer className="stock-panel__foot">
          {shown && items.length > 0 && (
            <span className="tl-figures">
              {text('resultCount', { current: figure(items.length), total: figure(shown.total) })}
            </span>
          )}
          {loading === 'next' && (
            <span role="status">
              <Spinner /> {text('loadingMore')}
            </span>
          )}
          {shown && !shown.hasMore && !loading && shown.total > 0 && <span>{text('end')}</span>}
          <span className="stock-panel__source">{attribution}</span>
        </footer>
      </div>
      {previewed !== undefined && items[previewed] && (
        <StockPreviewDialog
          tab={tab}
          items={items}
          position={previewed}
          onStep={setPreviewed}
          statusOf={feed.statusOf}
          onTake={feed.take}
          onClose={() => setPreviewed(undefined)}
        />
      )}
    </PublishedMedia>
  );
}
