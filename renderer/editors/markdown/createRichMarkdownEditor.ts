import { type CmdKey, commandsCtx, editorViewCtx, parserCtx, serializerCtx } from '@milkdown/kit/core';
import { indentPlugin } from '@milkdown/kit/plugin/indent';
import { listener } from '@milkdown/kit/plugin/listener';
import {
  remarkMarker,
  remarkPreserveEmptyLinePlugin,
  syncHeadingIdPlugin,
  syncListOrderPlugin,
} from '@milkdown/kit/preset/commonmark';
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { t } from '../../language';
import { withPlainEnds } from '../documents/lineEnds';
import { hearTyping, tellSoon } from '../documents/untoldTyping';
import { type BuildOptions, buildEditor } from './buildEditor';
import { createBlockWriter } from './createBlockWriter';
import { enterNewRow, enterNewTable, insertBlocks, leaveSelection, replaceDocument } from './documentChanges';
import { addDocumentDialect } from './documentDialect';
import { flattenPastedTables } from './flattenPastedTables';
import { frontmatterPlugins } from './frontmatter';
import { loadHeldPictures } from './heldPictures';
import { keepUntouchedBlocks } from './keepUntouchedBlocks';
import { addListItems } from './ListItemNodeView';
import { labelPoints } from './labelPoints';
import { keepWidthsOfLongTables } from './longTables';
import { showInSections } from './showInSections';
import { spareLetters } from './spareLetters';
import { createQuickReader, type TopBlock } from './topBlocks';
import { addTypedMarks } from './typedMarks';

interface Options extends BuildOptions {
  enableFrontmatter: boolean;
  readOnly: boolean;
  /** Hears of every change the user makes, with the whole new text. */
  onChange: (markdown: string) => void;
  /** The selection or the text around it is another one now. */
  onStateChange: (state: EditorState) => void;
}

export type RichMarkdownEditor = Awaited<ReturnType<typeof createRichMarkdownEditor>>;

/** A formatted editor in `root`, and what a page can do with it. */
export async function createRichMarkdownEditor(options: Options) {
  /** What the editor and the page agree on. */
  let snapshot = options.content;
  let write: ((doc: Node) => string) | undefined;
  /** While the page does what a key has asked for. */
  let isTyping = false;
  for (const event of ['keydown', 'beforeinput']) {
    const note = () => {
      isTyping = true;
      setTimeout(() => {
        isTyping = false;
      });
    };
    options.root.addEventListener(event, note, { capture: true });
  }
  // A button that is pressed next may need the text.
  options.root.addEventListener('focusout', hearTyping);

  const follow = $prose(
    () =>
      new Plugin({
        props: {
          transformPastedHTML: flattenPastedTables,
          // Writing while a picture is selected would replace it.
          handleKeyDown(view, { key, shiftKey, ctrlKey, metaKey, altKey }) {
            const isWriting = key === 'Process' || (key.length === 1 && !ctrlKey && !metaKey && !altKey);
            if (isWriting && 'node' in view.state.selection) leaveSelection(view);
            return key === 'Tab' && !shiftKey && enterNewRow(view);
          },
          handleDOMEvents: {
            // The clipboard plugin leaves the caret where it was on the screen: after a long text, far out of sight.
            paste(view) {
              queueMicrotask(() => view.dispatch(view.state.tr.scrollIntoView()));
              return false;
            },
          },
        },
        view: (view) => {
          const tell = () => {
            options.onStateChange(view.state);
            const markdown = write?.(view.state.doc) ?? snapshot;
            if (markdown === snapshot) return;
            snapshot = markdown;
            options.onChange(markdown);
          };
          return {
            update(_, before) {
              if (view.state.doc === before.doc) options.onStateChange(view.state);
              else if (isTyping) tellSoon(tell);
              else tell();
            },
          };
        },
      }),
  );

  const content = withPlainEnds(options.content);
  const builder = buildEditor({ ...options, content });
  const stopLoadingPictures = loadHeldPictures(options.root, options.folder, content);
  const { editor } = builder;
  editor.use(follow);
  editor.use(keepWidthsOfLongTables);
  editor.use(showInSections);
  addDocumentDialect(editor, options.content);
  const reader = createQuickReader();
  editor.use(reader.plugin);
  await addTypedMarks(editor);
  await addListItems(editor);
  spareLetters(editor);
  if (options.enableFrontmatter) editor.use(frontmatterPlugins);
  // An empty paragraph is no "<br />", least of all in the cells of a table that others read.
  await editor.remove(remarkPreserveEmptyLinePlugin);
  // With ids of its own no heading would equal the one of the same text that is read from a file: a new reading
  // would replace them all, and with them what the user could still undo.
  await editor.remove(syncHeadingIdPlugin);
  await editor.remove(syncListOrderPlugin);
  editor.use(labelPoints);
  // Blank space at the start of a line means nothing in Markdown: the Tab key leads on, as everywhere.
  await editor.remove(indentPlugin);
  // It would write the whole text once more than we do.
  await editor.remove(listener);
  // Text typed in front of "_words_" would end their emphasis; the stars that are written then do not mind.
  await editor.remove(remarkMarker);
  builder.setReadonly(options.readOnly);
  await builder.create();

  const ctx = editor.ctx;
  const view = ctx.get(editorViewCtx);
  // The line at the end of every document comes with the first change. Until then a document with only a header has
  // no place for the caret: a click selects the header, and what is pasted replaces it.
  view.dispatch(view.state.tr.setMeta('addToHistory', false));
  leadOutOf(view.dom);
  view.dom.setAttribute('aria-label', t('fileEditor.markdown.text'));
  view.dom.setAttribute('aria-multiline', 'true');
  // At each of its changes React would walk through the whole text, to note a selection that the editor keeps itself.
  Object.defineProperty(view.dom, 'contentEditable', { value: 'inherit', configurable: true });
  // The kit notes at the first key that nothing is dragged, and the browser would style every block of the text anew.
  view.dom.dataset.dragging = 'false';
  const parse = (markdown: string) => ctx.get(parserCtx)(withPlainEnds(markdown));
  /** Beside a definition of "foo", "[foo]" is a link. */
  let definitions = '';
  const blocksOf = createBlockWriter(ctx.get(serializerCtx), (block) => parse(block + definitions));
  remember(options.content);
  options.onStateChange(view.state);

  function remember(source: string): void {
    const { doc } = view.state;
    const plain = withPlainEnds(source);
    const topBlocks = reader.topBlocksIn(plain);
    definitions = definitionsIn(plain, topBlocks)
      .map((definition) => `\n\n${definition}`)
      .join('');
    let join: ReturnType<typeof keepUntouchedBlocks> | undefined;
    const prepare = () => {
      join ??= keepUntouchedBlocks(
        source,
        blocksOf(doc),
        (one, other) => parse(one).eq(parse(other)),
        topBlocks,
      );
      return join;
    };
    write = (later) => prepare()(blocksOf(later));
    // With a long script it takes a while: the text shows first.
    requestAnimationFrame(() => setTimeout(() => view.isDestroyed || prepare()));
  }

  return {
    schema: view.state.schema,
    getMarkdown(): string {
      hearTyping();
      return snapshot;
    },
    /** Replaces the text and reports nothing. What both texts share stays, and the caret in it. */
    setMarkdown(markdown: string): void {
      if (markdown === snapshot) return;
      write = undefined;
      replaceDocument(view, parse(markdown));
      snapshot = markdown;
      remember(markdown);
    },
    insertMarkdown(markdown: string): void {
      isTyping = false;
      leaveSelection(view);
      insertBlocks(view, parse(markdown).content);
    },
    /** What comes next stands behind what is selected. */
    leaveSelection: () => leaveSelection(view),
    enterNewTable: () => enterNewTable(view),
    run<Payload>(command: CmdKey<Payload>, payload?: Payload): void {
      isTyping = false;
      ctx.get(commandsCtx).call(command, payload);
      view.dispatch(view.state.tr.scrollIntoView());
      view.focus();
    },
    focus: () => view.focus(),
    setReadOnly: (readOnly: boolean) => void builder.setReadonly(readOnly),
    destroy() {
      stopLoadingPictures();
      letGoOf(view);
      return builder.destroy();
    },
  };
}

/** The view listens to the page until something else is selected there, and with it the whole text stays in memory. */
function letGoOf(view: EditorView): void {
  const { hideSelectionGuard } = (view as unknown as { input: { hideSelectionGuard?: () => void } }).input;
  if (hideSelectionGuard) document.removeEventListener('selectionchange', hideSelectionGuard);
}

function definitionsIn(source: string, topBlocks: readonly TopBlock[] = []): string[] {
  return topBlocks
    .flatMap((block) => (block.type === 'definition' ? block : (block.definitions ?? [])))
    .map(({ start, end }) => source.slice(start, end));
}

/**
 * The Tab key leads from the text to what follows the editor. The browser would go to the first field inside it, the
 * header or a block of code, and what the user types next would end up there.
 */
function leadOutOf(text: HTMLElement): void {
  const end = document.createElement('span');
  end.tabIndex = -1;
  text.after(end);
  text.addEventListener('keydown', (event) => {
    const isLeaving = event.key === 'Tab' && !event.shiftKey && event.target === text;
    // The browser goes on from here.
    if (isLeaving && !event.defaultPrevented) end.focus({ preventScroll: true });
  });
}
