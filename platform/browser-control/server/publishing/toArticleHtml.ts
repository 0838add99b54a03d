import { micromark } from 'micromark';
import { gfm, gfmHtml } from 'micromark-extension-gfm';

export interface Article {
  markdown: string;
  /** The files behind the addresses of its pictures. */
  imageData?: { originalPath: string; base64: string; mimeType: string }[];
}

/** Stands for a picture while the text is being converted: an address that nothing in it can resemble. */
const PICTURE = 'https://picture.invalid/';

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
    return source ? `![${attribute(tag, 'alt')}](${source})` : '';
  });
  const numbers = new Map(imageData.map(({ originalPath }, index) => [originalPath, index]));
  const marked = plain.replace(/(!\[[^\]]*\]\()([^\s)]+)/g, (whole, start: string, path: string) =>
    numbers.has(path) ? `${start}${PICTURE}${numbers.get(path)}` : whole,
  );
  const html = micromark(marked, { extensions: [gfm()], htmlExtensions: [gfmHtml()] });
  return html.replace(new RegExp(`src="${PICTURE}(\\d+)"`, 'g'), (_, index: string) => {
    const { mimeType, base64 } = imageData[Number(index)]!;
    // Some senders hand over a whole address.
    return `src="data:${mimeType};base64,${base64.replace(/^data:[^,]*,/, '')}"`;
  });
}

function attribute(tag: string, name: string): string {
  const [, double, single, bare] =
    tag.match(new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s>]+))`, 'i')) ?? [];
  return (double ?? single ?? bare ?? '').trim();
}
