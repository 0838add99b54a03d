/** A Markdown table as records by its headings: the first one that has all of these columns. */
export function readTable(text: string, ...columns: string[]): Record<string, string>[] {
  const lines = text.split('\n');
  const top = lines.findIndex((line) => columns.every((column) => cellsOf(line).includes(column)));
  if (top < 0) return [];
  const names = cellsOf(lines[top]!);
  // Steps over the heading and the line of dashes. The table ends at the first line that does not
  // begin with a pipe, or with the text.
  const rows = lines.slice(top + 2);
  const end = rows.findIndex((line) => !line.startsWith('|'));
  return rows.slice(0, end < 0 ? undefined : end).map((row) => {
    const cells = cellsOf(row);
    return Object.fromEntries(names.map((name, at) => [name, cells[at] ?? '']));
  });
}

/**
 * Headings are the keys of the first row, but each row gives its values in its own order, so all
 * rows need the same keys in the same order.
 */
export function writeTable(rows: Record<string, string | number>[]): string {
  const names = Object.keys(rows[0] ?? {});
  const line = (cells: (string | number)[]) => `| ${cells.join(' | ')} |`;
  return [line(names), line(names.map(() => '---')), ...rows.map((row) => line(Object.values(row)))].join(
    '\n',
  );
}

const cellsOf = (line: string) =>
  line
    .split('|')
    .slice(1, -1)
    .map((cell) => cell.trim());
