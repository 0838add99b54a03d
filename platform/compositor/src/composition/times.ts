/** Times closer than this are the same: a clip that starts at 0.1 + 0.2 s must not come one frame late. */
const TOLERANCE = 0.0001;

/** When something shows, in seconds of the film; without an end it stays. */
export interface FilmSpan {
  start: number;
  end?: number;
}

export function showsAt(time: number, { start, end }: FilmSpan): boolean {
  return time > start - TOLERANCE && (end === undefined || time < end - TOLERANCE);
}

/** A number as an attribute spells it; undefined when it is missing or no number. */
export function readNumber(value: string | null | undefined): number | undefined {
  if (!value?.trim()) return undefined;
  const number = Number(value);
  return Number.isFinite(number) ? number : undefined;
}

/** How to read an element: of the parsed text in the program, of the document in the page. */
export interface ElementReader<Element> {
  attribute(element: Element, name: string): string | null | undefined;
  parent(element: Element): Element | null | undefined;
}

/**
 * When an element shows. One without times of its own shows with the nearest timed element around it.
 * Everything counts on one clock, but the times of a sub-page count from the start of the element that holds it.
 */
export function spanOnFilm<Element>(element: Element, reader: ElementReader<Element>): FilmSpan {
  const start = readNumber(reader.attribute(element, 'data-start'));
  if (start === undefined) {
    const outer = reader.parent(element);
    return outer ? spanOnFilm(outer, reader) : { start: 0 };
  }
  const from = start + hostStart(element, reader);
  const duration = readNumber(reader.attribute(element, 'data-duration'));
  return { start: from, end: duration === undefined ? undefined : from + duration };
}

/** The film time at which the sub-page around an element starts; 0 in the main page. */
export function hostStart<Element>(element: Element, reader: ElementReader<Element>): number {
  for (let outer = reader.parent(element); outer; outer = reader.parent(outer)) {
    if (reader.attribute(outer, 'data-composition-src') != null) return spanOnFilm(outer, reader).start;
  }
  return 0;
}
