import { readNumber } from '../composition/times';
import { type Remark, warning } from './Finding';
import { blankOut, type LintedPage, ownStyles, type StyleText } from './LintedPage';

/** Comments, and rules that hold others, as for print or for narrow windows: up to three levels of braces. */
const NOT_PLAIN = /\/\*[\s\S]*?\*\/|@[^{};@]*{[^{}]*(?:{[^{}]*(?:{[^{}]*}[^{}]*)*}[^{}]*)*}/g;

/**
 * A page that is turned easily keeps its old size in the styles: then half of the film is empty, or cut off. The body
 * counts as well, since nothing shows outside of it.
 */
export function hasSizeOfFilm(page: LintedPage): Remark[] {
  const { root } = page;
  if (!root) return [];
  const styles = ownStyles(page);
  const boxes = [
    { name: `#${root.attributes.id}`, isOwn: ({ element }: StyleText) => element === root },
    { name: 'body', isOwn: ({ element }: StyleText) => element.tag === 'body' },
  ];
  return boxes.flatMap(({ name, isOwn }) => {
    // What stands at the element itself holds, wherever the sheets stand.
    const given = [...styles.flatMap((style) => rulesFor(name, style)), ...styles.filter(isOwn)];
    return ['width', 'height'].flatMap((side) => {
      const { size = '', at = 0 } = given.flatMap((style) => declarations(side, style)).at(-1) ?? {};
      const pixels = /^([\d.]+)px/i.exec(size)?.[1];
      const film = readNumber(root.attributes[`data-${side}`]);
      if (!pixels || !film || Number(pixels) === film) return [];
      const message = `The ${side} of "${name}" is ${size}, but data-${side} of the root is ${film}: give both the size of the film.`;
      return [warning('size-differs', at, message)];
    });
  });
}

/** What the sheet gives to all that `name` alone selects. */
function rulesFor(name: string, { css, start, element }: StyleText): StyleText[] {
  if (element.tag !== 'style') return [];
  // Looked for from their beginnings only: what is blanked out may be long, such as a font that the sheet holds.
  return [...blankOut(css, NOT_PLAIN).matchAll(/(?<![^{};])([^{};]*){([^{}]*)}/g)].flatMap(
    ({ index, 1: names = '', 2: body = '' }) =>
      names.split(',').some((one) => one.trim() === name)
        ? [{ css: body, start: start + index + names.length + 1, element }]
        : [],
  );
}

function declarations(property: string, { css, start }: StyleText): { size: string; at: number }[] {
  const pattern = new RegExp(`(?<![\\w-])${property}\\s*:\\s*([^;]+)`, 'gi');
  return [...css.matchAll(pattern)].map(({ index, 1: size = '' }) => ({
    size: size.trim(),
    at: start + index,
  }));
}
