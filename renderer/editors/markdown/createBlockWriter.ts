import type { Node } from '@milkdown/kit/prose/model';
import { FRONTMATTER_NODE_TYPE } from './frontmatter';

/** The top blocks of a document as Markdown, each written once and again only when it has changed. */
export function createBlockWriter(serialize: (doc: Node) => string): (doc: Node) => string[] {
  const written = new WeakMap<Node, string>();

  function writeBlocks(doc: Node, blocks: Node[]): string {
    // A line of a hard blank is a line.
    return serialize(doc.type.create(null, blocks)).replace(/^\n+|\n+$/g, '');
  }

  return (doc) => {
    const groups: Node[][] = [];
    doc.forEach((block) => {
      const group = groups.at(-1);
      // Only their writer knows how two lists of one kind are kept apart.
      if (isList(block) && group?.[0]?.type === block.type) group.push(block);
      // Markdown knows a header nowhere but at the top.
      else if (block.type.name === FRONTMATTER_NODE_TYPE) groups.unshift([block]);
      else groups.push([block]);
    });
    return groups
      .map((group) => {
        const [block, ...others] = group as [Node, ...Node[]];
        if (others.length > 0) return writeBlocks(doc, group);
        const text = written.get(block) ?? writeBlocks(doc, group);
        written.set(block, text);
        return text;
      })
      .filter((text) => text !== '');
  };
}

const isList = (block: Node) => /_list$/.test(block.type.name);
