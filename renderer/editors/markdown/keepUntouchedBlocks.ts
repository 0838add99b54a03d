import { diff } from '@codemirror/merge';
import remarkFrontmatter from 'remark-frontmatter';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { takeLineEnds, withPlainEnds } from '../documents/lineEnds';
import { isOpenCode, readInParts } from './readInParts';
import { type TopBlock, topBlocksOf } from './topBlocks';

const reader = unified().use(remarkParse).use(remarkGfm).use(remarkFrontmatter);

/** A block of a document, and how its editor writes it. */
export interface Block {
  content: { eq(other: unknown): boolean };
  readonly text: string;
}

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
  const isUntouched = (later: readonly Block[]) =>
    later.length === blocks.length && later.every((block, index) => isAt(index, block));
  const { places, definitions } = readPlaces(source, topBlocks);
  // With other blocks than the editor's nothing tells which text is whose.
  const originals = places.length === blocks.length ? places : [];
  const knownPlaces = new WeakMap(blocks.map((block, index) => [block, index]));
  const links = `\n\n${definitions.join('\n')}`;

  const isAt = (place: number, { content }: Block) => blocks[place]?.content.eq(content) ?? false;

  /** Where a block stood in the file; -1 for one that is new. */
  function placeOf(block: Block): number {
    const place = knownPlaces.get(block) ?? blocks.findIndex((_, index) => isAt(index, block));
    knownPlaces.set(block, place);
    return place;
  }

  function join(later: readonly Block[]): string {
    const kept = new Set(later.map(placeOf));
    let text = '';
    /** The original that would follow; none does after a block that is new. */
    let next = 0;
    for (const block of later) {
      let place = isAt(next, block) ? next : placeOf(block);
      let own = originals[place]?.text ?? block.text;
      // A paragraph of mere blank space.
      if (own === '') continue;
      // A block of the same kind as the one that is gone from here is that one, changed.
      if (place < 0 && next < blocks.length && !kept.has(next) && kindOf(blocks[next]!) === kindOf(block)) {
        own = textOf(next, block);
        place = next;
      }
      if (block !== later.at(-1) && isOpenCode(own)) own = block.text;
      text += (place === next && originals[next]?.gap) || (text && '\n\n');
      text += own;
      next = place < 0 ? Number.NaN : place + 1;
    }
    const isEndThere = next > 0 && next === originals.length;
    text += isEndThere ? source.slice(originals.at(-1)!.end) : '\n';
    const lost = definitions.filter((definition) => !text.includes(definition));
    return lost.length === 0 ? text : `${text.trimEnd()}\n\n${lost.join('\n')}\n`;
  }

  /** The changed block in the file's own words, where these can say it. */
  function textOf(place: number, { text }: Block): string {
    const original = originals[place]?.text;
    const before = blocks[place]!.text;
    if (!original) return text;
    if (text.startsWith('|')) return changeRows(original, before, text);
    const own = changeWithin(original, before, text);
    return own !== undefined && isSame(own + links, text + links) ? own : text;
  }

  return (later) => (isUntouched(later) ? file : mark + takeLineEnds(join(later), file.slice(mark.length)));
}

/** A title made plain text is another block: it would run into a text right under it. */
function kindOf({ text }: Block): string {
  return /^(?:[#>|`<]|\*{3}$|(?:[*+-]|\d+[.)]) (?=\S))?/m.exec(text)![0];
}

/** The rows of a table mean nothing to each other, and there can be many: the same ones stay as they are. */
function changeRows(text: string, before: string, after: string): string {
  const [rows, rowsBefore] = [rowsOf(text), rowsOf(before)];
  if (rows.length !== rowsBefore.length) return after;
  const known = new Map(rowsBefore.map((row, index) => [row, rows[index]]));
  const changed = rowsOf(after).map((row) => known.get(row) ?? row);
  return changed.join('\n');
}

/** The head is one with the line under it, which must have as many columns. */
function rowsOf(table: string): string[] {
  const [head, line, ...rows] = table.split('\n');
  return [`${head}\n${line}`, ...rows];
}

/** Makes of `text` what `after` is to `before`; nothing where the change touches what `text` writes otherwise. */
function changeWithin(text: string, before: string, after: string): string | undefined {
  const own = diff(before, text, { scanLimit: 500 });
  const placeOf = (at: number) => {
    const passed = own.findLast(({ fromA }) => fromA < at);
    if (!passed) return at;
    return at < passed.toA ? undefined : at - passed.toA + passed.toB;
  };
  let changed = '';
  let end = 0;
  for (const { fromA, toA, fromB, toB } of diff(before, after, { scanLimit: 500 })) {
    const [from, to] = [placeOf(fromA), placeOf(toA)];
    if (from === undefined || to === undefined) return undefined;
    changed += text.slice(end, from) + after.slice(fromB, toB);
    end = to;
  }
  return changed + text.slice(end);
}

interface Place {
  /** What stands before it. */
  gap: string;
  text: string;
  end: number;
}

/** The texts of the blocks that an editor shows, and the link definitions, which it resolves and drops. */
function readPlaces(
  source: string,
  topBlocks: readonly TopBlock[] = topBlocksOf(readInParts(source, (text) => reader.parse(text))),
): { places: Place[]; definitions: string[] } {
  const places: Place[] = [];
  const definitions: string[] = [];
  let listBefore: boolean | null | undefined;
  for (const { type, ordered, start, end } of topBlocks) {
    if (type === 'definition') {
      definitions.push(source.slice(start, end));
      continue;
    }
    const before = places.at(-1);
    // Two lists of one kind are one block to the editor.
    if (before && ordered !== undefined && ordered === listBefore) {
      before.text += source.slice(before.end, end);
      before.end = end;
    } else {
      places.push({ gap: source.slice(before?.end ?? 0, start), text: source.slice(start, end), end });
    }
    listBefore = ordered;
  }
  return { places, definitions };
}
