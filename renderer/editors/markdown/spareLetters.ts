import { type Editor, editorStateOptionsCtx } from '@milkdown/kit/core';
import type { Node } from '@milkdown/kit/prose/model';
import { type Plugin, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { ReplaceStep } from '@milkdown/kit/prose/transform';

/**
 * After every change some plugins look through the whole document for lists and tables to put in order. A letter
 * within a line leaves all of that as it was, and so does a new line between paragraphs.
 */
export function spareLetters(editor: Editor): void {
  editor.config((ctx) => {
    ctx.update(editorStateOptionsCtx, (complete) => (options) => {
      const completed = complete(options);
      completed.plugins?.forEach(spare);
      return completed;
    });
  });
}

function spare({ spec }: Plugin): void {
  const { appendTransaction } = spec;
  if (!appendTransaction) return;
  /** The last document in which the plugin has found nothing to do. */
  let settled: Node | undefined;
  spec.appendTransaction = function (transactions, before, after) {
    // They also see to it that a paragraph ends the document.
    const isEndSame = before.doc.lastChild?.type === after.doc.lastChild?.type;
    if (before.doc === settled && isEndSame && transactions.every(isWithinText)) {
      settled = after.doc;
      return null;
    }
    const change = appendTransaction.call(this, transactions, before, after);
    // Some pass over what is no typing of the user, and look at it with the next change.
    const hasLooked = transactions.every((transaction) => transaction.isGeneric);
    settled = hasLooked && !change ? after.doc : undefined;
    return change;
  };
}

function isWithinText({ selection, steps, docs }: Transaction): boolean {
  return (
    selection instanceof TextSelection &&
    selection.$from.sameParent(selection.$to) &&
    steps.every((step, index) => {
      if (!(step instanceof ReplaceStep)) return false;
      const { slice } = step;
      const [from, to] = [docs[index]!.resolve(step.from), docs[index]!.resolve(step.to)];
      if (!from.parent.isTextblock || !to.parent.isTextblock) return false;
      const isWithinLine = from.sameParent(to) && slice.openStart === 0 && slice.openEnd === 0;
      const isBetweenLines = from.depth === 1 && to.depth === 1 && slice.content.content.every(isLine);
      return isWithinLine || isBetweenLines;
    })
  );
}

const isLine = (node: Node) => node.isTextblock || node.isInline;
