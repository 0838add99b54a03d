import { type Editor, remarkStringifyOptionsCtx } from '@milkdown/kit/core';
import { hardbreakFilterNodes, hardbreakSchema, paragraphSchema } from '@milkdown/kit/preset/commonmark';
import { remarkGFMPlugin } from '@milkdown/kit/preset/gfm';
import { $remark } from '@milkdown/kit/utils';
import type { Nodes, Parents } from 'mdast';
import { defaultHandlers, type Handle, type Join } from 'mdast-util-to-markdown';
import { cjkFriendlyExtension } from 'micromark-extension-cjk-friendly';
import type { Processor } from 'unified';

/** Where the kit reads or writes Markdown in a way that would change what a document says. */
export function addDocumentDialect(editor: Editor): void {
  editor.config((ctx) => {
    // "3~5 秒，10~15 秒" is no deleted text.
    ctx.set(remarkGFMPlugin.options.key, { singleTilde: false });
    // The kit refuses line breaks in tables, which it could not write.
    ctx.set(hardbreakFilterNodes.key, ['code_block']);
    ctx.update(hardbreakSchema.key, showLineEnds);
    ctx.update(paragraphSchema.key, writeEmptyParagraph);
    ctx.update(remarkStringifyOptionsCtx, (options) => ({
      ...options,
      handlers: { ...options.handlers, break: writeBreak, text: writeText(options.handlers!.text!) },
      join: [joinEmptyItem],
    }));
  });
  editor.use($remark('boldWithoutSpaces', () => readBoldWithoutSpaces));
  editor.use($remark('tables', () => () => readTables));
}

/** By the letter of Markdown "**重点：**内容" is not bold, for want of a space that Chinese has not. */
function readBoldWithoutSpaces(this: Processor): void {
  const data = this.data();
  data.micromarkExtensions = [...(data.micromarkExtensions ?? []), cjkFriendlyExtension()];
}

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

const writeBreak: Handle = (node, parent, state, info) =>
  state.stack.includes('tableCell') ? '<br>' : defaultHandlers.break(node, parent, state, info);

/** Blank space at the end of a line says nothing, except in a task without words, which needs it to be one. */
const writeText =
  (write: Handle): Handle =>
  (node, parent, state, info) => {
    const isEmptyTask = node.value === ' ' && info.before === '\n' && state.stack.at(-3) === 'listItem';
    return isEmptyTask ? '&#x20;' : write(node, parent, state, info).replace(/ *&#x20;$/, '');
  };

/** An empty point right under a line would be read as a star at the end of that line. */
const joinEmptyItem: Join = (left, right) =>
  left.type === 'paragraph' && right.type === 'list' && isEmpty(right) ? 1 : undefined;

function isEmpty(node: Parents): boolean {
  const first = node.children[0];
  return !first || ('children' in first && isEmpty(first));
}

type ParagraphSchema = Parameters<Parameters<typeof paragraphSchema.extendSchema>[0]>[0];

/** The kit's has no list of children, and the writer of a task without words fails at that. */
function writeEmptyParagraph(original: ParagraphSchema): ParagraphSchema {
  return (ctx) => {
    const schema = original(ctx);
    const { match, runner } = schema.toMarkdown;
    return {
      ...schema,
      toMarkdown: {
        match,
        runner: (state, node) =>
          node.childCount === 0 ? void state.addNode('paragraph', []) : runner(state, node),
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
