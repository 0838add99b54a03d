import type { Node } from '@milkdown/kit/prose/model';
import { Plugin } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';

const LONG = 40;
/** In letters. */
const [NARROWEST, WIDEST] = [6, 60];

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
  table.forEach((row) => {
    row.forEach((cell, _, index) => {
      letters[index]! += Math.min(WIDEST, Math.max(NARROWEST, cell.textContent.length));
    });
  });
  const least = `min(var(--default-cell-min-width), ${100 / letters.length}%)`;
  const columns = letters.map((count) => `minmax(${least}, ${count}fr)`).join(' ');
  knownColumns.set(head, columns);
  return columns;
}
