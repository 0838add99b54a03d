import type { Node } from '@milkdown/kit/prose/model';
import { Plugin } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';

const LONG = 40;
/** In letters. */
const [NARROWEST, WIDEST] = [6, 60];

/** By the head of their table, which stays the same while others write below it. */
const knownWidths = new WeakMap<Node, number[]>();

/**
 * A table is as wide in each column as what is in it, for which the browser measures every cell at every letter. In a
 * long one the columns get their share from the length of their texts, and keep it while somebody writes.
 */
export const keepWidthsOfLongTables = $prose(
  () =>
    new Plugin({
      props: {
        decorations({ doc }) {
          const found: Decoration[] = [];
          doc.forEach((table, at) => {
            if (table.type.name !== 'table' || table.childCount < LONG) return;
            found.push(Decoration.node(at, at + table.nodeSize, { class: 'long-table' }));
            const widths = widthsOf(table);
            table.firstChild!.forEach((cell, offset, index) => {
              const start = at + 2 + offset;
              found.push(
                Decoration.node(start, start + cell.nodeSize, { style: `width: ${widths[index]}%` }),
              );
            });
          });
          return DecorationSet.create(doc, found);
        },
      },
    }),
);

/** In percent. */
function widthsOf(table: Node): number[] {
  const head = table.firstChild!;
  const known = knownWidths.get(head);
  if (known) return known;
  const letters = Array.from({ length: head.childCount }, () => 0);
  table.forEach((row) => {
    row.forEach((cell, _, index) => {
      letters[index]! += Math.min(WIDEST, Math.max(NARROWEST, cell.textContent.length));
    });
  });
  const all = letters.reduce((sum, count) => sum + count, 0);
  const widths = letters.map((count) => Math.round((count / all) * 100));
  knownWidths.set(head, widths);
  return widths;
}
