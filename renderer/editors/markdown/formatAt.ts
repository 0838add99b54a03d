import { redoDepth, undoDepth } from '@milkdown/kit/prose/history';
import type { EditorState } from '@milkdown/kit/prose/state';

/** What a bar of tools shows of the place where the caret stands. Most letters change nothing of it. */
export interface Format {
  /** Of the heading; 0 for other text. */
  level: number;
  marks: string[];
  isBlockSelected: boolean;
  canUndo: boolean;
  canRedo: boolean;
}

export function formatAt(state: EditorState): Format {
  const { parent } = state.selection.$from;
  return {
    level: parent.type.name === 'heading' ? Number(parent.attrs.level) : 0,
    marks: marksAt(state),
    isBlockSelected: 'node' in state.selection,
    canUndo: undoDepth(state) > 0,
    canRedo: redoDepth(state) > 0,
  };
}

function marksAt({ doc, schema, selection, storedMarks }: EditorState): string[] {
  const { from, to, empty, $from } = selection;
  if (empty) return (storedMarks ?? $from.marks()).map(({ type }) => type.name);
  return Object.keys(schema.marks).filter((name) => doc.rangeHasMark(from, to, schema.marks[name]!));
}

export function isSameFormat(one: Format, other: Format): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}
