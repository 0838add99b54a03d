import { Fragment, type Node } from '@milkdown/kit/prose/model';
import { FRONTMATTER_NODE_TYPE } from './frontmatter';
import type { Block } from './keepUntouchedBlocks';

/** The top blocks of a document. Each is written once, when its text is asked for, and again only when it has changed. */
export function createBlockWriter(
  serialize: (doc: Node) => string,
  parse: (markdown: string) => Node,
): (doc: Node) => Block[] {
  const known = new WeakMap<Node, Block>();
  const simplify = createSimplifier(parse);

  function blockOf(doc: Node, nodes: Node[]): Block {
    const content = Fragment.from(nodes);
    let text: string | undefined;
    return {
      content,
      get text() {
        // A line of a hard blank is a line.
        text ??= simplify(serialize(doc.type.create(null, content)).replace(/^\n+|\n+$/g, ''));
        return text;
      },
    };
  }

  return (doc) => {
    const groups: Node[][] = [];
    doc.forEach((block) => {
      const group = groups.at(-1);
      // Markdown has no empty paragraphs.
      if (block.type.name === 'paragraph' && block.content.size === 0) return;
      // Only their writer knows how two lists of one kind are kept apart.
      if (isList(block) && group?.[0]?.type === block.type) group.push(block);
      // Markdown knows a header nowhere but at the top.
      else if (block.type.name === FRONTMATTER_NODE_TYPE) groups.unshift([block]);
      else groups.push([block]);
    });
    return groups.map((group) => {
      const [node, ...others] = group as [Node, ...Node[]];
      if (others.length > 0) return blockOf(doc, group);
      const block = known.get(node) ?? blockOf(doc, group);
      known.set(node, block);
      return block;
    });
  };
}

const isList = (block: Node) => /_list$/.test(block.type.name);

/**
 * The kit escapes every sign that could ever mean something. Agents and the tables of the canvas read the file too,
 * and look for "#旅行" or "图_1": so a text stays escaped only if it would be read as something else without.
 */
function createSimplifier(parse: (markdown: string) => Node): (block: string) => string {
  const cells = new Map<string, string>();

  function simplify(text: string): string {
    const plain = text.replace(/\\([!-/:-@[\]-`{}~])/g, '$1');
    return plain === text || !parse(plain).eq(parse(text)) ? text : plain;
  }

  function simplifyCell(cell: string): string {
    if (!cell.includes('\\')) return cell;
    const text = cell.trim();
    const plain = cells.get(text) ?? simplify(text);
    cells.set(text, plain);
    return cell.replace(text, () => plain);
  }

  // A table can be long, and its cells mean nothing to each other.
  return (block) =>
    block.startsWith('|') ? block.replace(/(?:\\.|[^\\|\n])+/g, simplifyCell) : simplify(block);
}
