import type { Nodes, Root } from 'hast';
import { sanitizeUri } from 'micromark-util-sanitize-uri';
import rehypeStringify from 'rehype-stringify';
import remarkParse from 'remark-parse';
import remarkRehype from 'remark-rehype';
import { unified } from 'unified';
import { MARKDOWN_DIALECT } from '../../../markdown';

export interface Article {
  markdown: string;
  /** The files behind the addresses of its pictures. */
  imageData?: { originalPath: string; base64: string; mimeType: string }[];
}

/** Stands for a picture while the text is being converted: an address that nothing in it can resemble. */
const PICTURE = 'https://picture.invalid/';
/** A picture of Markdown up to its address, and that. Brackets in its caption are escaped. */
export const PICTURE_IN_TEXT = /(!\[(?:\\.|[^\]\\])*\]\()([^\s)]+)/;

/** Reads an article as its preview in the studio does. */
const converter = unified()
  .use(remarkParse)
  .use(MARKDOWN_DIALECT)
  .use(remarkRehype)
  .use(() => (tree: Root) => makeSafe(tree))
  .use(rehypeStringify, { allowDangerousHtml: true, closeSelfClosing: true })
  .freeze();

/** Links and pictures lead to the web or nowhere, and a text stays one, whoever reads the page. */
function makeSafe(node: Nodes): void {
  if (!('children' in node)) return;
  if (node.type === 'element') {
    const { href, src } = node.properties;
    if (typeof href === 'string') node.properties.href = sanitizeUri(href, /^(https?|ircs?|mailto|xmpp)$/i);
    if (typeof src === 'string') node.properties.src = sanitizeUri(src, /^https?$/i);
  }
  for (const [at, child] of node.children.entries()) {
    if (child.type === 'text') node.children[at] = { type: 'raw', value: escapeText(child.value) };
    else makeSafe(child);
  }
}

const SIGNS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };
const escapeText = (text: string) => text.replace(/[&<>]/g, (sign) => SIGNS[sign]!);

/**
 * The article as rich text, with its pictures inside: a platform cannot fetch them from this machine. Other HTML in
 * the text arrives as text, since it would run in the platform's page.
 */
export function toArticleHtml({ markdown, imageData = [] }: Article): string {
  // Inside other HTML a picture would be read as text with it.
  const apart = markdown.replace(/^[ \t]*(<[^>\n]*>[ \t]*)+$/gm, (line) =>
    line.replace(/<img\b[^>]*>/gi, '\n\n$&\n\n'),
  );
  const plain = apart.replace(/<img\b[^>]*>/gi, (tag) => {
    const source = attribute(tag, 'src');
    return source ? `![${attribute(tag, 'alt').replace(/[[\]\\]/g, '\\$&')}](${source})` : '';
  });
  const numbers = new Map(imageData.map(({ originalPath }, index) => [originalPath, index]));
  const marked = plain.replace(new RegExp(PICTURE_IN_TEXT, 'g'), (whole, start: string, path: string) =>
    numbers.has(path) ? `${start}${PICTURE}${numbers.get(path)}` : whole,
  );
  return String(converter.processSync(marked)).replace(
    new RegExp(`src="${PICTURE}(\\d+)"`, 'g'),
    (_, index: string) => {
      const { mimeType, base64 } = imageData[Number(index)]!;
      // Some senders hand over a whole address.
      return `src="data:${mimeType};base64,${base64.replace(/^data:[^,]*,/, '')}"`;
    },
  );
}

function attribute(tag: string, name: string): string {
  const [, double, single, bare] =
    tag.match(new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s>]+))`, 'i')) ?? [];
  return (double ?? single ?? bare ?? '').trim();
}
