/*
 * Renders a list of articles as one XML document and returns it as an answer with its content
 * type. The articles become entries first, then the frame of the same format, Atom or RSS, is put
 * around them. For `rss-gbk` the finished text is turned into bytes last, through a table kept for
 * later calls.
 */
import type { Answer } from '../../kit';
import type { PublishedFeed } from './published';

/** A feed as its own address answers it, in one of the forms that feeds have. */
export function writeFeed({ slug, title, format, articles }: PublishedFeed): Answer {
  const site = siteOf(slug);
  const items = articles.map((article, index) => {
    const link = linkOf(slug, index);
    // `time` counts seconds while `Date` wants milliseconds, hence the factor.
    const date = new Date(article.time * 1000);
    return format === 'atom'
      ? `<entry><title type="html">${escapeXml(article.title)}</title><link rel="alternate" href="${link}"/><id>${link}</id>
<updated>${date.toISOString()}</updated><author><name>${article.author || title}</name></author>
<summary type="html">${escapeXml(article.content)}</summary></entry>`
      : `<item><title><![CDATA[${article.title}]]></title><link>${link}</link><pubDate>${date.toUTCString()}</pubDate>
<dc:creator>${article.author || title}</dc:creator><description><![CDATA[${article.content}]]></description></item>`;
  });
  if (format === 'atom') {
    return {
      headers: { 'content-type': 'application/atom+xml' },
      body: `<?xml version="1.0" encoding="utf-8"?>
<feed xmlns="http://www.w3.org/2005/Atom"><title>${escapeXml(title)}</title><link href="${site}"/>${items.join('\n')}</feed>`,
    };
  }
  // Decoders that follow the web's encoding standard read the label gb2312 as GBK, so it fits the
  // bytes from `toGbk`.
  const encoding = format === 'rss-gbk' ? 'gb2312' : 'utf-8';
  const text = `<?xml version="1.0" encoding="${encoding}"?>
<rss version="2.0" xmlns:dc="http://purl.org/dc/elements/1.1/"><channel><title>${escapeXml(title)}</title><link>${site}</link>
${items.join('\n')}</channel></rss>`;
  return {
    headers: { 'content-type': 'text/xml' },
    body: format === 'rss-gbk' ? toGbk(text) : text,
  };
}

export const siteOf = (slug: string): string => `https://${slug}.example.com/`;
export const linkOf = (slug: string, index: number): string => `${siteOf(slug)}articles/${index + 1}`;

/**
 * The ampersand goes first: done last, it would turn a fresh `&lt;` into `&amp;lt;`.
 */
function escapeXml(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}

let gbkBytes: Map<string, [number, number]> | undefined;

/** There is only a decoder here, so its table is read backwards. */
function toGbk(text: string): Uint8Array {
  gbkBytes ??= new Map(
    Array.from({ length: 126 * 191 }, (_, index): [string, [number, number]] => {
      // First bytes run from 0x81 to 0xFE, second ones from 0x40 to 0xFE. Index 16379 gives 85 and
      // 144, so 0xD6 0xD0, which decodes to 中.
      const pair: [number, number] = [0x81 + Math.floor(index / 191), 0x40 + (index % 191)];
      return [new TextDecoder('gbk').decode(new Uint8Array(pair)), pair];
    }),
  );
  // ASCII letters are not in the table and go out as their own single byte.
  return new Uint8Array([...text].flatMap((letter) => gbkBytes!.get(letter) ?? [letter.charCodeAt(0)]));
}
