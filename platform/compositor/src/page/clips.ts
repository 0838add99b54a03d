import { type ElementReader, type FilmSpan, showsAt, spanOnFilm } from '../composition/times';

export const documentReader: ElementReader<Element> = {
  attribute: (element, name) => element.getAttribute(name),
  parent: (element) => element.parentElement,
};

const HIDDEN = 'data-film-hidden';
/** The value of the mark on clips that are about to show. */
const ENTERING = 'entering';
const TIMED = '.clip, .caption-group, video, audio, [data-composition-src]';
const spans = new WeakMap<Element, FilmSpan>();

/**
 * Clips are hidden by a rule, not by inline style, which GSAP writes itself; and by `visibility`, so that
 * scripts can measure them. A visible child would show through a hidden parent, hence the second selector.
 */
export function addHidingRule(): void {
  const style = document.createElement('style');
  const all = ['', ' *', '::before', '::after', ' *::before', ' *::after'];
  const allOf = (mark: string): string => all.map((part) => mark + part).join();
  style.textContent =
    `${allOf(`[${HIDDEN}=""]`)} { visibility: hidden !important; }` +
    // A transition would keep them in sight for a while, and let them enter late.
    `${allOf(`[${HIDDEN}]`)} { transition: none !important; }` +
    // Without weight: any rule of the page wins.
    ':where(html, body) { margin: 0; }';
  (document.head ?? document.documentElement).prepend(style);
}

export function showClips(time: number): void {
  const entering: Element[] = [];
  for (const element of document.querySelectorAll(TIMED)) {
    if (!element.hasAttribute('data-start')) continue;
    let span = spans.get(element);
    if (!span) {
      span = spanOnFilm(element, documentReader);
      spans.set(element, span);
    }
    const hide = !showsAt(time, span);
    if (element.hasAttribute(HIDDEN) === hide) continue;
    element.setAttribute(HIDDEN, hide ? '' : ENTERING);
    if (!hide) entering.push(element);
  }
  if (entering.length === 0) return;
  // Has the styles worked out: what changes from now on may take its time.
  document.getAnimations();
  for (const element of entering) element.removeAttribute(HIDDEN);
}

export function isHidden(element: Element): boolean {
  return element.closest(`[${HIDDEN}]`) !== null;
}
