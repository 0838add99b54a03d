import { parseJson } from './tryParseJson';

/** A place in a text; offset counted in characters from 0, line and column from 1. */
export interface JsonLocation {
  byteOffset: number;
  line: number;
  column: number;
}

export type JsonParseResult =
  { ok: true; value: unknown } | { ok: false; error: SyntaxError; location: JsonLocation };

/** Parses, and on failure says where the text is broken, as far as the parser tells. */
export function parseJsonWithLocation(text: string): JsonParseResult {
  try {
    return { ok: true, value: parseJson(text) };
  } catch (cause) {
    const error = cause instanceof SyntaxError ? cause : new SyntaxError(String(cause));
    const offset = getJsonErrorPosition(error) ?? startOfLine(text, findTrailingCommaLine(text));
    return { ok: false, error, location: offsetToLineColumn(text, offset) };
  }
}

export function getJsonErrorPosition(error: unknown): number | undefined {
  const position = error instanceof SyntaxError && /position\s+(\d+)/i.exec(error.message)?.[1];
  return position ? Number(position) : undefined;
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

/** The first line with a comma before a closing bracket, the usual slip of a model that writes JSON; else 1. */
export function findTrailingCommaLine(text: string): number {
  const lines = text.split('\n');
  const at = lines.findIndex(
    (line, index) =>
      /,\s*[}\]]/.test(line) || (/,\s*$/.test(line) && /^\s*[}\]]/.test(lines[index + 1] ?? '')),
  );
  return Math.max(at, 0) + 1;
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

function startOfLine(text: string, line: number): number {
  return text
    .split('\n')
    .slice(0, line - 1)
    .reduce((length, content) => length + content.length + 1, 0);
}
