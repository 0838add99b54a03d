import { type Fragment, type Node, type ResolvedPos, Slice } from '@milkdown/kit/prose/model';
import { NodeSelection, Selection, TextSelection } from '@milkdown/kit/prose/state';
import { addRowAfter, goToNextCell, isInTable } from '@milkdown/kit/prose/tables';
import type { EditorView } from '@milkdown/kit/prose/view';

/** Puts the caret behind what is selected, in a line of text. */
export function leaveSelection(view: EditorView): void {
  const { selection, schema, tr } = view.state;
  const isBlock = selection instanceof NodeSelection && selection.node.isBlock;
  if (isBlock) tr.insert(selection.to, schema.nodes.paragraph!.create());
  view.dispatch(tr.setSelection(TextSelection.near(tr.doc.resolve(selection.to + (isBlock ? 1 : 0)), -1)));
}

/** Puts the caret into the first cell of a table that was just added. The kit only does so on an empty line. */
export function enterNewTable(view: EditorView): void {
  const { selection, doc, tr } = view.state;
  if (isInTable(view.state)) return;
  const cell = Selection.findFrom(doc.resolve(selection.$to.after()), 1, true);
  if (cell) view.dispatch(tr.setSelection(cell).scrollIntoView());
}

/** From the last cell of a table the way leads on to a new row. Answers false anywhere else. */
export function enterNewRow(view: EditorView): boolean {
  const toNextCell = goToNextCell(1);
  if (!isInTable(view.state) || toNextCell(view.state)) return false;
  addRowAfter(view.state, view.dispatch);
  return toNextCell(view.state, view.dispatch);
}

/** Puts blocks where the selection is; the caret comes to stand behind them, in a line of text. */
export function insertBlocks(view: EditorView, blocks: Fragment): void {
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

/** Only what differs is replaced: the caret stays in the rest, and so does what can be undone there. */
export function replaceDocument(view: EditorView, next: Node): void {
  const { doc, tr } = view.state;
  const start = doc.content.findDiffStart(next.content);
  const end = doc.content.findDiffEnd(next.content);
  if (start === null || !end) return;
  const overlap = Math.max(0, start - Math.min(end.a, end.b));
  const [from, to] = [doc.resolve(start), doc.resolve(end.a + overlap)];
  const [nextFrom, nextTo] = [next.resolve(start), next.resolve(end.b + overlap)];
  // Blocks are replaced whole: of one that is cut open, the editor drops what it cannot fit in, as the rows of tables.
  const depth = Math.min(from.sharedDepth(to.pos), nextFrom.sharedDepth(nextTo.pos));
  const before = (place: ResolvedPos) => (place.depth > depth ? place.before(depth + 1) : place.pos);
  const after = (place: ResolvedPos) => (place.depth > depth ? place.after(depth + 1) : place.pos);
  const slice = next.slice(before(nextFrom), after(nextTo));
  view.dispatch(tr.replace(before(from), after(to), slice).setMeta('addToHistory', false));
}
