import { Fragment, type Node } from '@milkdown/kit/prose/model';

/**
 * Markdown knows no text beside a block of HTML, nor a bold one: written on one line, they would become one, or other HTML.
 * So what stands before and behind it gets a paragraph of its own.
 */
export function setHtmlApart(node: Node): Node[] {
  if (node.isTextblock) return splitText(node);
  // A cell is one line.
  if (node.isLeaf || node.type.name === 'table') return [node];
  const before = node.content.content;
  const children = before.flatMap(setHtmlApart);
  return children.every((child, index) => child === before[index])
    ? [node]
    : [node.copy(Fragment.from(children))];
}

function splitText(node: Node): Node[] {
  const { content } = node.content;
  const at = content.findIndex(({ attrs }) => attrs.isBlock);
  const paragraph = node.type.schema.nodes.paragraph!;
  const html = content[at];
  if (!html || (content.length === 1 && node.type === paragraph && html.marks.length === 0)) return [node];
  return [
    ...(at > 0 ? [node.copy(Fragment.from(content.slice(0, at)))] : []),
    paragraph.create(null, html.mark([])),
    ...(at + 1 < content.length ? splitText(paragraph.create(null, content.slice(at + 1))) : []),
  ];
}
