import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { GiphyGif } from '../../../../common/stock';
import { STOCK_GRID, STOCK_LOAD_MORE_DISTANCE, type StockMediaTab } from '../../../stores';
import { GiphyCard, layoutVirtualGrid, PexelsCard, type PexelsItem } from '../../../widgets';
import type { StockFeed } from './useStockFeed';

interface StockWallProps {
  tab: StockMediaTab;
  feed: StockFeed;
  /** Gets the position of the one that was pressed. */
  onPreview: (position: number) => void;
}

/** So fine is the place known to which the wall is scrolled: the rows in reserve make up for it. */
const SCROLL_STEP = 60;

/** The results; only those near what is in sight are drawn, and more are asked for before the end comes. */
export function StockWall({ tab, feed, onPreview }: StockWallProps) {
  const { shown, loadMore, statusOf, take } = feed;
  const items = shown?.items ?? [];
  const wall = useRef<HTMLDivElement>(null);
  const [scrollTop, setScrollTop] = useState(0);
  const [box, setBox] = useState({ width: 600, height: 400 });
  useLayoutEffect(() => {
    const element = wall.current;
    if (!element) return;
    const measure = () => setBox({ width: element.clientWidth, height: element.clientHeight });
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  function loadNearEnd() {
    const { scrollHeight, scrollTop: top, clientHeight } = wall.current!;
    if (scrollHeight - top - clientHeight <= STOCK_LOAD_MORE_DISTANCE) loadMore();
  }
  // A page may not even fill a large window.
  // biome-ignore lint/correctness/useExhaustiveDependencies: looked at when there is more, or more room
  useEffect(loadNearEnd, [items.length, box]);

  const view = { scrollTop, viewportHeight: box.height, width: box.width, itemCount: items.length };
  const { tileWidth, rowHeight, totalHeight, from, to, placeOf } = layoutVirtualGrid(STOCK_GRID, view);
  return (
    <div
      ref={wall}
      className="stock-wall"
      onScroll={({ currentTarget }) => {
        setScrollTop(Math.floor(currentTarget.scrollTop / SCROLL_STEP) * SCROLL_STEP);
        loadNearEnd();
      }}
    >
      <div style={{ height: totalHeight }}>
        {items.slice(from, to).map((item, at) => {
          const card = {
            importStatus: statusOf(item),
            onSelect: () => onPreview(from + at),
            onImport: take,
            style: {
              ...placeOf(from + at),
              position: 'absolute' as const,
              width: tileWidth,
              height: rowHeight - STOCK_GRID.gap,
            },
          };
          return tab === 'giphy' ? (
            <GiphyCard key={item.id} item={item as GiphyGif} {...card} />
          ) : (
            <PexelsCard
              key={item.id}
              item={item as PexelsItem}
              type={tab === 'pexels-video' ? 'video' : 'photo'}
              {...card}
            />
          );
        })}
      </div>
    </div>
  );
}
