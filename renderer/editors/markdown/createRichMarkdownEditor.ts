import { LanguageDescription } from '@codemirror/language';
import { oneDark } from '@codemirror/theme-one-dark';
import { CrepeBuilder } from '@milkdown/crepe/builder';
import { blockEdit } from '@milkdown/crepe/feature/block-edit';
import { codeMirror } from '@milkdown/crepe/feature/code-mirror';
import { imageBlock } from '@milkdown/crepe/feature/image-block';
import { linkTooltip } from '@milkdown/crepe/feature/link-tooltip';
import { listItem } from '@milkdown/crepe/feature/list-item';
import { table } from '@milkdown/crepe/feature/table';
import { toolbar } from '@milkdown/crepe/feature/toolbar';
import { imageBlockSchema } from '@milkdown/kit/component/image-block';
import { type CmdKey, commandsCtx, editorViewCtx, parserCtx, serializerCtx } from '@milkdown/kit/core';
import { indentPlugin } from '@milkdown/kit/plugin/indent';
import { remarkPreserveEmptyLinePlugin, syncHeadingIdPlugin } from '@milkdown/kit/preset/commonmark';
import { type Fragment, type Node, Slice } from '@milkdown/kit/prose/model';
import { type EditorState, NodeSelection, Plugin, TextSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { t } from '../../language';
import { codeEditorLanguageSupport } from '../files/codeEditorLanguageSupport';
import { documentImageUrl, uploadDocumentImage } from './documentImages';
import { FRONTMATTER_NODE_TYPE, frontmatterPlugins } from './frontmatter';
import { keepUntouchedBlocks } from './keepUntouchedBlocks';

/** The languages offered for code blocks. */
export const MARKDOWN_CODE_LANGUAGES = [
  { name: 'JavaScript', alias: 'js' },
  { name: 'TypeScript', alias: 'ts' },
  { name: 'Python', alias: 'python' },
  { name: 'CSS', alias: 'css' },
  { name: 'HTML', alias: 'html' },
  { name: 'JSON', alias: 'json' },
  { name: 'Bash', alias: 'bash' },
] as const;

interface Options {
  root: HTMLElement;
  content: string;
  /** From where relative addresses of pictures count in the project. */
  folder?: string;
  enableFrontmatter: boolean;
  readOnly: boolean;
  /** Hears of every change the user makes, with the whole new text. */
  onChange: (markdown: string) => void;
  /** The selection or the text around it is another one now. */
  onStateChange: (state: EditorState) => void;
}

export type RichMarkdownEditor = Awaited<ReturnType<typeof createRichMarkdownEditor>>;

export async function createRichMarkdownEditor(options: Options) {
  /** What the editor and the page agree on. */
  let snapshot = options.content;
  let write: ((doc: Node) => string) | undefined;

  const follow = $prose(
    () =>
      new Plugin({
        props: {
          // Writing while a picture is selected would replace it.
          handleKeyDown(view, { key, ctrlKey, metaKey, altKey }) {
            const isWriting = key === 'Process' || (key.length === 1 && !ctrlKey && !metaKey && !altKey);
            if (isWriting && 'node' in view.state.selection) leaveSelection(view);
            return false;
          },
        },
        view: () => ({
          update(view, before) {
            options.onStateChange(view.state);
            if (!write || view.state.doc === before.doc) return;
            const markdown = write(view.state.doc);
            if (markdown === snapshot) return;
            snapshot = markdown;
            options.onChange(markdown);
          },
        }),
      }),
  );

  const builder = build(options);
  const { editor } = builder;
  editor.use(follow);
  if (options.enableFrontmatter) editor.use(frontmatterPlugins);
  // An empty paragraph is no "<br />", least of all in the cells of a table that others read.
  await editor.remove(remarkPreserveEmptyLinePlugin);
  // With ids of its own no heading would equal the one of the same text that is read from a file: a new reading
  // would replace them all, and with them what the user could still undo.
  await editor.remove(syncHeadingIdPlugin);
  // Blank space at the start of a line means nothing in Markdown: the Tab key leads on, as everywhere.
  await editor.remove(indentPlugin);
  builder.setReadonly(options.readOnly);
  await builder.create();

  const ctx = editor.ctx;
  const view = ctx.get(editorViewCtx);
  const blocksOf = createBlockWriter(ctx.get(serializerCtx));
  remember(options.content);
  options.onStateChange(view.state);

  function remember(source: string): void {
    const join = keepUntouchedBlocks(source, blocksOf(view.state.doc));
    write = (doc) => join(blocksOf(doc));
  }

  return {
    getMarkdown: () => snapshot,
    /** Replaces the text and reports nothing. What both texts share stays, and the caret in it. */
    setMarkdown(markdown: string): void {
      if (markdown === snapshot) return;
      write = undefined;
      replaceDocument(view, ctx.get(parserCtx)(markdown));
      snapshot = markdown;
      remember(markdown);
    },
    insertMarkdown(markdown: string): void {
      leaveSelection(view);
      insertBlocks(view, ctx.get(parserCtx)(markdown).content);
    },
    /** What comes next stands behind what is selected. */
    leaveSelection: () => leaveSelection(view),
    run<Payload>(command: CmdKey<Payload>, payload?: Payload): void {
      ctx.get(commandsCtx).call(command, payload);
      view.dispatch(view.state.tr.scrollIntoView());
      view.focus();
    },
    focus: () => view.focus(),
    setReadOnly: (readOnly: boolean) => void builder.setReadonly(readOnly),
    destroy: () => builder.destroy(),
  };
}

function build({ root, content, folder }: Options): CrepeBuilder {
  const text = (key: string) => t(`fileEditor.markdown.${key}`);
  const entry = (key: string) => ({ label: text(key) });
  const isLight = document.documentElement.dataset.theme === 'light';
  const builder = new CrepeBuilder({ root, defaultValue: content })
    .addFeature(toolbar, {
      boldLabel: text('bold'),
      italicLabel: text('italic'),
      strikethroughLabel: text('strikethrough'),
      codeLabel: text('code'),
      linkLabel: text('link'),
    })
    .addFeature(listItem)
    .addFeature(linkTooltip, { inputPlaceholder: text('linkPlaceholder') })
    .addFeature(imageBlock, {
      onUpload: uploadDocumentImage,
      proxyDomURL: (address) => documentImageUrl(address, folder),
      onImageLoadError: showMissingImage,
      inlineUploadButton: text('upload'),
      inlineUploadPlaceholderText: text('orPasteLink'),
      blockUploadButton: text('upload'),
      blockConfirmButton: t('common.confirm'),
      blockCaptionPlaceholderText: text('caption'),
      blockUploadPlaceholderText: text('orPasteLink'),
    })
    .addFeature(blockEdit, {
      textGroup: {
        label: text('textGroup'),
        text: entry('paragraph'),
        h1: entry('heading1'),
        h2: entry('heading2'),
        h3: entry('heading3'),
        h4: null,
        h5: null,
        h6: null,
        quote: entry('quote'),
        divider: entry('divider'),
      },
      listGroup: {
        label: text('listGroup'),
        bulletList: entry('bulletList'),
        orderedList: entry('orderedList'),
        taskList: entry('taskList'),
      },
      advancedGroup: {
        label: text('insertGroup'),
        image: entry('image'),
        codeBlock: entry('codeBlock'),
        table: entry('table'),
        math: null,
      },
    })
    .addFeature(codeMirror, {
      theme: isLight ? [] : oneDark,
      languages: MARKDOWN_CODE_LANGUAGES.map(({ name, alias }) =>
        LanguageDescription.of({
          name,
          alias: [alias],
          load: async () => codeEditorLanguageSupport(`.${alias === 'python' ? 'py' : alias}`)[0]!,
        }),
      ),
      searchPlaceholder: text('searchLanguage'),
      noResultText: text('noLanguage'),
      copyText: text('copy'),
    })
    .addFeature(table);
  builder.editor.config((ctx) => ctx.update(imageBlockSchema.key, keepAltText));
  root.addEventListener('input', takeCaption);
  return builder;
}

/** The kit stores a caption when it is left or a second after its last letter; a save would come too early. */
function takeCaption({ target }: Event): void {
  if ((target as Element).matches('.caption-input')) target!.dispatchEvent(new Event('blur'));
}

/** Says so where a picture is missing; else there would only be a gap. */
function showMissingImage({ target }: Event): void {
  const frame = (target as HTMLImageElement).parentElement!;
  frame.dataset.missing = t('fileEditor.markdown.missingImage');
  target!.addEventListener('load', () => delete frame.dataset.missing, { once: true });
}

type ImageSchema = Parameters<Parameters<typeof imageBlockSchema.extendSchema>[0]>[0];

/** The kit keeps an image's size where Markdown has its alternative text; here a text that is no size stays. */
function keepAltText(original: ImageSchema): ImageSchema {
  return (ctx) => {
    const schema = original(ctx);
    return {
      ...schema,
      attrs: { ...schema.attrs, alt: { default: '', validate: 'string' } },
      parseMarkdown: {
        ...schema.parseMarkdown,
        runner: (state, node, type) => {
          const text = String(node.alt ?? '');
          const ratio = Number(text) || 0;
          const attrs = { src: node.url, caption: node.title ?? '', ratio: ratio || 1 };
          state.addNode(type, { ...attrs, alt: ratio ? '' : text });
        },
      },
      toMarkdown: {
        ...schema.toMarkdown,
        runner: (state, { attrs }) => {
          const alt = attrs.alt || (attrs.ratio === 1 ? '' : Number(attrs.ratio).toFixed(2));
          state.openNode('paragraph');
          state.addNode('image', undefined, undefined, { title: attrs.caption || null, url: attrs.src, alt });
          state.closeNode();
        },
      },
    };
  };
}

/** The top blocks of a document as Markdown, each written once and again only when it has changed. */
function createBlockWriter(serialize: (doc: Node) => string): (doc: Node) => string[] {
  const written = new WeakMap<Node, string>();

  function writeBlocks(doc: Node, blocks: Node[]): string {
    // A line of a hard blank is a line.
    return serialize(doc.type.create(null, blocks)).replace(/^\n+|\n+$/g, '');
  }

  return (doc) => {
    const groups: Node[][] = [];
    doc.forEach((block) => {
      const group = groups.at(-1);
      // Only their writer knows how two lists of one kind are kept apart.
      if (isList(block) && group?.[0]?.type === block.type) group.push(block);
      // Markdown knows a header nowhere but at the top.
      else if (block.type.name === FRONTMATTER_NODE_TYPE) groups.unshift([block]);
      else groups.push([block]);
    });
    return groups
      .map((group) => {
        const [block, ...others] = group as [Node, ...Node[]];
        if (others.length > 0) return writeBlocks(doc, group);
        const text = written.get(block) ?? writeBlocks(doc, group);
        written.set(block, text);
        return text;
      })
      .filter((text) => text !== '');
  };
}

const isList = (block: Node) => /_list$/.test(block.type.name);

function leaveSelection(view: EditorView): void {
  const { selection, schema, tr } = view.state;
  const isBlock = selection instanceof NodeSelection && selection.node.isBlock;
  if (isBlock) tr.insert(selection.to, schema.nodes.paragraph!.create());
  view.dispatch(tr.setSelection(TextSelection.near(tr.doc.resolve(selection.to + (isBlock ? 1 : 0)), -1)));
}

/** The caret comes to stand behind them, in a line of text. */
function insertBlocks(view: EditorView, blocks: Fragment): void {
  const { schema, tr } = view.state;
  const { parent, parentOffset } = tr.selection.$to;
  const needsLine = parentOffset === parent.content.size && !blocks.lastChild?.isTextblock;
  const content = needsLine ? blocks.addToEnd(schema.nodes.paragraph!.create()) : blocks;
  tr.replaceSelection(new Slice(content, 0, 0));
  let end = tr.selection.to;
  tr.mapping.maps.at(-1)?.forEach((_from, _to, _newFrom, newTo) => {
    end = newTo;
  });
  view.dispatch(tr.setSelection(TextSelection.near(tr.doc.resolve(end), -1)).scrollIntoView());
}

function replaceDocument(view: EditorView, next: Node): void {
  const { doc, tr } = view.state;
  const start = doc.content.findDiffStart(next.content);
  const end = doc.content.findDiffEnd(next.content);
  if (start === null || !end) return;
  const overlap = Math.max(0, start - Math.min(end.a, end.b));
  const slice = next.slice(start, end.b + overlap);
  view.dispatch(tr.replace(start, end.a + overlap, slice).setMeta('addToHistory', false));
}
