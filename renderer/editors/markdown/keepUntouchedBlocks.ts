import remarkFrontmatter from 'remark-frontmatter';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';

const reader = unified().use(remarkParse).use(remarkGfm).use(remarkFrontmatter);

/**
 * An editor writes Markdown in its own manner and would rewrite a whole file at its first letter. So: `blocks`
 * are the blocks of `source` as the editor writes them, and the answer joins later blocks to a text in which
 * every block that nobody touched still reads as it did in the source.
 */
export function keepUntouchedBlocks(
  source: string,
  blocks: readonly string[],
): (later: readonly string[]) => string {
  const isUntouched = (later: readonly string[]) =>
    later.length === blocks.length && later.every((block, index) => block === blocks[index]);
  const places = reader.parse(source).children.map(({ position }) => position!);
  // Link definitions and the like are no blocks to the editor: then nothing tells which text is whose.
  if (places.length !== blocks.length) {
    return (later) => (isUntouched(later) ? source : `${later.join('\n\n')}\n`);
  }

  const originals = places.map(({ start, end }, index) => ({
    gap: source.slice(places[index - 1]?.end.offset ?? 0, start.offset),
    text: source.slice(start.offset, end.offset),
  }));
  const rest = source.slice(places.at(-1)?.end.offset ?? 0);
  const firstPlaces = new Map(blocks.map((block, index) => [block, index] as const).reverse());

  return (later) => {
    if (isUntouched(later)) return source;
    let text = '';
    /** The original that would follow; none does after a changed block. */
    let next = 0;
    for (const block of later) {
      const at = blocks[next] === block ? next : firstPlaces.get(block);
      const original = at === undefined ? undefined : originals[at];
      text += original && at === next ? original.gap : text && '\n\n';
      text += original?.text ?? block;
      next = at === undefined ? Number.NaN : at + 1;
    }
    return text + (next === originals.length && rest ? rest : '\n');
  };
}
