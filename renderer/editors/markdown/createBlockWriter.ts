import { Fragment, type Node } from '@milkdown/kit/prose/model';
import { FRONTMATTER_NODE_TYPE } from './frontmatter';
import { type Block, isLong } from './keepUntouchedBlocks';
import { setHtmlApart } from './setHtmlApart';

/**
 * The top blocks of a document. Each is written once, when its text is asked for, and again only when it has changed.
 * `parse` reads a block as it would be read within the document.
 */
export function createBlockWriter(
  serialize: (doc: Node) => string,
  parse: (markdown: string) => Node,
): (doc: Node) => Block[] {
  const known = new WeakMap<Node, Block>();
  const simplify = createSimplifier(parse);
  // A line of a hard blank is a line.
  const write = (doc: Node, nodes: Fragment) =>
    simplify(serialize(setHtmlApart(doc.type.create(null, nodes))[0]!).replace(/^\n+|\n+$/g, ''));
  const writeTable = createTableWriter(write);
  const knownPoints = new WeakMap<Node, { list: Node; order?: number; block: Block }>();

  function blockOf(doc: Node, nodes: Node[], content = Fragment.from(nodes)): Block {
    const [node] = nodes as [Node, ...Node[]];
    const hasPoints = nodes.length === 1 && isList(node) && node.childCount > 1;
    const writeNodes = () => {
      if (node.type.name === 'table') return writeTable(doc, node);
      const joined = block.points && isLong(block.points) ? joinPoints(node, block.points) : undefined;
      return joined ?? write(doc, Fragment.from(nodes));
    };
    let text: string | undefined;
    let points: Block[] | undefined;
    const block: Block = {
      content,
      isSaidBy: (markdown) => parse(markdown).content.eq(content),
      get points() {
        if (hasPoints) points ??= node.content.content.map((_, index) => pointOf(doc, node, index));
        return points;
      },
      get text() {
        text ??= writeNodes();
        return text;
      },
    };
    return block;
  }

  /** A list of this point alone. It is the same one if it only got another number. */
  function pointOf(doc: Node, list: Node, index: number): Block {
    const item = list.child(index);
    // Its label can be an old one: not every change has the points counted anew.
    const order = list.type.name === 'ordered_list' ? list.attrs.order + index : undefined;
    const known = knownPoints.get(item);
    if (known?.list.sameMarkup(list) && known.order === order) return known.block;
    const unnumbered = item.type.create({ ...item.attrs, label: '' }, item.content);
    const block = blockOf(
      doc,
      [list.type.create({ ...list.attrs, order }, item)],
      Fragment.from(list.copy(Fragment.from(unnumbered))),
    );
    knownPoints.set(item, { list, order, block });
    return block;
  }

  return (doc) => {
    const groups: Node[][] = [];
    const blocks = doc.content.content.flatMap((block) => (block.isTextblock ? setHtmlApart(block) : block));
    blocks.forEach((block) => {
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

/** A row is a line and knows nothing of the others. So a long table is written as a whole once, and then by its rows. */
function createTableWriter(
  write: (doc: Node, nodes: Fragment) => string,
): (doc: Node, table: Node) => string {
  const known = new WeakMap<Node, string>();

  /** The head is one with the line under it. */
  function learn(doc: Node, table: Node, rows: Node[]): boolean {
    const [head = '', line = '', ...others] = write(
      doc,
      Fragment.from(table.copy(Fragment.from(rows))),
    ).split('\n');
    if (others.length !== rows.length - 1) return false;
    for (const [index, row] of rows.entries()) known.set(row, others[index - 1] ?? `${head}\n${line}`);
    return true;
  }

  return (doc, table) => {
    const rows = [...table.content.content];
    const fresh = rows.filter((row) => !known.has(row));
    const isLearnt =
      fresh.length > FEW_ROWS
        ? learn(doc, table, rows)
        : fresh.every((row) => learn(doc, table, row === rows[0] ? [row] : [rows[0]!, row]));
    return isLearnt ? rows.map((row) => known.get(row)).join('\n') : write(doc, Fragment.from(table));
  };
}

/** Nothing where the points would be no list: one that begins with a line across the page gets another sign. */
function joinPoints(list: Node, points: readonly Block[]): string | undefined {
  const signs = new Set(points.map(({ text }) => text.replace(/^\d+/, '')[0]));
  return signs.size === 1
    ? points.map(({ text }) => text).join(list.attrs.spread === false ? '\n' : '\n\n')
    : undefined;
}

const FEW_ROWS = 10;

const isList = (block: Node) => /_list$/.test(block.type.name);

/** In letters: so much is read to see which signs of a text must stay escaped. */
const MOST_READ = 10_000;

/**
 * The kit escapes every sign that could ever mean something. Agents and the tables of the canvas read the file too,
 * and look for "#旅行" or "图_1": so a sign stays escaped only if the text would be read as something else without.
 */
function createSimplifier(parse: (markdown: string) => Node): (block: string) => string {
  const cells = new Map<string, string>();

  function simplify(text: string): string {
    const escapes = [...text.matchAll(/\\([!-/:-@[-`{}~])/g)].flatMap(({ index, 1: sign }) =>
      sign === '\\' ? [] : index,
    );
    if (escapes.length === 0) return text;
    const meaning = parse(text);
    let plain = text;
    let read = 0;
    const groups = [escapes];
    // From the end: what stands before keeps its place.
    for (let group = groups.pop(); group && read < MOST_READ; group = groups.pop()) {
      const without = group.reduceRight((rest, at) => rest.slice(0, at) + rest.slice(at + 1), plain);
      read += text.length;
      if (parse(without).eq(meaning)) plain = without;
      else if (group.length > 1)
        groups.push(group.slice(0, group.length >> 1), group.slice(group.length >> 1));
    }
    return plain;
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
