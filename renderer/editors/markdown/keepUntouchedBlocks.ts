import remarkFrontmatter from 'remark-frontmatter';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { takeLineEnds, withPlainEnds } from '../documents/lineEnds';
import { changeRows, changesWithin } from './changesWithin';
import { withBareAddresses, withChangedAddresses, withGrownAddresses } from './plainAddresses';
import { isOpenCode, readInParts } from './readInParts';
import { type TopBlock, topBlocksOf } from './topBlocks';

const reader = unified().use(remarkParse).use(remarkGfm).use(remarkFrontmatter);

/** A block of a document, and how its editor writes it. */
export interface Block {
  content: { eq(other: unknown): boolean };
  readonly text: string;
  /** Whether a text reads as exactly this. The editor's own text may be a little off. */
  isSaidBy?(text: string): boolean;
  /** Of a list with several: each is written as a list of its own. */
  readonly points?: readonly Block[];
}

const MANY_POINTS = 20;

/** A list that is followed point by point. */
export const isLong = (points: readonly Block[]) => points.length >= MANY_POINTS;

/**
 * An editor writes Markdown in its own manner and would rewrite a whole file at its first letter. So: `blocks`
 * are those that it has read from `file`, and the answer joins later blocks to a text in which all that nobody
 * touched still reads as it did in the file. `isSame` tells whether two texts say the same. Who has just read the file
 * can hand over where its blocks stand.
 */
export function keepUntouchedBlocks(
  file: string,
  blocks: readonly Block[],
  isSame: (one: string, other: string) => boolean,
  topBlocks?: readonly TopBlock[],
): (later: readonly Block[]) => string {
  // Some Windows programs begin a file with this sign. It is no part of the text, and no reader counts it.
  const mark = file.startsWith('\ufeff') ? '\ufeff' : '';
  const source = withPlainEnds(file.slice(mark.length));
  const { places, definitions } = readPlaces(source, topBlocks);
  const links = `\n\n${definitions.join('\n')}`;
  const keeper = keepPlaces(blocks, places, (one, other) => isSame(one + links, other + links));

  function join(later: readonly Block[]): string {
    const { texts, isEndThere } = keeper.join(later);
    const text = withLineOnTop(
      texts.join('') + (isEndThere ? source.slice(places.at(-1)!.end) : '\n'),
      texts,
    );
    // With more on its line it would be none.
    const isThere = (definition: string) =>
      text
        .split(definition)
        .slice(1)
        .some((rest) => /^[ \t]*(?:\n|$)/.test(rest));
    const lost = definitions.filter((definition) => !isThere(definition));
    return lost.length === 0 ? text : `${text.trimEnd()}\n\n${lost.join('\n')}\n`;
  }

  return (later) =>
    keeper.isUntouched(later) ? file : mark + takeLineEnds(join(later), file.slice(mark.length));
}

/** A line across the page that has come to stand on top would begin a header, if there is another one below. */
function withLineOnTop(text: string, [gap, first]: readonly string[]): string {
  return gap === '' && first === '---' && /\n---[ \t]*(?:\n|$)/.test(text) ? `***${text.slice(3)}` : text;
}

/** Follows blocks that stand one after the other, be it in a file or in a list. */
function keepPlaces(
  blocks: readonly Block[],
  places: readonly Place[],
  isSame: (one: string, other: string) => boolean,
  newGap = '\n\n',
) {
  // With other blocks than the editor's nothing tells which text is whose.
  const originals = places.length === blocks.length ? places : [];
  const knownPlaces = new WeakMap(blocks.map((block, index) => [block, index]));
  const lists = new Map<number, ReturnType<typeof keepPoints>>();
  const changed = new WeakMap<Block, { place: number; text: string }>();

  const isAt = (place: number, { content }: Block) => blocks[place]?.content.eq(content) ?? false;

  /** Where blocks stood in the file; -1 for one that is new. */
  function placesOf(later: readonly Block[]): number[] {
    let next = 0;
    return later.map((block) => {
      const isNext = !knownPlaces.has(block) && isAt(next, block);
      const place = isNext
        ? next
        : (knownPlaces.get(block) ?? blocks.findIndex((_, index) => isAt(index, block)));
      knownPlaces.set(block, place);
      if (place >= 0) next = place + 1;
      return place;
    });
  }

  /** What stands between two blocks that did not follow each other in the file; `next` would have followed the first. */
  function gapBetween(next: number, place: number, isFirst: boolean, told: Set<number>): string {
    const definitions = [next, place].flatMap((at) => {
      const text = originals[at]?.definitions;
      if (!text || told.has(at)) return [];
      told.add(at);
      return text;
    });
    const gap = definitions.flatMap((text) => [text, newGap]).join('');
    return isFirst ? gap : newGap + gap;
  }

  /** What stands between the blocks, and their texts, in turn. */
  function join(later: readonly Block[]): { texts: string[]; isEndThere: boolean } {
    const laterPlaces = placesOf(later);
    const kept = new Set(laterPlaces);
    const texts: string[] = [];
    /** The original that would follow; none does after a block that is new. */
    let next = 0;
    let hasNewPoint = false;
    /** The gaps whose definitions stand. */
    const told = new Set<number>();
    for (const [index, block] of later.entries()) {
      let place = isAt(next, block) ? next : laterPlaces[index]!;
      // A block of the same kind as the one that is gone from here is that one, changed.
      const isChanged =
        place < 0 && next < blocks.length && !kept.has(next) && kindOf(blocks[next]!) === kindOf(block);
      let own = isChanged
        ? textOf(next, block)
        : (originals[place]?.text ?? textOf(listAround(block), block));
      // A paragraph of mere blank space.
      if (own === '') continue;
      if (isChanged) place = next;
      if (block !== later.at(-1) && isOpenCode(own)) own = block.text;
      if (place !== next || hasNewPoint) own = standOut(own, block, texts.at(-1));
      const original = originals[place]?.text;
      hasNewPoint = own !== original && signsIn(own) !== signsIn(original);
      const isInPlace = place === next && !told.has(next) && originals[next]?.gap;
      if (isInPlace) told.add(next);
      texts.push(isInPlace || gapBetween(next, place, texts.length === 0, told), own);
      next = place < 0 ? Number.NaN : place + 1;
    }
    return { texts, isEndThere: next > 0 && next === originals.length };
  }

  /** Who takes a point out of the middle of a long list makes a new one of all points behind it. */
  function listAround({ points }: Block): number {
    const last = points?.at(-1)?.content;
    const hasLast = (list: readonly Block[] = []) =>
      isLong(list) && list.some(({ content }) => content.eq(last));
    return last ? blocks.findIndex((block) => hasLast(block.points)) : -1;
  }

  function textOf(place: number, block: Block): string {
    const known = changed.get(block);
    if (known?.place === place) return known.text;
    const text = change(place, block);
    changed.set(block, { place, text });
    return text;
  }

  /** The changed block in the file's own words, where these can say it. */
  function change(place: number, block: Block): string {
    const [original, before] = [originals[place], blocks[place]];
    if (!original || !before) return block.text;
    if (before.points && isLong(before.points) && original.points?.length === before.points.length) {
      const list = lists.get(place) ?? keepPoints(before.points, original.points, isSame);
      lists.set(place, list);
      const text = block.points && list(block.points);
      if (text !== undefined) return text;
    }
    const text = withChangedAddresses(block.text, before.text);
    if (text.startsWith('|')) return changeRows(original.text, before.text, text, isSame);
    const grown = withGrownAddresses(text);
    const isSaid = (own: string) =>
      block.isSaidBy?.(own) || isSame(own, text) || (grown !== text && isSame(own, grown));
    return (
      changesWithin(original.text, before.text, text).find(isSaid) ??
      changesWithin(original.text, withBareAddresses(before.text), withBareAddresses(grown)).find(isSaid) ??
      text
    );
  }

  return {
    join,
    isUntouched: (later: readonly Block[]) =>
      later.length === blocks.length && later.every((block, index) => isAt(index, block)),
  };
}

/**
 * The points of a list mean nothing to each other, and there can be many: only those that change are written anew.
 * Answers nothing where the file marks them in another way than the editor: it could take them for several lists.
 */
function keepPoints(
  points: readonly Block[],
  originals: readonly Place[],
  isSame: (one: string, other: string) => boolean,
): (later: readonly Block[]) => string | undefined {
  // A list can stand further in, with all its lines.
  const inset = /^ */.exec(originals[0]!.text)![0];
  const isLineOut = new RegExp(`^(?!${inset}|$)`, 'm');
  if (originals.some(({ text }) => isLineOut.test(text))) return () => undefined;
  const places = originals.map((place) => ({
    ...place,
    text: place.text.slice(inset.length).replaceAll(`\n${inset}`, '\n'),
  }));
  const numberOf = (text = '') => /^\d+/.exec(text)?.[0] ?? '';
  /** What it would take for another list. */
  const signOf = (text: string) => /^(?:\d+)?(.)/.exec(text)?.[1];
  const [first, second] = places as [Place, Place];
  // Some files count their points, others begin each with the same number.
  const step = numberOf(first.text) === numberOf(second.text) ? 0 : 1;
  const { join } = keepPlaces(
    points,
    places,
    (one, other) => isSame(one, withNumber(other, numberOf(one))),
    second.gap,
  );

  return (later) => {
    const { texts } = join(later);
    let number = numberOf(first.text) && Number(numberOf(later[0]!.text));
    for (let index = 1; index < texts.length; index += 2) {
      // What the editor writes anew has its own sign. With that of the file, it could become a line across the page.
      const ownSign = number === '' ? /^()[*+-]/ : /^(\d+)[.)]/;
      let text = texts[index]!.replace(ownSign, `$1${signOf(first.text)}`);
      if (signOf(text) !== signOf(first.text) || /^([*-])(?:[ \t]*\1){2,}[ \t]*(?:\n|$)/.test(text))
        return undefined;
      texts[index] = text;
      if (number === '') continue;
      if (text !== places[(index - 1) / 2]?.text) text = withNumber(text, String(number));
      texts[index] = text;
      number = Number(numberOf(text)) + step;
    }
    const text = texts.join('');
    return inset === '' ? text : text.replace(/(^|\n)(?=[^\n])/g, `$1${inset}`);
  };
}

/** What belongs to a point stands as far in as its first word. */
function withNumber(text: string, number: string): string {
  const before = /^\d+/.exec(text)?.[0] ?? '';
  const further = number.length - before.length;
  let moved = text;
  if (further > 0) moved = text.replace(/\n(?=.)/g, `\n${' '.repeat(further)}`);
  // Further in, HTML would take the blank space for its own. A line that is not in at all goes on with the one before.
  if (further < 0)
    moved = text.replace(new RegExp(`\n {${-further}}(?= {${before.length + 2 + further}})`, 'g'), '\n');
  return number + moved.slice(before.length);
}

/**
 * Behind a list, what stands as far in as the words of its last point belongs to that point; that can take less room than
 * the one which stood there before. And two blocks of indented code are one.
 */
function standOut(text: string, block: Block, before = ''): string {
  if (!/^(?: {4}|\t| *(?:[-+*]|\d+[.)])(?:\s|$))/.test(before)) return text;
  if (/^(?: {4}|\t)/.test(text)) return block.text;
  return /^ {1,3}(?![-+*`~]|\d+[.)])\S/.test(text) ? text.trimStart() : text;
}

/** Of the points of a list, with the room that each takes. */
const signsIn = (text = '') => text.match(/^ *(?:[-+*]|\d+[.)]) +/gm)?.join();

/** A title made plain text is another block: it would run into a text right under it. */
function kindOf(block: Block): string {
  const { text } = block.points?.[0] ?? block;
  return /^(?:[#>|`]|<(?!\S+[:@])|\*{3}$|(?:[*+-]|\d+[.)]) (?=\S))?/m.exec(text)![0].replace(/\d+/, '1');
}

interface Place {
  /** What stands before it. */
  gap: string;
  /** The definitions of links in that gap. */
  definitions?: string;
  text: string;
  end: number;
  /** Of a list. */
  points?: Place[];
}

/** The texts of the blocks that an editor shows, and the link definitions, which it resolves and drops. */
function readPlaces(
  source: string,
  topBlocks: readonly TopBlock[] = topBlocksOf(readInParts(source, (text) => reader.parse(text))),
): { places: Place[]; definitions: string[] } {
  const places: Place[] = [];
  const definitions: string[] = [];
  let listBefore: boolean | null | undefined;
  /** Where the definitions before the next block begin and end. */
  let defined: { start: number; end: number } | undefined;
  for (const { type, ordered, start, end, points, definitions: inner = [] } of topBlocks) {
    definitions.push(...inner.map((span) => source.slice(span.start, span.end)));
    if (type === 'definition' || type === 'nothing') {
      definitions.push(source.slice(start, end));
      defined = { start: defined?.start ?? start, end };
      continue;
    }
    const before = places.at(-1);
    // Two lists of one kind are one block to the editor.
    if (before && ordered !== undefined && ordered === listBefore) {
      before.text += source.slice(before.end, end);
      before.end = end;
      before.points = undefined;
    } else {
      places.push({
        gap: source.slice(before?.end ?? 0, start),
        // To the parser, an underlined title begins with the definitions right before it.
        definitions: defined && defined.end <= start ? source.slice(defined.start, defined.end) : undefined,
        text: source.slice(start, end),
        end,
        points: points?.map((point, index) => ({
          gap: source.slice(points[index - 1]?.end ?? start, point.start),
          text: source.slice(point.start, point.end),
          end: point.end,
        })),
      });
    }
    listBefore = ordered;
    defined = undefined;
  }
  return { places, definitions };
}
