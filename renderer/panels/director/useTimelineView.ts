import { useCallback, useLayoutEffect, useRef, useState } from 'react';
import { clampDirectorZoom, DIRECTOR_ZOOM, maxDirectorZoom, scrollLeftForZoom } from './timelineScale';

/** The names of the tracks stand in the view, at its left edge. In pixels, as in the style sheet. */
const RAIL_WIDTH = 88;

/** The part of the timeline that is in sight. */
export function useTimelineView(visibleSeconds: number) {
  const view = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  const [wantedZoom, setZoom] = useState(DIRECTOR_ZOOM.fit);
  const maxZoom = maxDirectorZoom(visibleSeconds, Math.max(1, width));
  const zoom = Math.min(wantedZoom, maxZoom);

  const nextScroll = useRef<number>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the new width is there once the zoom is drawn
  useLayoutEffect(() => {
    if (view.current && nextScroll.current !== undefined) view.current.scrollLeft = nextScroll.current;
    nextScroll.current = undefined;
  }, [zoom]);

  /** What lies at `x` stays where it is; without it, the middle. */
  function zoomTo(wanted: number, x = width / 2): void {
    const to = clampDirectorZoom(wanted, maxZoom);
    if (to === zoom) return;
    const scrollLeft = view.current?.scrollLeft ?? 0;
    nextScroll.current = scrollLeftForZoom({ scrollLeft, width, x, from: zoom, to });
    setZoom(to);
  }
  function fit(): void {
    setZoom(DIRECTOR_ZOOM.fit);
    view.current?.scrollTo({ left: 0 });
  }

  /** Turns the page when the playhead runs out of sight; `share` is its place on the whole timeline. */
  function follow(share: number): void {
    if (!view.current || zoom <= DIRECTOR_ZOOM.fit) return;
    const x = share * width * zoom;
    const { scrollLeft } = view.current;
    if (x < scrollLeft || x > scrollLeft + width) view.current.scrollLeft = x;
  }

  const turnWheel = useRef<(event: WheelEvent) => void>(undefined);
  turnWheel.current = (event) => {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    const { left } = view.current!.getBoundingClientRect();
    const step = event.deltaY > 0 ? -DIRECTOR_ZOOM.step : DIRECTOR_ZOOM.step;
    zoomTo(zoom + step, event.clientX - left - RAIL_WIDTH);
  };
  const attach = useCallback((element: HTMLDivElement) => {
    view.current = element;
    const measure = () => setWidth(Math.max(0, element.clientWidth - RAIL_WIDTH));
    const watch = new ResizeObserver(measure);
    watch.observe(element);
    measure();
    const turn = (event: WheelEvent) => turnWheel.current?.(event);
    // The window would zoom its page otherwise.
    element.addEventListener('wheel', turn, { passive: false });
    return () => {
      watch.disconnect();
      element.removeEventListener('wheel', turn);
      view.current = null;
    };
  }, []);

  return { attach, width, zoom, maxZoom, zoomTo, fit, follow };
}
