import { useVirtualizer } from '@tanstack/react-virtual';
import { Fragment, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';

interface RowsInSightProps<Row> {
  rows: readonly Row[];
  keyOf: (row: Row) => string;
  /** Of a usual row, in pixels. */
  height: number;
  /** The position of the row that the keys are at: it comes into sight. */
  active?: number;
  children: (row: Row, position: number) => ReactNode;
}

/** So few are drawn sooner than it is found out which of them can be seen. */
const FEW = 50;

/** A list within a scrolling element that draws only what can be seen of it: projects collect thousands of things. */
export function RowsInSight<Row>(props: RowsInSightProps<Row>) {
  const { rows, keyOf, children } = props;
  if (rows.length > FEW) return <LongList {...props} />;
  return rows.map((row, position) => <Fragment key={keyOf(row)}>{children(row, position)}</Fragment>);
}

function LongList<Row>({ rows, keyOf, height, active = -1, children }: RowsInSightProps<Row>) {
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
    // A row that is hidden has none: then all others would seem to fit in sight.
    measureElement: (row) => row.getBoundingClientRect().height || height,
    overscan: 5,
    scrollMargin: top,
  });
  useEffect(() => {
    if (active >= 0) drawn.scrollToIndex(active);
  }, [active, drawn]);
  return (
    <div ref={list} style={{ position: 'relative', height: drawn.getTotalSize() }}>
      {drawn.getVirtualItems().map(({ key, index, start }) => (
        <div
          key={key}
          ref={drawn.measureElement}
          data-index={index}
          style={{ position: 'absolute', top: start - top, width: '100%' }}
        >
          {children(rows[index]!, index)}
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
