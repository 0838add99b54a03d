/*
 * Draws the navigation of the reader: search, three fixed entries, and the user's feeds beneath
 * their categories. listSources flattens categories and feeds into one list of rows, of which
 * RowsInSight draws those in sight. Each row has a text key from keyOf, and the tab stop, the busy
 * state, a refusal and the context menu all find their row by it. A press on an entry goes through
 * show, which sets the filter and turns to the articles; only the reports entry changes the view
 * alone.
 */
import { Inbox, Newspaper, Star } from 'lucide-react';
import { type MouseEvent, type ReactNode, useState } from 'react';
import type { InspirationCategory, InspirationFeed } from '../../../common/feeds';
import { groupBy } from '../../../common/lists';
import { useTranslation } from '../../language';
import { ContextMenu, RowsInSight, SearchField } from '../../widgets';
import { UnreadDot } from './articles/InspirationEntryCard';
import type { FilterChange } from './createInspirationFeed';
import { SourceDialogs } from './SourceDialogs';
import { CategoryRow, FeedRow } from './SourceRows';
import type { InspirationFeedState } from './useInspirationFeed';
import { useRowKeys } from './useRowKeys';
import { type Source, useSourceMenu } from './useSourceMenu';
import '../../frame/sidebar/ProjectSidebar.css';
import './InspirationSidebar.css';

export type SubscriptionView = 'articles' | 'dailyReports';

interface InspirationSidebarProps {
  feed: InspirationFeedState;
  subscriptionView: SubscriptionView;
  onSubscriptionViewChange: (view: SubscriptionView) => void;
  unreadReportCount: number;
  onFilterChange: (change: FilterChange) => void;
  searchQuery: string;
  onSearchChange: (text: string) => void;
}

const ROW_HEIGHT = 31;
/** Stand above the sources. */
const FIXED = ['reports', 'all', 'bookmarks'];

/** The user's sources, and what lies beside them. */
export function InspirationSidebar(props: InspirationSidebarProps) {
  const { feed, subscriptionView, onSubscriptionViewChange, unreadReportCount, onFilterChange } = props;
  const { t } = useTranslation();
  const { categories, feeds, filter } = feed;
  const [expanded, setExpanded] = useExpanded(categories);
  // Wrapped because `expand` needs setExpanded, while the menu wants just the id of a category to
  // open.
  const menu = useSourceMenu(feed, (categoryId) => expand(categoryId));
  const { stop, keys } = useRowKeys('reports');
  const isReading = subscriptionView === 'articles';
  const { categoryId, feedId, starred } = filter;

  // Without a category there is nothing to open. The set is copied first, since the one in state
  // must stay unchanged.
  function expand(id: number | undefined) {
    if (id !== undefined) setExpanded((open) => new Set(open).add(id));
  }
  function show(change: FilterChange) {
    menu.forget();
    onSubscriptionViewChange('articles');
    // Category, feed and bookmarks exclude each other, so all three are cleared before the new one
    // is set: { feedId: 7 } goes out with categoryId and starred undefined. Search and time range
    // aren't mentioned in the change.
    onFilterChange({ categoryId: undefined, feedId: undefined, starred: undefined, ...change });
  }

  const rows = listSources(categories, feeds, expanded);
  // The row at which the Tab key would stop may have gone, and a long list draws only what is in sight.
  const stopAt = FIXED.includes(stop) || rows.some((row) => keyOf(row) === stop) ? stop : 'reports';
  // With more than 50 rows the one that holds the stop may not be drawn at all. The reports entry
  // then takes the Tab key as well, so that the keyboard always finds a way into the list.
  const isStopInDoubt = rows.length > 50;
  // Undefined while the reports are shown, so that no feed is marked as current and no category as
  // holding it.
  const chosenFeed = isReading ? feeds.find(({ id }) => id === feedId) : undefined;
  // Called as a plain function. As a component defined in here it would be a new type at each
  // render, and its buttons would be mounted anew and lose the focus.
  const fixed = (key: string, icon: ReactNode, label: string, isCurrent: boolean, onClick: () => void) => (
    <button
      type="button"
      className="sidebar-row"
      data-row={key}
      tabIndex={key === stopAt || (key === 'reports' && isStopInDoubt) ? 0 : -1}
      aria-current={isCurrent ? 'page' : undefined}
      onClick={onClick}
    >
      {icon}
      <span className="sidebar-row__name">{label}</span>
      {key === 'reports' && unreadReportCount > 0 && <UnreadDot />}
    </button>
  );

  return (
    <nav className="centred-page__nav" aria-label={t('inspiration.feeds')}>
      <ContextMenu entries={menu.entries}>
        <div
          {...keys}
          className="reader-nav"
          onContextMenuCapture={(event) => menu.aim(sourceAt(event, categories, feeds))}
        >
          <SearchField
            label={t('inspiration.search')}
            value={props.searchQuery}
            onChange={props.onSearchChange}
          />
          {fixed('reports', <Newspaper size={16} />, t('inspiration.tabs.dailyReports'), !isReading, () =>
            onSubscriptionViewChange('dailyReports'),
          )}
          {fixed(
            'all',
            <Inbox size={16} />,
            t('inspiration.all'),
            isReading && !categoryId && !feedId && !starred,
            () => show({}),
          )}
          {fixed(
            'bookmarks',
            <Star size={16} fill={starred ? 'currentColor' : 'none'} />,
            t('inspiration.bookmarks'),
            isReading && starred === true,
            // A second press leaves them; from the reports it comes here.
            () => show({ starred: isReading && starred ? undefined : true }),
          )}
          {categories.length > 0 && <h2>{t('inspiration.categories')}</h2>}
          <div className="reader-sources">
            <RowsInSight rows={rows} keyOf={keyOf} height={ROW_HEIGHT}>
              {(row) => {
                // The same text goes to the row, to the tab stop and to the menu, so a change to
                // its form has to suit them all.
                const key = keyOf(row);
                const shared = { rowKey: key, isStop: stopAt === key, isBusy: menu.isBusy(key) };
                return (
                  <>
                    {row.kind === 'category' ? (
                      <CategoryRow
                        {...shared}
                        title={row.category.title}
                        count={row.count}
                        isExpanded={expanded.has(row.category.id)}
                        isCurrent={isReading && categoryId === row.category.id}
                        holdsCurrent={chosenFeed?.category?.id === row.category.id}
                        onSelect={() => {
                          // Choosing a category opens it too, and a second press does not close
                          // it.
                          expand(row.category.id);
                          show({ categoryId: row.category.id });
                        }}
                        onAddSource={menu.addSource}
                      />
                    ) : (
                      <FeedRow
                        {...shared}
                        title={row.feed.title}
                        isCurrent={chosenFeed?.id === row.feed.id}
                        onSelect={() => show({ feedId: row.feed.id })}
                      />
                    )}
                    {menu.refusedAt(key)}
                  </>
                );
              }}
            </RowsInSight>
          </div>
        </div>
      </ContextMenu>
      <SourceDialogs feed={feed} menu={menu} />
    </nav>
  );
}

/** Those that are there at first are open, later ones closed until somebody goes there. */
function useExpanded(categories: InspirationCategory[]) {
  // Undefined until somebody opens a category; from then on it takes the place of `first`.
  const [chosen, setExpanded] = useState<ReadonlySet<number>>();
  const [first, setFirst] = useState<ReadonlySet<number>>();
  // Set during the render, which React then repeats at once, so the categories don't appear closed
  // first. The check of `first` ends this after one round, and an empty list is passed over
  // because the categories may still be on their way.
  if (!first && categories.length > 0) setFirst(new Set(categories.map(({ id }) => id)));
  // With categories 1 and 2 at first, both are open. If 3 comes later it is closed, and opening it
  // makes `chosen` 1, 2 and 3, as each change starts from what is open now.
  const expanded = chosen ?? first ?? new Set<number>();
  return [
    expanded,
    (change: (open: ReadonlySet<number>) => ReadonlySet<number>) => setExpanded(change(expanded)),
  ] as const;
}

type SourceRow =
  | { kind: 'category'; category: InspirationCategory; count: number }
  | { kind: 'feed'; feed: InspirationFeed };

/**
 * The kind in front keeps category 5 and feed 5 apart. sourceAt splits the key at the space, so
 * neither part may contain one.
 */
const keyOf = (row: SourceRow) =>
  row.kind === 'category' ? `category ${row.category.id}` : `feed ${row.feed.id}`;

/**
 * Two categories with 2 and 3 feeds, of which only the first is open, give four rows: the first
 * category, its 2 feeds, and the second category.
 */
function listSources(
  categories: InspirationCategory[],
  feeds: InspirationFeed[],
  expanded: ReadonlySet<number>,
): SourceRow[] {
  const byCategory = groupBy(feeds, ({ category }) => category?.id);
  return categories.flatMap((category): SourceRow[] => {
    // The count is taken from `own` and not from `shown`, so a closed category still tells how
    // many feeds it has.
    const own = byCategory.get(category.id) ?? [];
    const shown = expanded.has(category.id) ? own : [];
    return [
      { kind: 'category', category, count: own.length },
      ...shown.map((feed) => ({ kind: 'feed' as const, feed })),
    ];
  });
}

/** What the right mouse button or the menu key is meant for. */
function sourceAt(event: MouseEvent, categories: InspirationCategory[], feeds: InspirationFeed[]): Source {
  // The press may land on an icon or a text inside the row, so the search goes upwards. Outside of
  // all rows the key is empty, which ends as "blank".
  const row = (event.target as Element).closest<HTMLElement>('[data-row]')?.dataset.row ?? '';
  const [kind, id] = row.split(' ');
  // The id comes out of the page as text and has to be a number for the comparison. A fixed entry
  // such as "all", or an id that is no longer known, falls through to "blank".
  const category = kind === 'category' && categories.find((known) => known.id === Number(id));
  if (category) return { kind: 'category', category };
  const feed = kind === 'feed' && feeds.find((known) => known.id === Number(id));
  return feed ? { kind: 'feed', feed } : { kind: 'blank' };
}
