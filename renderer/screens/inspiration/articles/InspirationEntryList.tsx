/*
 * Shows the articles as a grid or as rows, or explains why there are none. Just the part near the
 * visible area is drawn: the scroll position gives a layout, the layout a range of indexes, and
 * each item is moved to its place inside a list as tall as the whole. Keyboard steering works on
 * those same indexes, scrolls to an article not yet drawn and focuses it after a later draw. An
 * observer at the end of the list asks for the next page.
 */
import { CloudOff, Inbox, UserRound } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { explainFeedError, type InspirationEntry } from '../../../../common/feeds';
import { useTranslation } from '../../../language';
import { Button, EmptyState, layoutVirtualGrid, Spinner, ToneIcon } from '../../../widgets';
import type { InspirationFeedState } from '../useInspirationFeed';
import { type EntryActions, InspirationEntryCard, InspirationEntryRow } from './InspirationEntryCard';
import { useScrollView } from './useScrollView';
import './InspirationEntryList.css';

/**
 * Entries uses the gap a second time: it takes it off the layout's rowHeight to get the height of
 * a card, so both must use this one value.
 */
const CARDS = { leastWidth: 256, gap: 12, pictureRatio: 9 / 16, belowPicture: 164, spareRows: 1 };
const ENTRY_LIST_ROW_HEIGHT = 44;
/**
 * A leastWidth of 1 meets the width of 1 that Entries passes for rows, which makes a single
 * column. With no picture and no gap, the row is exactly ENTRY_LIST_ROW_HEIGHT high.
 */
const ROWS = { leastWidth: 1, gap: 0, pictureRatio: 0, belowPicture: ENTRY_LIST_ROW_HEIGHT, spareRows: 10 };
/** So far from its end the next page is fetched. */
const NEAR_PX = 400;

type ListProps = Pick<
  InspirationFeedState,
  | 'entries'
  | 'viewMode'
  | 'loading'
  | 'loadingMore'
  | 'error'
  | 'isSignedOut'
  | 'hasMore'
  | 'showAds'
  | 'filteredCount'
  | 'backfillCapped'
  | 'adEntryIds'
> & {
  /** Articles that were opened here. */
  openedIds: ReadonlySet<number>;
  /** The column that scrolls the list. */
  scroller: HTMLElement | null;
  actions: EntryActions;
  onLoadMore: () => void;
  onRetry: () => void;
};

/** The articles as a wall or as rows, or why there are none. */
export function InspirationEntryList(props: ListProps) {
  const { entries, viewMode, loading, error, isSignedOut, showAds, filteredCount, backfillCapped } = props;
  const { t } = useTranslation();
  const navigate = useNavigate();
  // The order of these checks matters. Articles at hand win over loading and errors, so a failed
  // next page does not wipe the list; More reports it at the end instead.
  if (entries.length > 0) return <Entries {...props} />;
  if (loading) return <Waiting viewMode={viewMode} label={t('common.loading')} />;
  // Comes before the error, so that someone signed out is offered the way to the account and not a
  // retry.
  if (isSignedOut) {
    return (
      <EmptyState
        icon={<UserRound />}
        title={t('inspiration.failures.signedOut')}
        action={
          <Button tone="primary" size="large" onClick={() => navigate('/account')}>
            {t('account.goToLogin')}
          </Button>
        }
      />
    );
  }
  if (error) {
    return (
      <EmptyState
        icon={<CloudOff />}
        title={t('inspiration.connectionFailed')}
        text={explainFeedError(error, t)}
        action={<Button onClick={props.onRetry}>{t('inspiration.retry')}</Button>}
      />
    );
  }
  // With ads hidden and a filteredCount of 12, the text says that 12 were filtered out. With ads
  // shown or nothing filtered, it depends on backfillCapped alone.
  const text =
    !showAds && filteredCount > 0
      ? t('inspiration.adFilter.emptyFiltered', { count: filteredCount })
      : t(backfillCapped ? 'inspiration.adFilter.backfillCapped' : 'inspiration.noEntriesDesc');
  return <EmptyState icon={<Inbox />} title={t('inspiration.noEntries')} text={text} />;
}

/** In the shape of what comes. */
function Waiting({ viewMode, label }: { viewMode: ListProps['viewMode']; label: string }) {
  const shape =
    viewMode === 'grid' ? 'entry-card entry-card--waiting tl-card' : 'entry-row entry-row--waiting';
  return (
    <div className={viewMode === 'grid' ? 'entry-waiting-grid' : undefined} role="status" aria-label={label}>
      {Array.from({ length: 5 }, (_, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: all the same
        <div key={at} className={shape} />
      ))}
    </div>
  );
}

function Entries(props: ListProps) {
  const { entries, viewMode, adEntryIds, openedIds, actions, scroller } = props;
  const list = useRef<HTMLUListElement>(null);
  const view = useScrollView(list, scroller);
  const isGrid = viewMode === 'grid';
  // As long as view.width is 0 no article is drawn, but the list already has its total height.
  const layout = layoutVirtualGrid(isGrid ? CARDS : ROWS, {
    ...view,
    itemCount: entries.length,
    // Rows are as wide as their list.
    width: isGrid ? view.width : 1,
  });
  // Steering needs the layout, since the number of columns sets the step of the up and down keys
  // and the drawn range tells whether it must scroll.
  const { stop, steer, setStop } = useSteering(list, scroller, entries.length, layout);

  // Focus on anything inside an item, by mouse or by Tab, makes that item the stop, because
  // React's onFocus also hears of focus further down. Focus outside an item falls back to 0.
  return (
    <>
      <ul
        ref={list}
        className="entry-list"
        style={{ height: layout.totalHeight }}
        onKeyDown={steer}
        onFocus={({ target }) => setStop(Number(target.closest('li')?.dataset.at ?? 0))}
      >
        {view.width > 0 &&
          entries.slice(layout.from, layout.to).map((entry, index) => {
            // The place in the whole list, not in the slice: with from at 20, the fourth one drawn
            // is 23. Both data-at and the stop count this way.
            const at = layout.from + index;
            const { top, left } = layout.placeOf(at);
            // Apart from the entry and the actions these are plain booleans, so memo can compare
            // them cheaply and moving the stop redraws two articles at most.
            const shown = {
              entry,
              isAd: adEntryIds?.has(entry.id) ?? false,
              isRead: isRead(entry, openedIds),
              isStop: at === stop,
              actions,
            };
            return (
              <li
                key={entry.id}
                data-at={at}
                aria-posinset={at + 1}
                aria-setsize={entries.length}
                style={{
                  transform: `translate(${left}px, ${top}px)`,
                  width: isGrid ? layout.tileWidth : '100%',
                  height: layout.rowHeight - (isGrid ? CARDS.gap : 0),
                }}
              >
                {isGrid ? (
                  <InspirationEntryCard {...shown} width={layout.tileWidth} />
                ) : (
                  <InspirationEntryRow {...shown} />
                )}
              </li>
            );
          })}
      </ul>
      <More {...props} />
    </>
  );
}

/**
 * The entry's own status may lag behind, so the ids opened here count as well.
 */
const isRead = ({ id, status }: InspirationEntry, openedIds: ReadonlySet<number>) =>
  status === 'read' || openedIds.has(id);

/** The list is one stop of the Tab key; the arrow keys move within it, also to what is not drawn yet. */
function useSteering(
  list: React.RefObject<HTMLUListElement | null>,
  scroller: HTMLElement | null,
  count: number,
  { columns, rowHeight, from, to, placeOf }: ReturnType<typeof layoutVirtualGrid>,
) {
  // The index steering counts from. It may lie outside the drawn range once the list has been
  // scrolled.
  const [current, setStop] = useState(0);
  // The index still waiting for focus. A ref, since setting it must not cause a draw by itself.
  const wanted = useRef<number>(undefined);

  // Runs after each draw, without a dependency list, because the wanted article may appear only
  // once scrolling has changed the drawn range. Until its button is found the wish is kept; then
  // it is cleared, so later draws do not steal the focus.
  useLayoutEffect(() => {
    const at = wanted.current;
    const target = list.current?.querySelector<HTMLElement>(`[data-at="${at}"] .entry-open`);
    if (at === undefined || !target) return;
    wanted.current = undefined;
    // The browser's own scrolling on focus is held back, so that the next line alone decides and
    // moves no further than needed.
    target.focus({ preventScroll: true });
    target.scrollIntoView({ block: 'nearest' });
  });

  function steer(event: KeyboardEvent<HTMLElement>) {
    // Home and End overshoot on purpose and are clamped below. With 50 articles in 4 columns,
    // ArrowDown from 48 gives 52, which becomes 49.
    const steps: Record<string, number> = {
      ArrowDown: columns,
      ArrowUp: -columns,
      ArrowRight: 1,
      ArrowLeft: -1,
      Home: -count,
      End: count,
    };
    const step = steps[event.key];
    // Other keys, and these with Alt, Ctrl or Meta, are left to the browser. This must come before
    // preventDefault.
    if (step === undefined || event.altKey || event.ctrlKey || event.metaKey || count === 0) return;
    event.preventDefault();
    const at = Math.min(count - 1, Math.max(0, current + step));
    wanted.current = at;
    setStop(at);
    const { top } = placeOf(at);
    // A target already drawn needs no jump, as the effect above brings it into view. For one
    // outside, the new scroll position gets it drawn, and the effect can then focus it.
    if (scroller && (at < from || at >= to)) scroller.scrollTop = top + (step > 0 ? rowHeight : 0);
  }

  // One that has been scrolled away cannot be stopped at.
  const stop = current >= from && current < to ? current : Math.min(count - 1, from + columns);
  // When current is not drawn, stop falls to the second drawn row, as the first may be a spare one
  // above the view. With from at 20 and 4 columns that is 24, or 21 if there are just 22 articles.
  return { stop, steer, setStop };
}

/** The end of the list. The next page comes by itself when this is near. */
function More(props: ListProps) {
  const { loadingMore, hasMore, error, entries, showAds, backfillCapped, scroller, onLoadMore } = props;
  const { t } = useTranslation();
  const end = useRef<HTMLDivElement>(null);
  // Holds the newest callback, so that a new function from the parent does not tear down the
  // observer.
  const load = useRef(onLoadMore);
  load.current = onLoadMore;
  // An error stops the loading by itself; otherwise a failing request would be repeated for as
  // long as the end is near. The retry button is the way on.
  const isWaiting = hasMore && !loadingMore && !error;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page moves the end
  useEffect(() => {
    if (!isWaiting || !end.current || !scroller) return;
    // An observer reports once when it starts and then only when the crossing changes. Being built
    // anew for each page, it also fires when a short page leaves the end still in view.
    const observer = new IntersectionObserver(([seen]) => seen?.isIntersecting && load.current(), {
      root: scroller,
      rootMargin: `${NEAR_PX}px`,
    });
    observer.observe(end.current);
    return () => observer.disconnect();
  }, [isWaiting, scroller, entries]);

  // The cap is mentioned just while ads are hidden, as its text points to showing them.
  const isCapped = backfillCapped && !showAds;
  if (!hasMore && !error && !isCapped) return null;
  // The first state that fits wins: loading, then error, then the cap. The plain button stays for
  // when more can be fetched by hand.
  let content: ReactNode = <Button onClick={onLoadMore}>{t('inspiration.loadMore')}</Button>;
  if (loadingMore) {
    content = (
      <>
        <Spinner />
        {t('inspiration.loadingMore')}
      </>
    );
  } else if (error) {
    content = (
      <>
        <ToneIcon tone="danger" />
        {t('inspiration.connectionFailed')}: {explainFeedError(error, t)}
        <Button onClick={onLoadMore}>{t('inspiration.retry')}</Button>
      </>
    );
  } else if (isCapped) {
    content = t('inspiration.adFilter.stopped', { showAds: t('inspiration.adFilter.showAds') });
  }
  return (
    <div ref={end} className="entry-more" role={error ? 'alert' : 'status'}>
      {content}
    </div>
  );
}
