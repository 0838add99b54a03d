import { type Editor, remarkStringifyOptionsCtx } from '@milkdown/kit/core';
import {
  hardbreakFilterNodes,
  hardbreakSchema,
  htmlSchema,
  linkSchema,
} from '@milkdown/kit/preset/commonmark';
import { remarkGFMPlugin } from '@milkdown/kit/preset/gfm';
import { $remark } from '@milkdown/kit/utils';
import type { List, Nodes, Parents, Text } from 'mdast';
import { defaultHandlers, type Handle, type Join } from 'mdast-util-to-markdown';
import { cjkFriendlyToMarkdown } from 'mdast-util-to-markdown-cjk-friendly';
import { cjkFriendlyGfmStrikethroughToMarkdown } from 'mdast-util-to-markdown-cjk-friendly-gfm-strikethrough';
import { cjkFriendlyExtension } from 'micromark-extension-cjk-friendly';
import { gfmStrikethroughCjkFriendly } from 'micromark-extension-cjk-friendly-gfm-strikethrough';
import type { Processor } from 'unified';

/** Where the kit reads or writes Markdown in a way that would change what a document says, or how it says it. */
export function addDocumentDialect(editor: Editor, document: string): void {
  editor.config((ctx) => {
    // "3~5 秒，10~15 秒" is no deleted text, and a longer word in one cell of a table changes no other row.
    ctx.set(remarkGFMPlugin.options.key, { singleTilde: false, tablePipeAlign: false });
    // The kit refuses line breaks in tables, which it could not write.
    ctx.set(hardbreakFilterNodes.key, ['code_block']);
    ctx.update(hardbreakSchema.key, showLineEnds);
    // What is typed behind a link is no part of it.
    // It also stands around what is bold within it: between two links of one address, its blank space would be lost.
    ctx.update(linkSchema.key, (original) => (inner) => ({
      ...original(inner),
      inclusive: false,
      priority: 10,
    }));
    ctx.update(htmlSchema.key, rememberBlocks);
    ctx.update(remarkStringifyOptionsCtx, (options) => ({
      ...options,
      // Whoever reads a plan's files looks for "- shotId:".
      bullet: (/^\s*([-+*]) /m.exec(document)?.[1] ?? '-') as '-' | '+' | '*',
      handlers: { ...writeBoldWithoutSpaces, break: writeBreak, text: writeText },
      join: [joinEmptyItem, joinHtml, joinInner],
    }));
  });
  editor.use($remark('boldWithoutSpaces', () => readBoldWithoutSpaces));
  editor.use($remark('tables', () => () => readTables));
  editor.use($remark('phrases', () => () => (tree: Nodes) => readPhrases(tree)));
  editor.use($remark('writing', () => prepareWriting));
}

/** By the letter of Markdown "**重点：**内容" is not bold, for want of a space that Chinese has not. */
function readBoldWithoutSpaces(this: Processor): void {
  const data = this.data();
  const extensions = [cjkFriendlyExtension(), gfmStrikethroughCjkFriendly({ singleTilde: false })];
  data.micromarkExtensions = [...(data.micromarkExtensions ?? []), ...extensions];
}

/** Without their paragraph, which knows nothing of the boxes of tasks. */
const { paragraph: _, ...writeBoldWithoutSpaces } = {
  ...cjkFriendlyToMarkdown().handlers,
  ...cjkFriendlyGfmStrikethroughToMarkdown().handlers,
};

/**
 * Models often write rows of unequal length, and the kit would fill them up at their start: every text would stand
 * under another head. And a row is one line of the file, so that only HTML can break a line in it.
 */
function readTables(tree: Nodes): void {
  if (!('children' in tree)) return;
  tree.children.forEach(readTables);
  if (tree.type === 'table') {
    const width = Math.max(...tree.children.map((row) => row.children.length));
    for (const { children } of tree.children) {
      while (children.length < width) children.push({ type: 'tableCell', children: [] });
    }
  } else if (tree.type === 'tableCell') {
    tree.children = tree.children.map((node) =>
      node.type === 'html' && /^<br\s*\/?>$/i.test(node.value) ? { type: 'break' } : node,
    );
  }
}

/**
 * A word is bold or not, however often it is marked: the kit would end both marks with the inner one. And where code goes
 * on in the next line of the file, that line end is a space; typed next to it, it would break the code.
 */
function readPhrases(node: Nodes, marks: readonly string[] = []): void {
  if (node.type === 'inlineCode') node.value = node.value.replace(/\r?\n/g, ' ');
  if (!('children' in node)) return;
  // The kit has put each block of HTML into a paragraph.
  if (node.type === 'paragraph' && node.children.length === 1 && node.children[0]!.type === 'html') {
    Object.assign(node.children[0]!, { isBlock: true });
  }
  const known = /^(emphasis|strong|delete)$/.test(node.type) ? [...marks, node.type] : marks;
  const unwrap = (child: Nodes): Nodes[] =>
    known.includes(child.type) && 'children' in child ? child.children.flatMap(unwrap) : [child];
  node.children = node.children.flatMap(unwrap) as typeof node.children;
  for (const child of node.children) readPhrases(child, known);
}

function prepareWriting(this: Processor): void {
  const write = this.compiler!;
  this.compiler = (tree, file) => write(prepare(tree as Nodes)[0]!, file);
}

/**
 * A tree as its writer needs it: with a list of children wherever there can be some, and with no blank space at the
 * ends of bold text. Next to it, as at the start of a Chinese paragraph, the stars would be read as stars.
 */
function prepare(node: Nodes): Nodes[] {
  if ('value' in node || /^(image|break|thematicBreak|footnoteReference)$/.test(node.type)) return [node];
  const children = 'children' in node ? node.children.flatMap(prepare) : [];
  // The schema gives each table a row below its head.
  if (node.type === 'table' && isEmptyRow(children.at(-1)!)) children.pop();
  // The schema begins every point with a paragraph. Written without words, it would end the point.
  if (
    node.type === 'listItem' &&
    typeof node.checked !== 'boolean' &&
    children.length > 1 &&
    isEmpty(children[0]!)
  ) {
    children.shift();
  }
  if (node.type === 'paragraph' || node.type === 'heading') dropLineEnd(children);
  // Only a "#" at its very end is written so that it stays.
  if (node.type === 'heading') takeSpace(children.at(-1), /\s+$/);
  const prepared = { ...node, children } as Parents;
  if (!['strong', 'emphasis', 'delete'].includes(node.type)) return [prepared];
  const before = takeSpace(children[0], /^\s+/);
  const after = takeSpace(children.at(-1), /\s+$/);
  // The writer looks at what stands next to a sign, and an empty text would hide it.
  return [before, prepared, after].filter((part) => !isEmpty(part));
}

const isEmptyRow = (node: Nodes) => 'children' in node && node.children.length === 0;

/** Who starts a new paragraph at the end of a line has that line end in front of the next one. */
function dropLineEnd(children: Nodes[]): void {
  const [first] = children;
  if (first?.type !== 'text') return;
  first.value = first.value.replace(/^\n+/, '');
  if (first.value === '') children.shift();
}

function takeSpace(node: Nodes | undefined, space: RegExp): Text {
  const [value = ''] = (node?.type === 'text' && space.exec(node.value)) || [];
  if (node?.type === 'text') node.value = node.value.replace(space, '');
  return { type: 'text', value };
}

const writeBreak: Handle = (node, parent, state, info) =>
  state.stack.includes('tableCell') ? '<br>' : defaultHandlers.break(node, parent, state, info);

/** Blank space at the end of a line says nothing, except in a task without words, which needs it to be one. */
const writeText: Handle = (node, _parent, state, info) => {
  const isEmptyTask = node.value === ' ' && info.before === '\n' && state.stack.at(-3) === 'listItem';
  return isEmptyTask ? '&#x20;' : state.safe(node.value, info).replace(/ *&#x20;$/, '');
};

/** An empty point right under a line would be read as a star at the end of that line, and a list from 2 on as text. */
const joinEmptyItem: Join = (left, right) =>
  left.type === 'paragraph' && right.type === 'list' && !canInterrupt(right) ? 1 : undefined;

/** HTML goes on up to the next empty line. */
const joinHtml: Join = (left) =>
  left.type === 'paragraph' && left.children.length === 1 && left.children[0]!.type === 'html'
    ? 1
    : undefined;

/** Right under a list or quote within a point, words would go on with its last line. */
const joinInner: Join = (left, right) =>
  /^(?:list|blockquote)$/.test(left.type) && /^(?:paragraph|table)$/.test(right.type) ? 1 : undefined;

function canInterrupt({ children: [item] }: List): boolean {
  const inner = item?.children[0];
  if (inner?.type !== 'list') return !isEmpty(item!);
  return (!inner.ordered || inner.start === 1) && canInterrupt(inner);
}

function isEmpty(node: Nodes): boolean {
  if (node.type === 'text') return node.value === '';
  return 'children' in node && node.children.every(isEmpty);
}

type HtmlSchema = Parameters<Parameters<typeof htmlSchema.extendSchema>[0]>[0];

/** To the kit, HTML between two empty lines is the same as a tag in a sentence. */
function rememberBlocks(original: HtmlSchema): HtmlSchema {
  return (ctx) => {
    const schema = original(ctx);
    return {
      ...schema,
      attrs: { ...schema.attrs, isBlock: { default: false, validate: 'boolean' } },
      parseDOM: [
        {
          tag: 'span[data-type="html"]',
          getAttrs: ({ dataset }) => ({ value: dataset.value ?? '', isBlock: dataset.block !== undefined }),
        },
      ],
      toDOM: ({ attrs: { value, isBlock } }) => [
        'span',
        { 'data-type': 'html', 'data-value': value, ...(isBlock && { 'data-block': '' }) },
        value,
      ],
      parseMarkdown: {
        ...schema.parseMarkdown,
        runner: (state, { value, isBlock = false }, type) => void state.addNode(type, { value, isBlock }),
      },
    };
  };
}

type BreakSchema = Parameters<Parameters<typeof hardbreakSchema.extendSchema>[0]>[0];

/** Scripts have a line for each speaker and place: run together, as Markdown would have it, nobody can read them. */
function showLineEnds(original: BreakSchema): BreakSchema {
  return (ctx) => ({
    ...original(ctx),
    parseDOM: [{ tag: 'br', getAttrs: (element) => ({ isInline: element.dataset.lineEnd !== undefined }) }],
    toDOM: ({ attrs }) => ['br', attrs.isInline ? { 'data-line-end': '' } : {}],
  });
}
