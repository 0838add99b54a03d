/*
 * Runs a ProseMirror view over a plain text prompt whose picture tokens appear as mentions.
 * Changes made in the view pass through `dispatchTransaction` to `tell`, which reports the text
 * and the "@" query only if they differ from the last report. In the other direction, `show`
 * writes a text from outside into the document. Both share `reported`, which keeps a text from
 * being sent back to where it came from.
 */
import { deleteSelection } from '@milkdown/kit/prose/commands';
import { history, redo, undo } from '@milkdown/kit/prose/history';
import { keymap } from '@milkdown/kit/prose/keymap';
import { type Command, EditorState, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet, EditorView } from '@milkdown/kit/prose/view';
import { tokenizeHashtags } from '../../../../common/prompts';
import {
  type NamedPicture,
  promptBefore,
  queryAt,
  schema,
  showMentions,
  writePrompt,
} from './mentionDocument';

interface Options {
  text: string;
  /** Those of the moment. */
  pictures(): readonly NamedPicture[];
  onChange(text: string): void;
  onHashtagClick(keyword: string): void;
  /** What is being typed after an "@"; undefined when nothing is any more. */
  onQuery(query: string | undefined): void;
  /** Answers whether the key is dealt with. Never asked while an input method composes. */
  onKeyDown(event: KeyboardEvent): boolean;
}

export type MentionEditor = ReturnType<typeof createMentionEditor>;

export function createMentionEditor(root: HTMLElement, options: Options) {
  let reported = options.text;
  let query: string | undefined;

  const state = EditorState.create({
    schema,
    plugins: [
      history(),
      keymap({
        'Mod-z': undo,
        'Mod-y': redo,
        'Shift-Mod-z': redo,
        Backspace: deleteSelection,
        Delete: deleteSelection,
        Enter: breakLine,
        'Shift-Enter': breakLine,
      }),
    ],
  });
  // The first text is applied before the view exists, so `onChange` doesn't hear of it.
  const view = new EditorView(root, {
    state: state.apply(showMentions(writePrompt(state.tr, options.text, 0), options.pictures())),
    dispatchTransaction(change) {
      view.updateState(view.state.apply(change));
      if (!view.composing) tell();
    },
    // Asked before the keymap above: an Enter that the list takes doesn't break the line as well.
    handleKeyDown: (_, event) => options.onKeyDown(event),
    handlePaste(_, event) {
      // Line ends become "\n": "a\r\nb" is inserted as "a\nb".
      const text = event.clipboardData?.getData('text/plain').replace(/\r\n?/g, '\n');
      if (text) view.dispatch(insertText(text).scrollIntoView());
      return true;
    },
    handleClick(_, __, { target }) {
      const tag = (target as Element).closest('.mention-editor__hashtag');
      // A selection dragged across a hashtag is no click on it. The slice takes off the "#".
      if (tag && view.state.selection.empty) options.onHashtagClick(tag.textContent!.slice(1));
      return false;
    },
    handleDOMEvents: {
      copy: (_, event) => copy(event),
      cut(_, event) {
        // Deletes only what was copied; an empty selection removes nothing.
        if (copy(event)) deleteSelection(view.state, view.dispatch);
        return true;
      },
      // What was composed is in the document already.
      compositionend() {
        // `dispatchTransaction` kept silent during composing, so the result is reported here at
        // once.
        tell();
        return false;
      },
      blur() {
        ask(undefined);
        return false;
      },
    },
    decorations: ({ doc }) => {
      const tags: Decoration[] = [];
      doc.descendants((node, start) => {
        // Tokens without a keyword move the position on too: after "a " a "#sea" covers 2 to 6,
        // counted from the start of the node.
        let from = start;
        for (const { value, keyword } of node.isText ? tokenizeHashtags(node.text!) : []) {
          const to = from + value.length;
          if (keyword) tags.push(Decoration.inline(from, to, { class: 'mention-editor__hashtag' }));
          from = to;
        }
      });
      return DecorationSet.create(doc, tags);
    },
  });

  function tell(): void {
    const text = promptBefore(view.state.doc);
    if (text !== reported) {
      reported = text;
      options.onChange(text);
    }
    const { empty, from } = view.state.selection;
    // Only a caret in a focused field can have a query; a selected range closes the list.
    ask(empty && view.hasFocus() ? queryAt(view.state.doc, from) : undefined);
  }
  function ask(next: string | undefined): void {
    if (next === query) return;
    query = next;
    options.onQuery(next);
  }

  /** In place of what is selected. */
  function insertText(text: string): Transaction {
    const change = view.state.tr;
    const { from, to } = change.selection;
    change.insertText(text, from, to);
    // Set while the new text is still plain, one position for each character: "ab" inserted at 4
    // leaves the caret at 6.
    change.setSelection(TextSelection.create(change.doc, from + text.length));
    return showMentions(change, options.pictures());
  }

  function copy(event: ClipboardEvent): boolean {
    const { empty, from, to } = view.state.selection;
    if (empty) return false;
    event.preventDefault();
    event.clipboardData?.setData('text/plain', view.state.doc.textBetween(from, to));
    return true;
  }

  return {
    /** Another text from outside, or the same with other pictures: then the caret stays. Composing goes before both. */
    show(text: string): void {
      if (view.composing) return;
      // An offset in the prompt's text, not a document position. A text that differs from the last
      // report puts the caret at its end.
      const caret =
        text === reported ? promptBefore(view.state.doc, view.state.selection.from).length : text.length;
      // Before the dispatch, so that `tell` finds nothing new and doesn't report the text to its
      // sender.
      reported = text;
      const change = showMentions(writePrompt(view.state.tr, text, caret), options.pictures());
      // Text that comes back unchanged after typing causes no dispatch, and undo skips what came
      // from outside.
      if (!change.doc.eq(view.state.doc)) view.dispatch(change.setMeta('addToHistory', false));
    },
    /** Puts a picture's name in place of the "@" that is being typed. */
    insertMention(token: string): void {
      const { from } = view.state.selection;
      const typed = queryAt(view.state.doc, from);
      if (typed === undefined) return;
      // One more than the query, for the "@": with "im" typed and the caret at 10, the selection
      // starts at 7.
      const start = TextSelection.create(view.state.doc, from - typed.length - 1, from);
      view.dispatch(view.state.tr.setSelection(start));
      view.dispatch(insertText(`${token} `).scrollIntoView());
      view.focus();
    },
    describe(attributes: Record<string, string>): void {
      // `setProps` replaces the whole set, so an attribute left out here disappears from the
      // field.
      const said = Object.fromEntries(Object.entries(attributes).filter(([, value]) => value));
      view.setProps({ attributes: { role: 'combobox', 'aria-multiline': 'true', ...said } });
    },
    destroy: () => view.destroy(),
  };
}

/**
 * A line break is a character in the text, not a new paragraph. Without `dispatch`, a command only
 * answers whether it applies.
 */
const breakLine: Command = (state, dispatch) => {
  dispatch?.(state.tr.insertText('\n').scrollIntoView());
  return true;
};
