const BLOCKS = 'p, div, ul, ol, li, h1, h2, h3, h4, h5, h6, blockquote, pre';

/**
 * Markdown has tables of plain rows and columns with one paragraph in each cell. The schema would move what is more
 * to other cells: so the paragraphs become lines, and a cell that spans others leaves those empty.
 */
export function flattenPastedTables(html: string): string {
  if (!/<table/i.test(html)) return html;
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  for (const table of body.querySelectorAll('table')) {
    separateCells(table);
    for (const row of table.rows) for (const cell of row.cells) joinParagraphs(cell);
  }
  return body.innerHTML;
}

function separateCells({ rows }: HTMLTableElement): void {
  const grid = Array.from(rows, (): HTMLElement[] => []);
  for (const [y, row] of [...rows].entries()) {
    for (const cell of row.cells) {
      const { colSpan, rowSpan } = cell;
      let x = 0;
      while (grid[y]![x]) x += 1;
      for (const line of grid.slice(y, y + rowSpan)) {
        for (let column = x; column < x + colSpan; column += 1) {
          line[column] = document.createElement(cell.tagName);
        }
      }
      grid[y]![x] = cell;
      cell.removeAttribute('colspan');
      cell.removeAttribute('rowspan');
    }
  }
  for (const [y, row] of [...rows].entries()) {
    // A short row has gaps where a cell from above reaches into it.
    row.replaceChildren(...Array.from(grid[y]!, (cell) => cell ?? document.createElement('td')));
  }
}

function joinParagraphs(cell: HTMLElement): void {
  const blocks = [...cell.querySelectorAll(BLOCKS)];
  const lines = blocks.filter((block) => !block.querySelector(BLOCKS));
  for (const line of lines) {
    if (line !== lines[0] || hasTextBefore(line, cell)) line.before(document.createElement('br'));
  }
  for (const block of blocks) block.replaceWith(...block.childNodes);
}

function hasTextBefore(node: Node, cell: HTMLElement): boolean {
  if (node === cell) return false;
  const before = node.previousSibling;
  return !!before?.textContent?.trim() || hasTextBefore(before ?? node.parentNode!, cell);
}
