import type { Node } from '@milkdown/kit/prose/model';
import { Plugin } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet } from '@milkdown/kit/prose/view';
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
 * can be laid out for itself, and those out of sight not at all.
 */
export const keepWidthsOfLongTables = $prose(() => {
  let known = { doc: undefined as Node | undefined, tables: DecorationSet.empty };
  return new Plugin({
    props: {
      // The editor asks several times after each letter.
      decorations({ doc }) {
        if (known.doc !== doc) known = { doc, tables: DecorationSet.create(doc, findLongTables(doc)) };
        return known.tables;
      },
    },
  });
});

function findLongTables(doc: Node): Decoration[] {
  const found: Decoration[] = [];
  doc.forEach((table, at) => {
    if (table.type.name !== 'table' || table.childCount < LONG) return;
    const style = `--columns: ${columnsOf(table)}`;
    found.push(Decoration.node(at, at + table.nodeSize, { class: 'long-table', style }));
  });
  return found;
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
