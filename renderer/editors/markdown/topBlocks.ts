import { $remark } from '@milkdown/kit/utils';
import type { List, Nodes, Root, RootContent } from 'mdast';
import type { Processor } from 'unified';
import { readInParts } from './readInParts';

interface Span {
  /** With the blank space before it: in a list, that says how deep it lies. */
  start: number;
  end: number;
}

/** Where a block of a text stands that lies in no other. */
export interface TopBlock extends Span {
  /** "nothing" for a link without words: no editor shows it. */
  type: string;
  /** Of a list. */
  ordered?: boolean | null;
  points?: Span[];
  /** Definitions of links within it, which count for the whole text. */
  definitions?: Span[];
}

export function topBlocksOf({ children }: Root): TopBlock[] {
  return children.map((node) => {
    const list = node.type === 'list' ? { ordered: node.ordered, points: pointsOf(node) } : {};
    const definitions = definitionsWithin(node);
    return {
      type: isNothing(node) ? 'nothing' : node.type,
      ...list,
      ...(definitions.length > 0 && { definitions }),
      ...spanOf(node),
    };
  });
}

const isNothing = (node: Nodes): boolean =>
  /^(?:paragraph|link)$/.test(node.type) && 'children' in node && node.children.every(isNothing);

function definitionsWithin(node: Nodes): Span[] {
  if (node.type !== 'list' && node.type !== 'listItem' && node.type !== 'blockquote') return [];
  return node.children.flatMap((child) =>
    child.type === 'definition'
      ? { start: child.position!.start.offset!, end: child.position!.end.offset! }
      : definitionsWithin(child),
  );
}

/** To the parser, a point that ends in open code reaches beyond the sign of the next one. */
function pointsOf({ children }: List): Span[] {
  const spans = children.map(spanOf);
  return spans.map(({ start, end }, index) => {
    const next = spans[index + 1]?.start ?? Number.POSITIVE_INFINITY;
    return { start, end: Math.min(end, next - 1) };
  });
}

function spanOf({ position }: RootContent): Span {
  const { start, end } = position!;
  return { start: start.offset! - start.column + 1, end: end.offset! };
}

/** Makes an editor read long texts in parts. `topBlocksIn` tells what it has found, if `text` was the last it read. */
export function createQuickReader() {
  let last: { text: string; blocks: TopBlock[] } | undefined;

  function readQuickly(this: Processor): void {
    const read = this.parser!;
    this.parser = (text, file) => {
      const root = readInParts(text, (part) => read(part, file) as Root);
      last = { text, blocks: topBlocksOf(root) };
      return root;
    };
  }

  return {
    plugin: $remark('quickReader', () => readQuickly),
    topBlocksIn: (text: string) => (last?.text === text ? last.blocks : undefined),
  };
}
