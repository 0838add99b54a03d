import type { ObservationRow } from '../storage/storage';

/** The first `length` characters of the active observations stand for the messages up to this time. */
interface NotesMark {
  upTo: string;
  length: number;
}

/** The row with a mark at the end of its present observations. */
export function withMark(row: ObservationRow): ObservationRow {
  const mark: NotesMark = { upTo: row.condensedUpTo, length: row.activeObservations.length };
  return { ...row, marks: JSON.stringify([...readMarks(row), mark]) };
}

/** Marks for observations whose first `reflected` characters were rewritten: within those nothing can be told apart. */
export function marksAfterReflection(row: ObservationRow, reflected: number, grown: number): string {
  const marks = readMarks(row);
  const whole = marks.filter(({ length }) => length <= reflected).at(-1);
  const kept = marks.filter((mark) => mark.length > reflected || mark === whole);
  return JSON.stringify(kept.map((mark) => ({ ...mark, length: mark.length + grown })));
}

/** The row as it was before it stood for any message of `from` or later. */
export function notesBefore(row: ObservationRow, from: string): ObservationRow {
  const kept = { ...row };
  if ((row.bufferedUpTo ?? '') >= from) {
    kept.bufferedObservations = null;
    kept.bufferedUpTo = null;
  }
  if (row.condensedUpTo < from) return kept;
  const marks = readMarks(row).filter(({ upTo }) => upTo < from);
  const last = marks.at(-1) ?? { upTo: '', length: 0 };
  return {
    ...kept,
    activeObservations: row.activeObservations.slice(0, last.length),
    condensedUpTo: last.upTo,
    marks: JSON.stringify(marks),
    bufferedReflection: null,
    reflectedLength: null,
  };
}

function readMarks(row: ObservationRow): NotesMark[] {
  return row.marks ? JSON.parse(row.marks) : [];
}
