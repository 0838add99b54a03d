/*
 * Lets the user read articles from feeds, look at daily reports and discover further feeds.
 * InspirationPanel first decides whether there is a service for this, then mounts one Reader per
 * account. Reader takes its data from useInspirationFeed and keeps only what belongs to the page:
 * the tab, the view, the search text and the opened entry. Sidebar, filter bar and search all end
 * in fetchEntries(true, change), while scrolling on calls fetchEntries without arguments. Changes
 * of the search text pass through useSearch, which waits for a pause.
 */
import { LayoutGrid, Lightbulb, List, RefreshCw } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { explainFeedError, type InspirationEntry } from '../../../common/feeds';
import { hasHostedService } from '../../hasHostedService';
import { useTranslation } from '../../language';
import { openExternal, useProjectStore, useScheduledTaskStore } from '../../stores';
import { CentredPage, IconButton, LeftOut, PublishedMedia, Tabs, useToastStore } from '../../widgets';
import { EntryDetailDialog } from './articles/EntryDetailDialog';
import type { EntryActions } from './articles/InspirationEntryCard';
import { InspirationEntryList } from './articles/InspirationEntryList';
import { InspirationFilterBar } from './articles/InspirationFilterBar';
import { DiscoverView } from './discover/DiscoverView';
import { InspirationSidebar, type SubscriptionView } from './InspirationSidebar';
import { DailyReportsView } from './reports/DailyReportsView';
import { DEFAULT_TIME_RANGE } from './timeRanges';
import { useInspirationFeed } from './useInspirationFeed';
import './Reader.css';

/**
 * Each change starts the wait anew: with keys at 0, 200 and 400 ms the search runs at 700 ms.
 */
const SEARCH_DELAY_MS = 300;

/** The user's feeds, the daily reports about them, and further feeds to discover. */
export function InspirationPanel() {
  // Read before the return below, because React needs the same hooks in the same order at each
  // render.
  const accountId = useProjectStore((state) => state.accountUser?.id);
  if (!hasHostedService()) return <NoFeeds />;
  // Nothing of one account stays for the next.
  return <Reader key={accountId ?? ''} />;
}

function NoFeeds() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  return (
    <CentredPage title={t('inspiration.title')} onBack={() => navigate('/')}>
      <LeftOut room="inspiration" icon={<Lightbulb />} />
    </CentredPage>
  );
}

function Reader() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const feed = useInspirationFeed();
  const { fetchEntries, fetchCategories, fetchFeeds, viewMode } = feed;
  const [tab, setTab] = useState<'subscriptions' | 'discover'>('subscriptions');
  const [subscriptionView, setSubscriptionView] = useState<SubscriptionView>('dailyReports');
  // State and not a ref, since the list gets the element as a prop and has to render again once it
  // exists. React sets it back to null when the column goes.
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const [openedIds, setOpenedIds] = useState<ReadonlySet<number>>(new Set());
  const [opened, setOpened] = useState<InspirationEntry>();
  const unreadReportCount = useScheduledTaskStore((state) => state.unreadCount);
  // An emptied field is passed on as undefined, the same value with which clearAll takes the
  // search away.
  const { searchQuery, setSearchQuery, clearSearch } = useSearch((search) =>
    fetchEntries(true, { search: search || undefined }),
  );

  // The three loads run side by side. They would run again if one of these functions changed, so
  // the feed has to keep them the same between renders.
  useEffect(() => {
    void fetchEntries(true);
    void fetchCategories();
    void fetchFeeds();
  }, [fetchEntries, fetchCategories, fetchFeeds]);
  // What subscribeRuns returns becomes the clean-up of the effect, so the subscription ends with
  // this component.
  useEffect(() => useScheduledTaskStore.getState().subscribeRuns(), []);

  // Taken out of the feed so that the memo below depends on this one function and not on the whole
  // feed object.
  const { toggleBookmark } = feed;
  const actions = useMemo<EntryActions>(
    () => ({
      // The topic and the open dialog are kept in the project store, not in this component, so
      // they outlast the change of page.
      onCreateProject({ title }) {
        const { setInspirationTopic, setShowCreateDialog } = useProjectStore.getState();
        setInspirationTopic(title);
        setShowCreateDialog(true);
        navigate('/');
      },
      onViewFull(entry) {
        setOpened(entry);
        // A new set each time, because React would not notice an id added to the old one. Closing
        // the dialog clears `opened`, but the id stays here.
        setOpenedIds((ids) => new Set(ids).add(entry.id));
      },
      async onToggleBookmark(entryId) {
        const answer = await toggleBookmark(entryId);
        // A refusal comes back as an answer and not as an exception; only then is there something
        // to tell.
        if (answer.success) return;
        const reason = explainFeedError(answer.error, t);
        const message = t('inspiration.refused', { action: t('inspiration.bookmarks'), reason });
        useToastStore.getState().addToast({ message });
      },
      onOpenUrl: openExternal,
    }),
    [navigate, toggleBookmark, t],
  );

  function reload() {
    // No change is given along, so this asks again without touching the filter.
    void fetchEntries(true);
    // They may not have come either.
    if (feed.categories.length > 0) return;
    void fetchCategories();
    void fetchFeeds();
  }

  function clearAll() {
    // Also drops a search that is still waiting. Its timer would otherwise fire after this load
    // and bring the old text back into the filter.
    clearSearch();
    void fetchEntries(true, {
      categoryId: undefined,
      feedId: undefined,
      starred: undefined,
      search: undefined,
      timeRange: DEFAULT_TIME_RANGE,
    });
  }

  const isReading = tab === 'subscriptions' && subscriptionView === 'articles';
  return (
    <CentredPage
      isFull
      ownsScroll
      onBack={() => navigate('/')}
      title={
        <>
          <Lightbulb size={18} />
          {t('inspiration.title')}
        </>
      }
      actions={
        <>
          <Tabs
            label={t('inspiration.title')}
            value={tab}
            tabs={[
              { value: 'subscriptions', label: t('inspiration.tabs.subscriptions') },
              { value: 'discover', label: t('inspiration.tabs.discover') },
            ]}
            onChange={setTab}
          />
          <div className="library-tools">
            {/* They keep their place where they have no use. */}
            <div className="reader-views" data-idle={!isReading || undefined}>
              <IconButton
                label={t('inspiration.listView')}
                aria-pressed={viewMode === 'list'}
                onClick={() => feed.setViewMode('list')}
              >
                <List size={16} />
              </IconButton>
              <IconButton
                label={t('inspiration.gridView')}
                aria-pressed={viewMode === 'grid'}
                onClick={() => feed.setViewMode('grid')}
              >
                <LayoutGrid size={16} />
              </IconButton>
            </div>
            <IconButton label={t('inspiration.refresh')} onClick={reload}>
              <RefreshCw size={16} />
            </IconButton>
          </div>
        </>
      }
    >
      {tab === 'discover' ? (
        <DiscoverView
          categories={feed.categories}
          feeds={feed.feeds}
          isSignedOut={feed.isSignedOut}
          onFeedAdded={() => {
            // Both lists are needed, as the sidebar shows a feed only beneath a category that it
            // knows.
            void fetchFeeds();
            void fetchCategories();
          }}
        />
      ) : (
        <>
          <InspirationSidebar
            feed={feed}
            subscriptionView={subscriptionView}
            onSubscriptionViewChange={setSubscriptionView}
            unreadReportCount={unreadReportCount}
            onFilterChange={(change) => fetchEntries(true, change)}
            searchQuery={searchQuery}
            onSearchChange={(text) => {
              // The view changes with the first key, although the search itself waits for the
              // pause.
              setSubscriptionView('articles');
              setSearchQuery(text);
            }}
          />
          {isReading ? (
            <div ref={setScroller} className="centred-page__column reader-column">
              <InspirationFilterBar
                {...feed}
                onFilterChange={(change) => fetchEntries(true, change)}
                onClearAll={clearAll}
                onToggleShowAds={() => {
                  // The load is told nothing of the switch, so the switch has to be turned before
                  // it.
                  feed.toggleShowAds();
                  void fetchEntries(true);
                }}
              />
              <PublishedMedia>
                <InspirationEntryList
                  {...feed}
                  openedIds={openedIds}
                  scroller={scroller}
                  actions={actions}
                  onLoadMore={() => fetchEntries()}
                  onRetry={reload}
                />
              </PublishedMedia>
            </div>
          ) : (
            <DailyReportsView />
          )}
        </>
      )}
      {opened && (
        <PublishedMedia>
          <EntryDetailDialog entry={opened} onClose={() => setOpened(undefined)} onOpenUrl={openExternal} />
        </PublishedMedia>
      )}
    </CentredPage>
  );
}

/** Searches once its user pauses; nothing is searched for at first. */
function useSearch(search: (text: string) => void) {
  // What the field shows, without delay. `wanted` is the text still to be searched for, and
  // undefined means that none is waiting. An empty text is a wish too, so emptying the field also
  // leads to a search.
  const [searchQuery, setQuery] = useState('');
  const [wanted, setWanted] = useState<string>();
  // The callback is a new one at each render. Through the ref the timer reaches the latest, and
  // the effect need not depend on it, which would restart the wait at each render.
  const latest = useRef(search);
  latest.current = search;
  useEffect(() => {
    if (wanted === undefined) return;
    const timer = setTimeout(() => {
      // Nothing waits from here on. The same text wished for later is then a change again and
      // starts a new wait.
      setWanted(undefined);
      latest.current(wanted);
    }, SEARCH_DELAY_MS);
    // Runs before the next wait and when the component goes, so at most one timer is alive and
    // none fires after the page is left.
    return () => clearTimeout(timer);
  }, [wanted]);
  return {
    searchQuery,
    setSearchQuery(text: string) {
      setQuery(text);
      setWanted(text);
    },
    /** For whoever loads without it anyway. */
    clearSearch() {
      setQuery('');
      setWanted(undefined);
    },
  };
}
