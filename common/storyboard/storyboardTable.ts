import type { StoryboardShot } from './StoryboardShot';
import { newStoryboardShotId, normalizeTableHeader, STORYBOARD_HEADER_ALIASES } from './storyboardHeaders';

/** A column that no field of a shot stands for; its values are in the shots' `customFields`. */
interface OwnColumn {
  key: string;
  label: string;
}

export interface StoryboardTable {
  shots: StoryboardShot[];
  customColumns: OwnColumn[];
}

type Column = { field: keyof StoryboardShot } | OwnColumn | undefined;

/**
 * The first Markdown table of a text as shots, numbered by their rows. Nothing when there is none, or when fewer than two
 * of its columns mean something in a shot.
 */
export function parseStoryboardTable(text: string, now = Date.now()): StoryboardTable | undefined {
  const lines = text.split('\n').map((line) => line.trimEnd());
  const top = lines.findIndex(
    (line, at) =>
      /^\|.*\|$/.test(line) && /^\|[-|:\s]+\|$/.test(lines[at + 1] ?? '') && isRow(lines[at + 2] ?? ''),
  );
  if (top < 0) return undefined;

  const columns = cellsOf(lines[top]!).map((label, at): Column => {
    if (!label) return undefined;
    const field = findField(label);
    return field ? { field } : { key: `col-${now.toString(36)}-${at}`, label };
  });
  if (columns.filter((column) => column && 'field' in column).length < 2) return undefined;

  const below = lines.slice(top + 2);
  const end = below.findIndex((line) => !isRow(line));
  const rows = below
    .slice(0, end < 0 ? undefined : end)
    .map(cellsOf)
    .filter((cells) => cells.length >= columns.length && cells.some(Boolean));
  return {
    shots: rows.map((cells, at) => readShot(cells, columns, at + 1)),
    customColumns: columns.filter((column) => column !== undefined && 'key' in column),
  };
}

const isRow = (line: string) => /^\|.*\|/.test(line);

/** Empty cells keep their places. */
function cellsOf(line: string): string[] {
  return line
    .slice(1, line.lastIndexOf('|'))
    .split(/(?<!\\)\|/)
    .map((cell) => cell.replaceAll('\\|', '|').trim());
}

/** The field whose word a header is; else the first whose word it holds, or is part of. */
function findField(label: string): keyof StoryboardShot | undefined {
  const header = normalizeTableHeader(label);
  const words = STORYBOARD_HEADER_ALIASES.map(([word, field]) => ({
    word: normalizeTableHeader(word),
    field,
  }));
  const found =
    words.find(({ word }) => word === header) ??
    words.find(({ word }) => word.includes(header) || header.includes(word));
  return found?.field;
}

/** A shot of which nothing is known yet. */
export function emptyShot(shotNumber: number): StoryboardShot {
  return {
    id: newStoryboardShotId(),
    shotNumber,
    scene: '',
    shotType: '',
    description: '',
    dialogue: '',
    cameraMovement: '',
    duration: 0,
    customFields: {},
  };
}

function readShot(cells: string[], columns: Column[], shotNumber: number): StoryboardShot {
  const read: Record<string, unknown> = {};
  const customFields: Record<string, unknown> = {};
  columns.forEach((column, at) => {
    const cell = cells[at]!;
    if (column && 'key' in column) customFields[column.key] = cell;
    else if (column) read[column.field] = column.field === 'duration' ? leadingNumber(cell) : cell;
  });
  return { ...emptyShot(shotNumber), ...read, shotNumber, customFields };
}

const leadingNumber = (text: string) => Number(/^\d+(\.\d+)?/.exec(text)?.[0] ?? 0);

/** What the columns are called where the text goes. */
export type ShotTitles = Record<
  'shotNumber' | 'scene' | 'shotType' | 'cameraMovement' | 'description' | 'dialogue' | 'duration',
  string
>;

/** A line a shot, for the clipboard. */
export function storyboardShotsToText(
  shots: readonly StoryboardShot[],
  titles: ShotTitles,
  customColumns: readonly OwnColumn[],
): string {
  const line = (shot: StoryboardShot) =>
    [
      ...(['shotNumber', 'scene', 'shotType', 'cameraMovement', 'description', 'dialogue'] as const).map(
        (field) => `${titles[field]}：${shot[field] ?? ''}`,
      ),
      `${titles.duration}：${shot.duration > 0 ? shot.duration : ''}`,
      ...customColumns.map(({ key, label }) => `${label}：${shotFieldText(shot.customFields[key])}`),
    ].join('，');
  return shots.map(line).join('\n');
}

/** What a field that users or agents have added reads like. */
export function shotFieldText(value: unknown): string {
  if (value === undefined || value === null) return '';
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}
