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
    .filter((cells) => cells.length >= labels.length && !SUM.test(cells.find(Boolean) ?? ''));
  const fields = chooseFields(labels, rows);
  const columns = labels.map((label, at): Column => {
    const field = fields[at];
    if (field) return { field };
    const holdsText = label || rows.some((cells) => !isShotNumber(cells[at]!));
    return holdsText ? { key: `col-${now.toString(36)}-${at}`, label: label || '—' } : undefined;
  });
  const lengths = readLengths(rows.map((cells) => cells[fields.indexOf('duration')] ?? ''));
  return {
    shots: rows.map((cells, at) => readShot(cells, columns, { shotNumber: at + 1, duration: lengths[at]! })),
    customColumns: columns.filter((column) => column !== undefined && 'key' in column),
  };
}

const isRow = (line: string) => /^\|.*\|/.test(line);

/** Empty cells keep their places. What models write for looks alone goes: bold cells, and the tags of line breaks. */
function cellsOf(line: string): string[] {
  return line
    .slice(1, line.lastIndexOf('|'))
    .split(/(?<!\\)\|/)
    .map((cell) =>
      cell
        .replaceAll('\\|', '|')
        .replace(/<br\s*\/?>/gi, '\n')
        .trim()
        .replace(/^\*\*([^*]+)\*\*$/, '$1'),
    );
}

type Field = keyof StoryboardShot;

const WORDS = STORYBOARD_HEADER_ALIASES.map(([word, field]) => ({ word: normalizeTableHeader(word), field }));

/** The fields that a header may mean: whose word it is, or else holds, or is part of. */
function fieldsOf(label: string): Field[] {
  const header = normalizeTableHeader(label);
  return WORDS.filter(({ word }) => word.includes(header) || header.includes(word)).map(({ field }) => field);
}

/**
 * Each field has one column. Headers that are its very word choose first, and among them those that mean nothing else:
 * "场景" before "画面", which may be the description as well. The others, and those that came too late, take what is still
 * free. Nothing for a column that finds none.
 */
function chooseFields(labels: readonly string[], rows: readonly string[][]): (Field | undefined)[] {
  const chosen: (Field | undefined)[] = labels.map(() => undefined);
  const isFree = (field: Field, at: number) =>
    !chosen.includes(field) &&
    // "镜头" often heads what a shot shows.
    (field !== 'shotNumber' || rows.every((cells) => isShotNumber(cells[at]!)));
  const meanings = labels.map((label) => (label ? [...new Set(fieldsOf(label))] : []));
  const inOrder = [...labels.keys()].sort((a, b) => meanings[a]!.length - meanings[b]!.length);
  for (const at of inOrder) {
    const own = WORDS.find(({ word }) => word === normalizeTableHeader(labels[at]!))?.field;
    if (own && isFree(own, at)) chosen[at] = own;
  }
  for (const at of labels.keys()) chosen[at] ??= meanings[at]!.find((field) => isFree(field, at));
  return chosen;
}

/** No shots are rows without texts, and those that end many tables. */
const SUM = /^(?:|(?:合计|总计|总时长|total(?: duration| length| time)?)[:：]?)$/i;

/** "3", "S01", "镜头3", "第三镜", "2-1", "3A" */
const SHOT_NUMBER =
  /^(?:#|第|镜头?|[a-z]+\.?)?[\s-]*(?:\d+(?:[-.]\d+)*[a-z]?|[一二三四五六七八九十百]+)\s*(?:镜头?)?\.?$/i;
const isShotNumber = (cell: string) => !cell || SHOT_NUMBER.test(cell);

/**
 * Seconds. "0-3秒", "3-6秒" and "6-10秒" are times of the film, where each shot begins at the end of the one before;
 * "3-5秒" by itself is an estimate.
 */
export function readLengths(cells: readonly string[]): number[] {
  const ranges = cells.map(readRange);
  let end = 0;
  const isTimeline = ranges.every((range) => {
    if (!range) return true;
    const goesOn = range.from === end && range.to > range.from;
    end = range.to;
    return goesOn;
  });
  return cells.map((cell, at) => {
    const range = isTimeline && ranges[at];
    return range ? Number((range.to - range.from).toFixed(3)) : leadingNumber(cell);
  });
}

/** "0-3秒", "00:03–00:06" */
function readRange(cell: string): { from: number; to: number } | undefined {
  const [, from, to] = /^([\d:.]+)\s*(?:s|秒)?\s*(?:[-–—~～→至到]|to)\s*([\d:.]+)/i.exec(cell) ?? [];
  const seconds = (time: string) => time.split(':').reduce((sum, part) => sum * 60 + Number(part), 0);
  return from && to ? { from: seconds(from), to: seconds(to) } : undefined;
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
