import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import type { ChatMessage } from '../../../common/chat';
import { RowHeights } from './rowHeights';

/** So many of the newest messages are drawn at first. */
const FIRST_ROWS = 12;
/** From here on a reader who comes back to the end stays there. */
const NEAR_END = 80;
/** Drawn above and below what is in sight, so that no gap shows while scrolling. */
const SPARE = 1200;

/**
 * Draws of a long chat what is in sight, and keeps the view where the reader is: at the end, until the reader leaves
 * it, else at the message that is being read, whatever grows above or below. One's own message leads to the end.
 */
export function useChatScroll(messages: readonly ChatMessage[], box: RefObject<HTMLElement | null>) {
  const count = messages.length;
  const [heights] = useState(() => new RowHeights());
  // Counted from the end: older messages may come in above.
  const [range, setRange] = useState({ first: FIRST_ROWS, last: 0 });
  const [isAway, setAway] = useState(false);
  const place = useRef<Place>({ isAtEnd: true, scrollTop: 0 });
  const newestId = messages.at(-1)?.id;
  const newest = useRef(newestId);
  if (newest.current !== newestId) {
    if (hasOwnAfter(messages, newest.current)) place.current.isAtEnd = true;
    newest.current = newestId;
  }

  // Until the reader leaves the end, new messages belong to what is in sight.
  const { isAtEnd } = place.current;
  const to = isAtEnd ? count : Math.max(1, count - range.last);
  const from = Math.min(Math.max(0, count - range.first), to - 1);

  function choose(): void {
    const scroller = box.current;
    if (!scroller?.clientHeight) return;
    const { scrollTop, clientHeight } = scroller;
    const { isAtEnd, row } = place.current;
    // Counted from a row that is there: where the others lie is a guess.
    let first = -1;
    if (isAtEnd) first = count - heights.countFrom(messages, count - 1, -1, clientHeight);
    else if (row?.isConnected) first = messages.findIndex(({ id }) => id === row.dataset.id);
    if (first < 0) first = Math.min(count - 1, heights.countFrom(messages, 0, 1, scrollTop));
    const rowsIn = (step: 1 | -1, height: number) => heights.countFrom(messages, first, step, height);
    const last = first + rowsIn(1, clientHeight);
    // While there is enough on both sides, nothing is drawn anew.
    const hasSpare =
      (from === 0 || from <= first - rowsIn(-1, SPARE / 2)) &&
      (to >= count || to >= first + rowsIn(1, clientHeight + SPARE / 2)) &&
      to - from < 3 * (last - first) + 4 * FIRST_ROWS;
    if (hasSpare) return;
    draw(first - rowsIn(-1, SPARE), first + rowsIn(1, clientHeight + SPARE));
  }

  function draw(nextFrom: number, nextTo: number): void {
    const next = { first: count - Math.max(0, nextFrom), last: count - Math.min(count, nextTo) };
    setRange((now) => (now.first === next.first && now.last === next.last ? now : next));
  }

  /** After anything has changed its height, before it is painted. */
  function settle(): void {
    const scroller = box.current;
    if (!scroller) return;
    for (const row of rowsOf(scroller)) heights.measure(row.dataset.id ?? '', row.offsetHeight);
    holdPlace(scroller, place.current);
    choose();
  }
  const latest = useRef({ settle, choose });
  latest.current = { settle, choose };

  useLayoutEffect(() => latest.current.settle());
  useLayoutEffect(() => {
    const scroller = box.current;
    if (!scroller) return;
    const observer = new ResizeObserver(() => latest.current.settle());
    observer.observe(scroller);
    if (scroller.firstElementChild) observer.observe(scroller.firstElementChild);
    return () => observer.disconnect();
  }, [box]);

  return {
    from,
    to,
    above: heights.between(messages, 0, from, 'above'),
    // The last message is always there: it may be growing.
    below: to < count ? heights.between(messages, to, count - 1, 'below') : 0,
    isAway,
    onScroll() {
      const scroller = box.current;
      if (!scroller) return;
      readPlace(scroller, place.current);
      setAway(!place.current.isAtEnd);
      // From now on the end of what is drawn no longer moves by itself.
      if (isAtEnd && !place.current.isAtEnd) draw(from, to);
      choose();
    },
    toEnd() {
      place.current.isAtEnd = true;
      setAway(false);
      draw(count - FIRST_ROWS, count);
    },
  };
}

interface Place {
  isAtEnd: boolean;
  scrollTop: number;
  /** The topmost message in sight. */
  row?: HTMLElement;
  /** What is read of it, and where that lay in the list: a long reply is still being drawn above. */
  mark?: HTMLElement;
  markTop?: number;
}

function rowsOf(scroller: HTMLElement): HTMLElement[] {
  // Not by a selector: a long reply has thousands of elements.
  const items = [...(scroller.firstElementChild?.children ?? [])] as HTMLElement[];
  return items.filter(({ dataset }) => dataset.id);
}

/** What the user's scrolling says. */
function readPlace(scroller: HTMLElement, place: Place): void {
  const hasLeft = scroller.scrollTop < place.scrollTop;
  const hasComeNearer = scroller.scrollTop > place.scrollTop;
  // The step was taken before what has been drawn above since.
  const moved = movedBy(scroller, place);
  if (moved !== 0) scroller.scrollTop += moved;
  const { scrollTop, scrollHeight, clientHeight } = scroller;
  const toEnd = scrollHeight - scrollTop - clientHeight;
  // The first step away from the end counts: who reads a growing reply from its start must not be pulled along.
  if (toEnd < 2) place.isAtEnd = true;
  else if (hasLeft) place.isAtEnd = false;
  else if (hasComeNearer && toEnd < NEAR_END) place.isAtEnd = true;
  place.scrollTop = scrollTop;
  place.row = rowsOf(scroller).find(
    (row) => row.offsetTop + row.offsetHeight > scrollTop && row.offsetTop < scrollTop + clientHeight,
  );
  // At the end one that was found before will do: looking for it is costly in a long reply.
  if (!place.isAtEnd || !place.mark?.isConnected) place.mark = findMark(scroller, place.row);
  place.markTop = place.mark && topOf(place.mark, scroller);
}

/** The paragraph under the upper edge, or between two paragraphs the next one. */
function findMark(scroller: HTMLElement, row: HTMLElement | undefined): HTMLElement | undefined {
  const { left, top, width } = scroller.getBoundingClientRect();
  const blocks = ':is(.tl-markdown, .tl-markdown__chapter) > :not(.tl-markdown__chapter)';
  for (const below of [20, 36]) {
    const found = document.elementFromPoint?.(left + width / 2, top + below)?.closest(blocks);
    if (found instanceof HTMLElement && row?.contains(found)) return found;
  }
  return row;
}

function topOf(element: HTMLElement, scroller: HTMLElement): number {
  return element.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop;
}

/** How far what is read lies from where it was. */
function movedBy(scroller: HTMLElement, { mark, markTop = 0 }: Place): number {
  const moved = mark?.isConnected ? topOf(mark, scroller) - markTop : 0;
  return Math.abs(moved) < 1 ? 0 : moved;
}

function holdPlace(scroller: HTMLElement, place: Place): void {
  const moved = movedBy(scroller, place);
  if (place.isAtEnd) scroller.scrollTop = scroller.scrollHeight;
  // From where it was: a list that has become shorter may have been pushed up since.
  else if (moved !== 0) scroller.scrollTop = place.scrollTop + moved;
  // A paragraph that was written anew is there no longer.
  if (!place.mark?.isConnected) place.mark = place.row;
  if (moved !== 0 || place.mark === place.row) place.markTop = place.mark && topOf(place.mark, scroller);
  place.scrollTop = scroller.scrollTop;
}

/** Whether the user has said something since this message. */
function hasOwnAfter(messages: readonly ChatMessage[], id: string | undefined): boolean {
  const last = messages.findLast((message) => message.id === id || message.role === 'user');
  return last?.role === 'user' && last.id !== id;
}
