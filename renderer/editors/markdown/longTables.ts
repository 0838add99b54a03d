import type { Node } from '@milkdown/kit/prose/model';
import { Plugin } from '@milkdown/kit/prose/state';
import { Decoration, type DecorationAttrs, DecorationSet } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';

const LONG = 40;
/** In letters. */
const [NARROWEST, WIDEST, LONGEST_WORD, LEAST_LINE] = [6, 60, 12, 24];
/** Of a cell, at its sides. */
const PADDING = '25px';

/** By the head of their table, which stays the same while others write below it. */
const knownColumns = new WeakMap<Node, string>();

/**
 * A table is as wide in each column as what is in it, for which the browser measures every cell at every letter. In a
 * long one the columns get their share from the length of their texts, and keep it while somebody writes. So each row
 * can be laid out for itself, and those out of sight not at all. Long lists are marked too, for their own style.
 */
export const keepWidthsOfLongTables = $prose(() => {
  let known = { doc: undefined as Node | undefined, marks: DecorationSet.empty };
  return new Plugin({
    props: {
      // The editor asks several times after each letter.
      decorations({ doc }) {
        if (known.doc !== doc) known = { doc, marks: DecorationSet.create(doc, markLongBlocks(doc)) };
        return known.marks;
      },
    },
  });
});

function markLongBlocks(doc: Node): Decoration[] {
  const marks: Decoration[] = [];
  doc.forEach((block, at) => {
    if (block.childCount < LONG) return;
    const mark = (attributes: DecorationAttrs) =>
      marks.push(Decoration.node(at, at + block.nodeSize, attributes));
    if (block.type.name === 'table') mark({ class: 'long-table', style: `--columns: ${columnsOf(block)}` });
    else if (/_list$/.test(block.type.name)) mark({ class: 'long-list' });
  });
  return marks;
}

/** As the tracks of a grid. */
function columnsOf(table: Node): string {
  const head = table.firstChild!;
  const known = knownColumns.get(head);
  if (known) return known;
  const letters = Array.from({ length: head.childCount }, () => 0);
  const words = letters.slice();
  table.forEach((row) => {
    row.forEach((cell, _, index) => {
      const text = cell.textContent;
      letters[index]! += Math.min(WIDEST, Math.max(NARROWEST, text.length));
      for (const [word] of text.matchAll(/[A-Za-z]+/g)) words[index] = Math.max(words[index]!, word.length);
    });
  });
  const columns = letters.map((count, index) => {
    // Words stay whole, and sentences get no column of single words: rather is the table moved sideways.
    const word = Math.min(LONGEST_WORD, words[index]! + 1);
    const line = Math.min(LEAST_LINE, Math.round(count / table.childCount / 2));
    return `minmax(calc(${Math.max(word, line)}ch + ${PADDING}), ${count}fr)`;
  });
  knownColumns.set(head, columns.join(' '));
  return columns.join(' ');
}
