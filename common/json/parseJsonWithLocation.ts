import { parseJson } from './tryParseJson';

/** A place in a text; offset counted in characters from 0, line and column from 1. */
export interface JsonLocation {
  byteOffset: number;
  line: number;
  column: number;
}

export type JsonParseResult =
  { ok: true; value: unknown } | { ok: false; error: SyntaxError; location: JsonLocation };

/** Parses, and on failure says where the text is broken. */
export function parseJsonWithLocation(text: string): JsonParseResult {
  try {
    return { ok: true, value: parseJson(text) };
  } catch (cause) {
    const error = cause instanceof SyntaxError ? cause : new SyntaxError(String(cause));
    const offset = getJsonErrorPosition(error) ?? findFault(text);
    return { ok: false, error, location: offsetToLineColumn(text, offset) };
  }
}

export function getJsonErrorPosition(error: unknown): number | undefined {
  const position = error instanceof SyntaxError && /position\s+(\d+)/i.exec(error.message)?.[1];
  return position ? Number(position) : undefined;
}

/** Each look costs as much as reading the text, and nobody gets a turn meanwhile. */
const LONGEST_SEARCHED = 5e6;

/**
 * Some messages name no place and quote words that stand in many. But of a text that is cut off before its fault, the
 * parser only says that it ends too soon.
 */
function findFault(text: string): number {
  const holdsFault = (length: number) => {
    try {
      parseJson(text.slice(0, length));
      return false;
    } catch (error) {
      return !/^Unexpected end|position/i.test(String((error as Error).message));
    }
  };
  if (!holdsFault(text.length)) return text.length;
  if (text.length > LONGEST_SEARCHED) return 0;
  let [sound, broken] = [0, text.length];
  while (broken - sound > 1) {
    const middle = Math.floor((sound + broken) / 2);
    if (holdsFault(middle)) broken = middle;
    else sound = middle;
  }
  return sound;
}

export function offsetToLineColumn(text: string, offset: number): JsonLocation {
  const byteOffset = Math.min(Math.max(offset, 0), text.length);
  const before = text.slice(0, byteOffset);
  return {
    byteOffset,
    line: before.split('\n').length,
    column: byteOffset - before.lastIndexOf('\n'),
  };
}

const LONGEST_LINE = 1000;

/** The lines around a place, plain and with their numbers. Of a long line only a part, in this one around the column. */
export function buildNumberedSnippet(text: string, line: number, radius: number, column = 1) {
  const lines = text.split('\n');
  const startLine = Math.max(1, line - radius);
  const endLine = Math.min(lines.length, line + radius);
  const shown = lines
    .slice(startLine - 1, endLine)
    .map((content, at) => partOfLine(content, startLine + at === line ? column : 1));
  return {
    snippet: shown.join('\n'),
    numberedSnippet: shown.map((content, at) => `${startLine + at}: ${content}`).join('\n'),
    startLine,
    endLine,
  };
}

function partOfLine(content: string, column: number): string {
  if (content.length <= LONGEST_LINE) return content;
  const start = Math.max(0, Math.min(column, content.length) - LONGEST_LINE / 2);
  const end = start + LONGEST_LINE;
  return `${start > 0 ? '…' : ''}${content.slice(start, end)}${end < content.length ? '…' : ''}`;
}
