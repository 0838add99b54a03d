import { type X2jOptions, XMLParser } from 'fast-xml-parser';
import { parseFragment } from 'parse5';
import type { FeedPreview } from '../../common/feeds';
import { cutText, stripTags } from '../../common/text';
import { translateMain } from '../requests';

/** An element as the parser gives it: its children under its name, its attributes under ":@", or a text. */
type XmlNode = Record<string, unknown>;

const LONGEST_DESCRIPTION = 300;
/** Begins or ends a line of its own. */
const BLOCK = /<\/?(?:p|div|br|li|tr|td|h\d|blockquote)\b/gi;

const options: X2jOptions = {
  preserveOrder: true,
  ignoreAttributes: false,
  attributeNamePrefix: '',
  parseTagValue: false,
  parseAttributeValue: false,
  trimValues: false,
  htmlEntities: true,
};

/** Reads an RSS or Atom document. Refuses what is neither. */
export function parseFeedPreview(text: string, limit: number): FeedPreview {
  const root = readRoot(text);
  const isAtom = root.name === 'feed';
  const head = isAtom ? root.children : childrenOf(find(root.children, 'channel'));
  // Older feeds have their items beside the channel.
  const items = [...root.children, ...(isAtom ? [] : head)].filter(
    (node) => (isAtom ? 'entry' : 'item') in node,
  );
  const entries: FeedPreview['entries'] = [];
  for (const item of items) {
    if (entries.length >= limit) break;
    const entry = isAtom ? readAtomEntry(childrenOf(item)) : readRssItem(childrenOf(item));
    if (entry.title || entry.description) entries.push(entry);
  }
  return { feedTitle: plainText(textOf(find(head, 'title'))), entries };
}

function readRoot(text: string): { name: string; children: XmlNode[] } {
  // Some write before each element whose word it is, as in "<atom:feed>".
  const prefix = /<([\w-]+:)(?:feed|channel)[\s>]/.exec(text)?.[1];
  const root = findRoot(text) ?? (prefix && findRoot(text, prefix));
  if (!root) throw new Error(translateMain('inspiration.feedError.noFeedsFound'));
  return root;
}

function findRoot(text: string, prefix = ''): { name: string; children: XmlNode[] } | undefined {
  const transformTagName = (name: string) => (name.startsWith(prefix) ? name.slice(prefix.length) : name);
  let document: XmlNode[] = [];
  try {
    document = new XMLParser({ ...options, transformTagName }).parse(text.trimStart());
  } catch {
    // No document at all.
  }
  for (const name of ['feed', 'rss', 'rdf:RDF']) {
    const root = find(document, name);
    if (root && (name === 'feed' || find(childrenOf(root), 'channel')))
      return { name, children: childrenOf(root) };
  }
  return undefined;
}

function readAtomEntry(fields: XmlNode[]): FeedPreview['entries'][number] {
  const links = fields.filter((field) => 'link' in field).map((link) => attributesOf(link));
  const link = links.find(({ rel, href }) => href && (!rel || rel === 'alternate')) ?? links[0];
  return {
    title: plainText(textOf(find(fields, 'title'))),
    link: link?.href ?? '',
    pubDate: textOf(find(fields, 'published', 'updated')).trim() || null,
    description: describe(find(fields, 'summary', 'content')),
    author: textOf(find(childrenOf(find(fields, 'author')), 'name')).trim() || null,
  };
}

function readRssItem(fields: XmlNode[]): FeedPreview['entries'][number] {
  return {
    title: plainText(textOf(find(fields, 'title'))),
    link: textOf(find(fields, 'link')).trim(),
    pubDate: textOf(find(fields, 'pubDate', 'dc:date')).trim() || null,
    description: describe(find(fields, 'description')),
    author: textOf(find(fields, 'author', 'dc:creator')).trim() || null,
  };
}

/** The first element of one of these names. */
function find(nodes: XmlNode[], ...names: string[]): XmlNode | undefined {
  return nodes.find((node) => names.some((name) => name in node));
}

function childrenOf(node: XmlNode | undefined): XmlNode[] {
  const [, children] = Object.entries(node ?? {}).find(([name]) => name !== ':@') ?? [];
  return Array.isArray(children) ? children : [];
}

function attributesOf(node: XmlNode): Record<string, string | undefined> {
  return (node[':@'] ?? {}) as Record<string, string>;
}

/** All text within an element. */
function textOf(node: XmlNode | undefined): string {
  if (!node) return '';
  if ('#text' in node) return String(node['#text']);
  return childrenOf(node).map(textOf).join('');
}

function describe(node: XmlNode | undefined): string {
  return cutText(plainText(textOf(node)), LONGEST_DESCRIPTION);
}

/** What a reader sees of the HTML that titles and descriptions are written in, on one line. */
function plainText(html: string): string {
  const words = stripTags(html.replace(BLOCK, ' $&')).replaceAll('<', '&lt;');
  // Without tags there is one text left, whose character references the parser knows.
  const [text] = parseFragment(words).childNodes;
  return text && 'value' in text ? text.value.replace(/\s+/g, ' ').trim() : '';
}
