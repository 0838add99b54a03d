import { type ElementReader, type FilmSpan, showsAt, spanOnFilm } from '../composition/times';

export const documentReader: ElementReader<Element> = {
  attribute: (element, name) => element.getAttribute(name),
  parent: (element) => element.parentElement,
};

const HIDDEN = 'data-film-hidden';
const TIMED = '.clip, .caption-group, video, audio, [data-composition-src]';
const spans = new WeakMap<Element, FilmSpan>();

/**
 * Clips are hidden by a rule, not by inline style, which GSAP writes itself; and by `visibility`, so that
 * scripts can measure them. A visible child would show through a hidden parent, hence the second selector.
 */
export function addHidingRule(): void {
  const style = document.createElement('style');
  style.textContent =
    // A transition would keep them in sight for a while.
    `[${HIDDEN}], [${HIDDEN}] * { visibility: hidden !important; transition: none !important; }` +
    // Without weight: any rule of the page wins.
    ':where(html, body) { margin: 0; }';
  (document.head ?? document.documentElement).prepend(style);
}

export function showClips(time: number): void {
  for (const element of document.querySelectorAll(TIMED)) {
    if (!element.hasAttribute('data-start')) continue;
    let span = spans.get(element);
    if (!span) {
      span = spanOnFilm(element, documentReader);
      spans.set(element, span);
    }
    const hide = !showsAt(time, span);
    if (element.hasAttribute(HIDDEN) !== hide) element.toggleAttribute(HIDDEN, hide);
  }
}

export function isHidden(element: Element): boolean {
  return element.closest(`[${HIDDEN}]`) !== null;
}
