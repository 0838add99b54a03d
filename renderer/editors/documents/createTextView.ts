import { type Extension, Transaction } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { differenceOf } from './differenceOf';
import { takeLineEnds, withPlainEnds } from './lineEnds';
import { hearTyping, tellSoon } from './untoldTyping';

interface TextViewOptions {
  parent: HTMLElement;
  text: string;
  extensions: Extension;
  /** Hears of typing at its next pause. */
  onChange: (text: string) => void;
}

export type TextView = ReturnType<typeof createTextView>;

/** An editor of plain text, in which a key press costs the same in a long text as in a short one. */
export function createTextView({ parent, text, extensions, onChange }: TextViewOptions) {
  /** What the editor and the page agree on. */
  let agreed = text;
  const view = new EditorView({
    parent,
    doc: text,
    extensions: [
      extensions,
      EditorView.lineWrapping,
      EditorView.updateListener.of(({ docChanged, transactions }) => {
        const isOwn = transactions.some((change) => change.annotation(Transaction.remote));
        if (docChanged && !isOwn) tellSoon(tell);
      }),
      // A button that is pressed next may need the text.
      EditorView.domEventHandlers({ blur: hearTyping }),
    ],
  });

  function tell(): void {
    const typed = takeLineEnds(view.state.sliceDoc(), agreed);
    if (typed === agreed) return;
    agreed = typed;
    onChange(typed);
  }

  return {
    view,
    getText(): string {
      hearTyping();
      return agreed;
    },
    /** Replaces the text and reports nothing. What both texts share stays, the caret in it and what can be undone there. */
    setText(next: string): void {
      if (next === agreed) return;
      agreed = next;
      const { start, end, text } = differenceOf(view.state.sliceDoc(), withPlainEnds(next));
      view.dispatch({
        changes: { from: start, to: end, insert: text },
        annotations: [Transaction.remote.of(true), Transaction.addToHistory.of(false)],
      });
    },
    destroy(): void {
      hearTyping();
      view.destroy();
    },
  };
}
