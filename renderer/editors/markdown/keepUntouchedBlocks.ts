import remarkFrontmatter from 'remark-frontmatter';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';

const reader = unified().use(remarkParse).use(remarkGfm).use(remarkFrontmatter);

/**
 * An editor writes Markdown in its own manner and would rewrite a whole file at its first letter. So: `blocks`
 * are the blocks of `file` as the editor writes them, and the answer joins later blocks to a text in which
 * every block that nobody touched still reads as it did in the file.
 */
export function keepUntouchedBlocks(
  file: string,
  blocks: readonly string[],
): (later: readonly string[]) => string {
  // Some Windows programs begin a file with this sign. It is no part of the text, and no reader counts it.
  const mark = file.startsWith('\ufeff') ? '\ufeff' : '';
  const source = file.slice(mark.length);
  const isUntouched = (later: readonly string[]) =>
    later.length === blocks.length && later.every((block, index) => block === blocks[index]);
  const { places, definitions } = readPlaces(source);
  // With other blocks than the editor's nothing tells which text is whose.
  const originals = places.length === blocks.length ? places : [];
  const firstPlaces = new Map(blocks.map((block, index) => [block, index] as const).reverse());

  function join(later: readonly string[]): string {
    let text = '';
    /** The original that would follow; none does after a block that is new. */
    let next = 0;
    for (const [index, block] of later.entries()) {
      const known = blocks[next] === block ? next : firstPlaces.get(block);
      const isChanged =
        known === undefined &&
        blocks[next + 1] === later[index + 1] &&
        beginningOf(blocks[next]) === beginningOf(block);
      const place = isChanged ? next : known;
      text += (place === next && originals[next]?.gap) || (text && '\n\n');
      text += (known !== undefined && originals[known]?.text) || block;
      next = place === undefined ? Number.NaN : place + 1;
    }
    const isEndThere = next > 0 && next === originals.length;
    text += isEndThere ? source.slice(originals.at(-1)!.end) : '\n';
    const lost = definitions.filter((definition) => !text.includes(definition));
    return lost.length === 0 ? text : `${text.trimEnd()}\n\n${lost.join('\n')}\n`;
  }

  return (later) => {
    if (isUntouched(later)) return file;
    const text = mark + join(later);
    return source.includes('\r\n') ? text.replace(/\r?\n/g, '\r\n') : text;
  };
}

/** What lets a block stand right under another: a title that becomes plain text needs a blank line between. */
function beginningOf(block = ''): string {
  return /^(?:[#>|`<]|\*{3}$|(?:[*+-]|\d+[.)]) (?=\S))?/m.exec(block)![0];
}

interface Place {
  /** What stands before it. */
  gap: string;
  text: string;
  end: number;
}

/** The texts of the blocks that an editor shows, and the link definitions, which it resolves and drops. */
function readPlaces(source: string): { places: Place[]; definitions: string[] } {
  const places: Place[] = [];
  const definitions: string[] = [];
  let listBefore: boolean | null | undefined;
  for (const node of reader.parse(source).children) {
    const [start, end] = [node.position!.start.offset!, node.position!.end.offset!];
    if (node.type === 'definition') {
      definitions.push(source.slice(start, end));
      continue;
    }
    const before = places.at(-1);
    const list = node.type === 'list' ? node.ordered : undefined;
    // Two lists of one kind are one block to the editor.
    if (before && list !== undefined && list === listBefore) {
      before.text += source.slice(before.end, end);
      before.end = end;
    } else {
      places.push({ gap: source.slice(before?.end ?? 0, start), text: source.slice(start, end), end });
    }
    listBefore = list;
  }
  return { places, definitions };
}
