import type { Link, Nodes, PhrasingContent, Root } from 'mdast';
import { cjkFriendlyExtension } from 'micromark-extension-cjk-friendly';
import { gfmStrikethroughCjkFriendly } from 'micromark-extension-cjk-friendly-gfm-strikethrough';
import remarkGfm from 'remark-gfm';
import type { PluggableList, Processor } from 'unified';

/** By the letter of Markdown "**重点：**内容" is not bold, for want of a space that Chinese has not. */
function readBoldWithoutSpaces(this: Processor): void {
  const data = this.data() as { micromarkExtensions?: unknown[] };
  const extensions = [cjkFriendlyExtension(), gfmStrikethroughCjkFriendly({ singleTilde: false })];
  data.micromarkExtensions = [...(data.micromarkExtensions ?? []), ...extensions];
}

/** What models write and Markdown has no mind for. */
function readAsMeant() {
  return (tree: Root) => tidy(tree);
}

function tidy(node: Nodes): void {
  if (!('children' in node)) return;
  node.children = (node.children as PhrasingContent[]).flatMap(toMeant) as typeof node.children;
  node.children.forEach(tidy);
}

function toMeant(node: PhrasingContent): PhrasingContent[] {
  if (node.type === 'html') return readHtml(node.value);
  // Lines of dialogue and of facts stay lines.
  if (node.type === 'text' && node.value.includes('\n')) {
    return node.value
      .split('\n')
      .flatMap((value, at) => [...(at > 0 ? [{ type: 'break' as const }] : []), { type: 'text', value }]);
  }
  return node.type === 'link' ? endBareLink(node) : [node];
}

/** No HTML is drawn: a line break is one, a comment is for nobody, and the rest is read as it stands. */
function readHtml(value: string): PhrasingContent[] {
  if (/^<br\s*\/?>$/i.test(value)) return [{ type: 'break' }];
  return /^<!--.*-->$/s.test(value) ? [] : [{ type: 'text', value }];
}

/** Chinese goes on without a space after an address, and would become part of it. */
function endBareLink(link: Link): PhrasingContent[] {
  const [text] = link.children;
  if (text?.type !== 'text' || link.children.length > 1) return [link];
  const at = text.value.search(/[\u3000-\u303f\uff00-\uffef“”‘’…—]/);
  if (at <= 0 || !/^(https?:\/\/|www\.)/i.test(text.value)) return [link];
  const address = text.value.slice(0, at);
  return [
    {
      ...link,
      url: link.url.slice(0, link.url.length - (text.value.length - at)),
      children: [{ type: 'text', value: address }],
    },
    { type: 'text', value: text.value.slice(at) },
  ];
}

/** Markdown as agents write it. "3~5 秒，10~15 秒" is no deleted text. */
export const MARKDOWN_DIALECT: PluggableList = [
  [remarkGfm, { singleTilde: false }],
  readBoldWithoutSpaces,
  readAsMeant,
];
