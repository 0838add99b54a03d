import type { Node } from '@milkdown/kit/prose/model';
import { FRONTMATTER_NODE_TYPE } from './frontmatter';

/** The top blocks of a document as Markdown, each written once and again only when it has changed. */
export function createBlockWriter(
  serialize: (doc: Node) => string,
  parse: (markdown: string) => Node,
): (doc: Node) => string[] {
  const written = new WeakMap<Node, string>();
  const simplify = createSimplifier(parse);

  function writeBlocks(doc: Node, blocks: Node[]): string {
    // A line of a hard blank is a line.
    return simplify(serialize(doc.type.create(null, blocks)).replace(/^\n+|\n+$/g, ''));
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
    return cell.replace(text, () => plain.padEnd(text.length));
  }

  // A table can be long, and its cells mean nothing to each other.
  return (block) =>
    block.startsWith('|') ? block.replace(/(?:\\.|[^\\|\n])+/g, simplifyCell) : simplify(block);
}
