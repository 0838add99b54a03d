import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';

interface CardWallProps<Item> {
  items: readonly Item[];
  keyOf: (item: Item) => string;
  /** Neighbours of one group share a row, where they fit into one. */
  groupOf?: (item: Item) => unknown;
  /** The group that the user was led to: it comes into sight, and stands out. */
  wanted?: unknown;
  /** Under the square picture, in pixels. */
  bodyHeight: number;
  /** A card, and how wide its picture is drawn. */
  children: (item: Item, width: number) => ReactNode;
}

const LEAST_WIDTH = 188;
const GAP = 12;

/** Cards with square pictures that share the width. Only the rows in sight are drawn. */
export function CardWall<Item>(props: CardWallProps<Item>) {
  const { items, keyOf, groupOf = keyOf, wanted, bodyHeight, children } = props;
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
  const filled = fillRows(items, columns, groupOf);
  const rows = useVirtualizer({
    count: width > 0 ? filled.length : 0,
    getScrollElement: () => wall.current?.parentElement ?? null,
    estimateSize: () => height,
    gap: GAP,
    overscan: 2,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another width gives all rows another height
  useLayoutEffect(() => rows.measure(), [height, rows]);
  const isWanted = (item: Item) => wanted !== undefined && groupOf(item) === wanted;
  const wantedRow = width > 0 ? filled.findIndex((row) => row.some(isWanted)) : -1;
  const isFound = wantedRow >= 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, as soon as it is there; then the user scrolls
  useEffect(() => {
    if (isFound) rows.scrollToIndex(wantedRow, { align: 'center' });
  }, [wanted, isFound]);

  return (
    <ul ref={wall} className="series-wall" style={{ height: rows.getTotalSize() }}>
      {rows.getVirtualItems().flatMap(({ index, start }) =>
        filled[index]?.map((item, column) => (
          <li
            key={keyOf(item)}
            data-wanted={isWanted(item) || undefined}
            style={{ top: start, left: column * (cardWidth + GAP), width: cardWidth, height }}
          >
            {children(item, cardWidth)}
          </li>
        )),
      )}
    </ul>
  );
}

function fillRows<Item>(items: readonly Item[], columns: number, groupOf: (item: Item) => unknown): Item[][] {
  const rows: Item[][] = [];
  for (let from = 0, to = 0; from < items.length; from = to) {
    const group = groupOf(items[from]!);
    while (to < items.length && groupOf(items[to]!) === group) to++;
    const isFitting = (rows.at(-1)?.length ?? columns) + to - from <= columns;
    if (!isFitting) rows.push([]);
    for (const item of items.slice(from, to)) {
      if (rows.at(-1)!.length === columns) rows.push([]);
      rows.at(-1)!.push(item);
    }
  }
  return rows;
}
