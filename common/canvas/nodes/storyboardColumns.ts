import type { StoryboardColumn } from './data';

/** The fixed columns of a shot table, with their widths in pixels. */
export const STORYBOARD_BASE_COLUMNS = [
  { key: 'shotNumber', least: 36, usual: 52 },
  { key: 'scene', least: 60, usual: 110 },
  { key: 'shotType', least: 48, usual: 80 },
  { key: 'cameraMovement', least: 72, usual: 100 },
  { key: 'description', least: 100, usual: 180, share: 2 },
  { key: 'dialogue', least: 100, usual: 140, share: 1 },
  { key: 'duration', least: 40, usual: 56 },
] as const;

const OWN_COLUMN = { least: 60, usual: 100 };
const ACTION_COLUMN_WIDTH = 40;
/** The node's own border and padding around the table. */
const TABLE_SURROUND = 26;
const LEAST_NODE_WIDTH = 600;

type Widths = Readonly<Record<string, number>>;

export function clampStoryboardColumnWidth(key: string, width: number, least = OWN_COLUMN.least): number {
  const column = STORYBOARD_BASE_COLUMNS.find((base) => base.key === key);
  return Math.max(column?.least ?? least, Math.round(width));
}

/** The width of every column by its key, in the order of the table. */
export function storyboardColumnWidths(
  customColumns: readonly StoryboardColumn[] = [],
  stored: Widths = {},
): Record<string, number> {
  const own = customColumns.map(({ key }) => ({ key, ...OWN_COLUMN }));
  return Object.fromEntries(
    [...STORYBOARD_BASE_COLUMNS, ...own].map(({ key, usual }) => {
      const width = Object.hasOwn(stored, key) ? stored[key] : undefined;
      return [key, clampStoryboardColumnWidth(key, typeof width === 'number' ? width : usual)];
    }),
  );
}

/** As wide as its columns: narrower, the node would cut its table off. */
export function storyboardNodeMinWidth(customColumns?: readonly StoryboardColumn[], stored?: Widths): number {
  const widths = Object.values(storyboardColumnWidths(customColumns, stored));
  const table = widths.reduce((sum, width) => sum + width, ACTION_COLUMN_WIDTH);
  return Math.max(LEAST_NODE_WIDTH, table + TABLE_SURROUND);
}

/** The CSS grid of the header and of every row. Spare room goes to the two columns with the long texts. */
export function storyboardGridTemplate(customColumns?: readonly StoryboardColumn[], stored?: Widths): string {
  const tracks = Object.entries(storyboardColumnWidths(customColumns, stored)).map(([key, width]) => {
    const base = STORYBOARD_BASE_COLUMNS.find((column) => column.key === key);
    return base && 'share' in base ? `minmax(${width}px, ${base.share}fr)` : `${width}px`;
  });
  return [...tracks, `${ACTION_COLUMN_WIDTH}px`].join(' ');
}
