import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';

interface CardWallProps<Item> {
  items: readonly Item[];
  keyOf: (item: Item) => string;
  /** Under the square picture, in pixels. */
  bodyHeight: number;
  /** A card, and how wide its picture is drawn. */
  children: (item: Item, width: number) => ReactNode;
}

const LEAST_WIDTH = 188;
const GAP = 12;

/** Cards with square pictures that share the width. Only the rows in sight are drawn. */
export function CardWall<Item>({ items, keyOf, bodyHeight, children }: CardWallProps<Item>) {
  const wall = useRef<HTMLUListElement>(null);
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    const list = wall.current;
    if (!list) return;
    const measure = () => setWidth(list.clientWidth);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(list);
    return () => observer.disconnect();
  }, []);
  const columns = Math.max(1, Math.floor((width + GAP) / (LEAST_WIDTH + GAP)));
  const cardWidth = Math.floor((width - GAP * (columns - 1)) / columns);
  const height = cardWidth + bodyHeight;
  const rows = useVirtualizer({
    count: width > 0 ? Math.ceil(items.length / columns) : 0,
    getScrollElement: () => wall.current?.parentElement ?? null,
    estimateSize: () => height,
    gap: GAP,
    overscan: 2,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another width gives all rows another height
  useLayoutEffect(() => rows.measure(), [height, rows]);

  return (
    <ul ref={wall} className="series-wall" style={{ height: rows.getTotalSize() }}>
      {rows.getVirtualItems().flatMap(({ index, start }) =>
        items.slice(index * columns, (index + 1) * columns).map((item, column) => (
          <li
            key={keyOf(item)}
            style={{ top: start, left: column * (cardWidth + GAP), width: cardWidth, height }}
          >
            {children(item, cardWidth)}
          </li>
        )),
      )}
    </ul>
  );
}
