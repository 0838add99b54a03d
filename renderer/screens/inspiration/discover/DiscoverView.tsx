/*
 * Shows the catalog of recommended feeds as cards, with a list of category names that narrows
 * them. `useDiscoverFeeds` supplies the feeds, the names and the set of addresses already
 * subscribed to; this component keeps only the chosen name and the feeds whose dialogs are open.
 * Adding runs through `AddToSubscriptionsDialog` and ends in `onFeedAdded`, while a preview only
 * reads. A card changes from its add button to the mark for an added feed when the parent passes a
 * `feeds` list that holds its address.
 */
import { Check, CloudOff, Compass, RefreshCw } from 'lucide-react';
import { useEffect, useState } from 'react';
import {
  type DiscoverFeed,
  explainFeedError,
  type InspirationCategory,
  type InspirationFeed,
} from '../../../../common/feeds';
import { useTranslation } from '../../../language';
import { Button, EmptyState, IconButton, PublishedMedia, Spinner } from '../../../widgets';
import { AddToSubscriptionsDialog } from './AddToSubscriptionsDialog';
import { FeedIcon } from './FeedIcon';
import { FeedPreviewDialog } from './FeedPreviewDialog';
import { useDiscoverFeeds } from './useDiscoverFeeds';
import './DiscoverView.css';

interface DiscoverViewProps {
  /** The user's own. */
  categories: InspirationCategory[];
  /**
   * The user's subscriptions, needed here only to mark the cards of feeds that are already among
   * them.
   */
  feeds: InspirationFeed[];
  isSignedOut: boolean;
  /**
   * Runs after a feed was added. This view does not change `feeds` itself, so the parent has to
   * supply the new list.
   */
  onFeedAdded: () => void;
}

/** Feeds that the studio recommends. */
export function DiscoverView({ categories, feeds: subscribed, isSignedOut, onFeedAdded }: DiscoverViewProps) {
  const { t } = useTranslation();
  // Two kinds of categories meet here: `names` come from the catalog and filter the cards, while
  // the `categories` prop holds the user's own and goes to the dialog as the places a feed can be
  // put.
  const { feeds, categories: names, loading, error, subscribedUrls, refresh } = useDiscoverFeeds(subscribed);
  /** Without a name all of them are shown. */
  const [selected, setSelected] = useState<string>();
  // Holds the whole feed and not its address, so an open dialog keeps its feed even if a refresh
  // replaces the catalog meanwhile.
  const [adding, setAdding] = useState<DiscoverFeed>();
  const [previewed, setPreviewed] = useState<DiscoverFeed>();
  // `refresh` keeps its identity between renders, so this loads when the view mounts and not after
  // each render. `void` drops the promise, because an effect may return nothing but a cleanup
  // function.
  useEffect(() => void refresh(), [refresh]);
  // A feed without a category is found only while no name is selected, since
  // `discoverCategoryList` offers no entry for it.
  const visible = selected === undefined ? feeds : feeds.filter(({ category }) => category === selected);

  return (
    <PublishedMedia>
      <nav className="centred-page__nav discover-nav" aria-label={t('inspiration.discover.categories')}>
        <h2>{t('inspiration.discover.categories')}</h2>
        {[undefined, ...names].map((name) => (
          <button
            key={name ?? ''}
            type="button"
            className="sidebar-row"
            aria-current={name === selected || undefined}
            onClick={() => setSelected(name)}
          >
            <span className="sidebar-row__name">{name ?? t('inspiration.all')}</span>
          </button>
        ))}
      </nav>
      <div className="centred-page__column">
        <header className="discover-head">
          <h2>{t('inspiration.discover.title')}</h2>
          <IconButton label={t('inspiration.refresh')} onClick={refresh}>
            {loading ? <Spinner /> : <RefreshCw size={16} />}
          </IconButton>
        </header>
        {loading && feeds.length === 0 && (
          <p className="discover-wait" role="status">
            {t('common.loading')}
          </p>
        )}
        {error && (
          <EmptyState
            icon={<CloudOff />}
            title={t('inspiration.discover.loadFailed')}
            text={explainFeedError(error, t)}
            action={<Button onClick={refresh}>{t('inspiration.discover.retry')}</Button>}
          />
        )}
        {!loading && !error && visible.length === 0 && (
          <EmptyState icon={<Compass />} title={t('inspiration.noEntries')} />
        )}
        <ul className="discover-grid">
          {visible.map((feed) => (
            <li key={feed.url} className="discover-card tl-card">
              <FeedIcon feed={feed} />
              <h3 className="tl-one-line" title={feed.title}>
                {feed.title}
              </h3>
              <p className="discover-card__text tl-few-lines" title={feed.description}>
                {feed.description}
              </p>
              <footer>
                <span className="tl-one-line">
                  {[t('inspiration.discover.subscribers', { count: feed.qty }), feed.lastBuildDate]
                    .filter(Boolean)
                    .join(' · ')}
                </span>
                <Button tone="quiet" onClick={() => setPreviewed(feed)}>
                  {t('inspiration.discover.preview')}
                </Button>
                {subscribedUrls.has(feed.url) ? (
                  <span className="discover-card__here">
                    <Check size={14} />
                    {t('inspiration.discover.added')}
                  </span>
                ) : (
                  <Button onClick={() => setAdding(feed)}>{t('inspiration.discover.add')}</Button>
                )}
              </footer>
            </li>
          ))}
        </ul>
      </div>
      {adding && (
        <AddToSubscriptionsDialog
          feed={adding}
          categories={categories}
          isSignedOut={isSignedOut}
          onClose={() => setAdding(undefined)}
          onSuccess={() => {
            // Clearing the state is what removes the dialog; the parent hears of the new feed
            // afterwards.
            setAdding(undefined);
            onFeedAdded();
          }}
        />
      )}
      {previewed && (
        <FeedPreviewDialog
          feedUrl={previewed.url}
          feedTitle={previewed.title}
          onClose={() => setPreviewed(undefined)}
        />
      )}
    </PublishedMedia>
  );
}
