import type { Definition, Image, ImageReference, Nodes } from 'mdast';
import remarkParse from 'remark-parse';
import { unified } from 'unified';

const TAG = /<img\b[^>]*>/gi;
const LINE_OF_TAGS = /^[ \t]*(<[^>\n]*>[ \t]*)+$/gm;
const SOURCE = /(\ssrc\s*=\s*)("[^"]*"|'[^']*'|[^\s>]+)/i;

/** An attribute of a tag, whatever its quotes. */
function attributeOf(tag: string, name: string): string {
  const value = new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s>]+))`, 'i').exec(tag);
  return (value?.[1] ?? value?.[2] ?? value?.[3] ?? '').trim();
}

/** Pictures written as HTML become pictures of Markdown; tags that name none stay. */
export function htmlImagesToMarkdown(markdown: string): string {
  // Inside other HTML a picture would be read as text with it.
  const apart = markdown.replace(LINE_OF_TAGS, (line) => line.replace(TAG, '\n\n$&\n\n'));
  return apart.replace(TAG, (tag) => {
    const source = attributeOf(tag, 'src');
    return source ? picture(attributeOf(tag, 'alt'), source) : tag;
  });
}

function picture(alt: string, address: string, title?: string | null): string {
  const caption = alt.replace(/[[\]\\]/g, '\\$&');
  const target = /[\s()<>]/.test(address) ? `<${address}>` : address;
  return `![${caption}](${target}${title ? ` "${title.replaceAll('"', '\\"')}"` : ''})`;
}

/**
 * The text with other addresses for its pictures: those of Markdown, also where it names them elsewhere, and those of
 * HTML. What stands in code is no picture. An address for which `change` answers nothing stays.
 */
export function withPictureAddresses(
  markdown: string,
  change: (address: string) => string | undefined,
): string {
  const root = unified().use(remarkParse).parse(markdown);
  const definitions = new Map<string, Definition>();
  const found: (Image | ImageReference | (Nodes & { type: 'html' }))[] = [];
  const visit = (node: Nodes): void => {
    if (node.type === 'definition') definitions.set(node.identifier, node);
    if (node.type === 'image' || node.type === 'imageReference' || node.type === 'html') found.push(node);
    if ('children' in node) node.children.forEach(visit);
  };
  visit(root);

  let text = '';
  let end = 0;
  for (const node of found) {
    const [from, to] = [node.position!.start.offset!, node.position!.end.offset!];
    const written = markdown.slice(from, to);
    text += markdown.slice(end, from);
    end = to;
    if (node.type === 'html') {
      text += written.replace(TAG, (tag) => {
        const source = attributeOf(tag, 'src');
        const address = source && change(source);
        return address ? tag.replace(SOURCE, (_, start: string) => `${start}"${address}"`) : tag;
      });
      continue;
    }
    const { url, title } = node.type === 'image' ? node : (definitions.get(node.identifier) ?? { url: '' });
    const address = url && change(url);
    text += address ? picture(node.alt ?? '', address, title) : written;
  }
  return text + markdown.slice(end);
}
