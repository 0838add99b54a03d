/*
 * Keeps the scroll offset and the visible size of a list as React state. An effect measures once
 * on mount and again after scrolling or a change of size; a changed list or scroller starts it
 * afresh.
 */
import { type RefObject, useLayoutEffect, useState } from 'react';

interface ScrollView {
  scrollTop: number;
  viewportHeight: number;
  width: number;
}

/** What can be seen of a list in the column that scrolls it. */
export function useScrollView(list: RefObject<HTMLElement | null>, scroller: HTMLElement | null): ScrollView {
  const [view, setView] = useState<ScrollView>({ scrollTop: 0, viewportHeight: 900, width: 0 });
  useLayoutEffect(() => {
    const box = list.current;
    if (!box || !scroller) return;
    let frame = 0;
    const measure = () => {
      frame = 0;
      // With the list 200 px down in its offset parent, a scroll of 500 gives 300, and one of 120
      // gives 0.
      const next = {
        scrollTop: Math.max(0, scroller.scrollTop - box.offsetTop),
        viewportHeight: scroller.clientHeight,
        width: box.clientWidth,
      };
      // Handing back the same object spares a render.
      setView((last) => (isSame(last, next) ? last : next));
    };
    const measureSoon = () => {
      // At most one measurement waits per frame; `measure` resets the number to allow the next.
      frame ||= requestAnimationFrame(measure);
    };
    measure();
    scroller.addEventListener('scroll', measureSoon, { passive: true });
    const observer = new ResizeObserver(measure);
    observer.observe(scroller);
    observer.observe(box);
    return () => {
      cancelAnimationFrame(frame);
      scroller.removeEventListener('scroll', measureSoon);
      observer.disconnect();
    };
  }, [list, scroller]);
  return view;
}

function isSame(a: ScrollView, b: ScrollView): boolean {
  return a.scrollTop === b.scrollTop && a.viewportHeight === b.viewportHeight && a.width === b.width;
}
