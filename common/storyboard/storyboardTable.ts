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

type Column = { field: Field } | OwnColumn | undefined;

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

  const labels = cellsOf(lines[top]!);
  if (labels.filter((label) => label && fieldsOf(label).length > 0).length < 2) return undefined;

  const below = lines.slice(top + 2);
  const end = below.findIndex((line) => !isRow(line));
  const rows = below
    .slice(0, end < 0 ? undefined : end)
    .map(cellsOf)
    .filter((cells) => cells.length >= labels.length && cells.some(Boolean));
  const fields = chooseFields(labels, rows);
  const columns = labels.map((label, at): Column => {
    const field = fields[at];
    if (field) return { field };
    return label ? { key: `col-${now.toString(36)}-${at}`, label } : undefined;
  });
  const lengths = readLengths(rows.map((cells) => cells[fields.indexOf('duration')] ?? ''));
  return {
    shots: rows.map((cells, at) => readShot(cells, columns, { shotNumber: at + 1, duration: lengths[at]! })),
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

type Field = keyof StoryboardShot;

const WORDS = STORYBOARD_HEADER_ALIASES.map(([word, field]) => ({ word: normalizeTableHeader(word), field }));

/** The fields that a header may mean: whose word it is, or else holds, or is part of. */
function fieldsOf(label: string): Field[] {
  const header = normalizeTableHeader(label);
  return WORDS.filter(({ word }) => word.includes(header) || header.includes(word)).map(({ field }) => field);
}

/**
 * Each field has one column. Headers that are its very word choose first; the others, and those that came too late, take
 * what is still free. Nothing for a column that finds none.
 */
function chooseFields(labels: readonly string[], rows: readonly string[][]): (Field | undefined)[] {
  const chosen: (Field | undefined)[] = labels.map(() => undefined);
  const isFree = (field: Field, at: number) =>
    !chosen.includes(field) &&
    // "镜头" often heads what a shot shows.
    (field !== 'shotNumber' || rows.every((cells) => !cells[at] || SHOT_NUMBER.test(cells[at])));
  labels.forEach((label, at) => {
    const own = WORDS.find(({ word }) => word === normalizeTableHeader(label))?.field;
    if (own && isFree(own, at)) chosen[at] = own;
  });
  labels.forEach((label, at) => {
    if (label) chosen[at] ??= fieldsOf(label).find((field) => isFree(field, at));
  });
  return chosen;
}

/** "3", "S01", "镜头3", "**3**" */
const SHOT_NUMBER = /^\**(?:#|第|镜头?|[a-z]+\.?)?[\s-]*\d+(?:镜头?)?\.?\**$/i;

/**
 * Seconds. "0-3秒", "3-6秒" and "6-10秒" are times of the film, where each shot begins at the end of the one before;
 * "3-5秒" by itself is an estimate.
 */
function readLengths(cells: readonly string[]): number[] {
  let end = 0;
  const isTimeline = cells.filter(Boolean).every((cell) => {
    const [from, to] = readRange(cell);
    const goesOn = from === end && to > from;
    end = to;
    return goesOn;
  });
  return cells.map((cell) => {
    if (!isTimeline || !cell) return leadingNumber(cell);
    const [from, to] = readRange(cell);
    return Number((to - from).toFixed(3));
  });
}

/** "0-3秒", "00:03–00:06" */
function readRange(cell: string): [from: number, to: number] {
  const [, from = '', to = ''] = /^([\d:.]+)\s*(?:s|秒)?\s*[-–—~～至到]\s*([\d:.]+)/i.exec(cell) ?? [];
  const seconds = (time: string) => time.split(':').reduce((sum, part) => sum * 60 + Number(part), 0);
  return from ? [seconds(from), seconds(to)] : [Number.NaN, Number.NaN];
}

const leadingNumber = (text: string) => Number(/^\d+(\.\d+)?/.exec(text)?.[0] ?? 0);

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

function readShot(
  cells: string[],
  columns: Column[],
  counted: Pick<StoryboardShot, 'shotNumber' | 'duration'>,
): StoryboardShot {
  const read: Record<string, unknown> = {};
  const customFields: Record<string, unknown> = {};
  columns.forEach((column, at) => {
    if (column && 'key' in column) customFields[column.key] = cells[at]!;
    else if (column) read[column.field] = cells[at]!;
  });
  return { ...emptyShot(counted.shotNumber), ...read, ...counted, customFields };
}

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
