import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';

interface RowsInSightProps<Row> {
  rows: readonly Row[];
  keyOf: (row: Row) => string;
  /** Of one row, in pixels. */
  height: number;
  children: (row: Row) => ReactNode;
}

/** A list within a scrolling element that draws only what can be seen of it: projects collect thousands of things. */
export function RowsInSight<Row>({ rows, keyOf, height, children }: RowsInSightProps<Row>) {
  const list = useRef<HTMLDivElement>(null);
  const [top, setTop] = useState(0);
  // Whatever stands above the list may have changed with any drawing.
  useLayoutEffect(() => {
    const scroller = scrollerOf(list.current);
    if (!list.current || !scroller) return;
    const distance = list.current.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
    setTop(Math.round(distance + scroller.scrollTop));
  });
  const drawn = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scrollerOf(list.current),
    getItemKey: (index) => keyOf(rows[index]!),
    estimateSize: () => height,
    overscan: 5,
    scrollMargin: top,
  });
  return (
    <div ref={list} style={{ position: 'relative', height: drawn.getTotalSize() }}>
      {drawn.getVirtualItems().map(({ key, index, start }) => (
        <div key={key} style={{ position: 'absolute', top: start - top, width: '100%' }}>
          {children(rows[index]!)}
        </div>
      ))}
    </div>
  );
}

function scrollerOf(element: Element | null): Element | null {
  for (let outer = element?.parentElement; outer; outer = outer.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(outer).overflowY)) return outer;
  }
  return document.scrollingElement ?? document.documentElement;
}
