/*
 * Turns the Markdown of a film plan into shots, assets and lengths. A document is first cut into
 * versions, or taken whole as the only one; shots then come from the rows of a table, assets from
 * headings with a list of fields below. Text that does not fit is passed over without an error, so
 * callers get empty results or missing fields.
 */
import { readLengths, VERSION_HEADING_PATTERN } from '../../common/storyboard';

// What storyboard.md and assets-prompts.md say about single shots. Older documents hold several versions of a film.

export const ONLY_VERSION = 'VERSION_001';

export interface PlannedShots {
  version: string;
  /** Shot id → shot type. */
  shots: Map<string, string>;
}

/** An entry of assets-prompts.md, with the fields that a node takes over. */
export interface AssetEntry {
  assetType: string;
  label?: string;
  role?: string;
  prompt: string;
  /** As "720x1280". */
  size?: string;
  width?: number;
  height?: number;
  /** Seconds. */
  duration?: number;
}

export interface PlannedAsset extends AssetEntry {
  version: string;
  shotId: string;
}

/**
 * Spaces are matched without line breaks, so the header cell has to stand within one line.
 */
const SHOT_ID_CELL = /\|[^\S\n]*shot[^\S\n]?id[^\S\n]*\|/i;
const SHOT_HEADING = /^#{2,4}\s+(?:镜|Shot|Scene)/m;

/**
 * Accepts more than readPlannedShots can read: shots written as headings count here but yield no
 * table rows there.
 */
export function hasShotList(storyboard: string): boolean {
  return SHOT_ID_CELL.test(storyboard) || SHOT_HEADING.test(storyboard);
}

export function readPlannedShots(storyboard: string): PlannedShots[] {
  const sections = versionSections(storyboard);
  if (sections.length > 0) {
    // A version without a table stays in the result with an empty map, whereas a document without
    // versions and shots gives an empty list.
    return sections.map(({ version, text }) => ({ version, shots: readShotTable(text) }));
  }
  const shots = readShotTable(storyboard);
  return shots.size > 0 ? [{ version: ONLY_VERSION, shots }] : [];
}

export function readPlannedAssets(assetsPrompts: string): PlannedAsset[] {
  const versions = versionSections(assetsPrompts);
  const sections = versions.length > 0 ? versions : [{ version: ONLY_VERSION, text: assetsPrompts }];
  return sections.flatMap(({ version, text }) =>
    entriesOf(text).flatMap((entry) => {
      // "Shot S01 — aiImage" gives the token S01 and the type aiImage. GLOBAL entries belong to no
      // single shot and are left to readSharedAssets.
      const [, token, assetType] = /^Shot\s+(\S+)\s+[—-]\s+(aiImage|aiVideo|aiSfx)/i.exec(entry) ?? [];
      if (!token || !assetType || token === 'GLOBAL') return [];
      // An empty shotId field also falls back to the token from the heading.
      return [{ version, shotId: fieldOf(entry, 'shotId') || token, ...readEntry(entry, assetType) }];
    }),
  );
}

/** The pictures that several shots share: of people, places and products. */
export function readSharedAssets(assetsPrompts: string): AssetEntry[] {
  // The dot does not cross a line break, so aiImage has to stand in the heading itself.
  return entriesOf(assetsPrompts)
    .filter((entry) => /^(?:Shot\s+)?GLOBAL\b.*aiImage/i.test(entry))
    .map((entry) => readEntry(entry, 'aiImage'));
}

/**
 * The first piece is what precedes the first heading, or empty, and is no entry.
 */
const entriesOf = (text: string) => text.split(/^#{3,4} /m).slice(1);

function readEntry(entry: string, assetType: string): AssetEntry {
  // Units are ignored, "5s" gives 5; missing, unreadable and zero values all become undefined.
  const numberOf = (key: string) => Number.parseFloat(fieldOf(entry, key) ?? '') || undefined;
  return {
    assetType,
    label: fieldOf(entry, 'label'),
    role: fieldOf(entry, 'role'),
    prompt: readPrompt(entry),
    size: fieldOf(entry, 'size'),
    width: numberOf('width'),
    height: numberOf('height'),
    duration: numberOf('duration'),
  };
}

/** It may go on over several lines, up to the next field. */
function readPrompt(entry: string): string {
  const [, , text = ''] =
    /^[^\S\n]*([-*+])[^\S\n]*prompt:([\s\S]*?)(?=^[^\S\n]*\1[^\S\n]*\w+:|^#|(?![\s\S]))/m.exec(entry) ?? [];
  // By now the text ends at a field with the same list sign as the prompt, at a heading or at the
  // end. After "- prompt:", a line "* mood: calm" is still part of it, while "- size:" ends it.
  return text
    .trim()
    .replace(/^["']|["']$/g, '')
    .trim();
}

function versionSections(text: string): { version: string; text: string }[] {
  const headings = [...text.matchAll(new RegExp(VERSION_HEADING_PATTERN, 'gim'))];
  // Each section runs from its heading to the next one, the last to the end of the text. What
  // stands before the first heading belongs to no version.
  return headings.map((heading, at) => ({
    version: heading[1]!.toUpperCase(),
    text: text.slice(heading.index, headings[at + 1]?.index),
  }));
}

function readShotTable(text: string): Map<string, string> {
  const { header, rows } = readShotRows(text);
  const typeColumn = header.indexOf('shot type');
  // The id is taken from the first cell. A repeated id keeps the later type, and without a type
  // column each type is empty.
  return new Map(rows.map((cells) => [cells[0]!, cells[typeColumn] ?? '']));
}

function readShotRows(text: string): { header: string[]; rows: string[][] } {
  const lines = text.split('\n').map((line) => line.trim());
  const top = lines.findIndex((line) => SHOT_ID_CELL.test(line));
  if (top < 0) return { header: [], rows: [] };
  // Skips the header and the dividing line below it; the table ends at the first line that does
  // not start with a bar.
  const below = lines.slice(top + 2);
  const end = below.findIndex((line) => !line.startsWith('|'));
  const rows = below.slice(0, end < 0 ? undefined : end).map(cellsOf);
  return {
    header: cellsOf(lines[top]!).map((name) => name.toLowerCase()),
    rows: rows.filter(([id]) => id && !id.startsWith('---')),
  };
}

/** How long a film a storyboard plans: by its shots, and in its own words where these say something else. */
export function measureStoryboard(storyboard: string): { shots: number; seconds: number; told?: string } {
  const { header, rows } = readShotRows(storyboard);
  // \b recognises only Latin word characters, so the Chinese names need a branch without it.
  const column = header.findIndex((name) => /^(?:time|duration|时间|时长)\b|^(?:时间|时长)/.test(name));
  const lengths = readLengths(rows.map((cells) => cells[column] ?? ''));
  const seconds = Math.round(lengths.reduce((sum, length) => sum + length, 0) * 10) / 10;
  // "15-20s" gives 15 and 20; a single "15s" serves as both limits.
  const [, told, least = 0, most = least] = DURATION.exec(storyboard) ?? [];
  // One second or five percent, whichever is more. Shots of 30 seconds get 1.5, so a stated 15-20s
  // is reported, because 30 exceeds 21.5.
  const slack = Math.max(1, seconds / 20);
  const isOther = told && seconds > 0 && (seconds < Number(least) - slack || seconds > Number(most) + slack);
  return { shots: rows.length, seconds, ...(isOther && { told }) };
}

/** "- **Duration**: 约 15-20s" */
const DURATION =
  /^[^\w\n]*Duration\b[^\w\n]*((\d+(?:\.\d+)?)\s*(?:[-–~至到]\s*(\d+(?:\.\d+)?)\s*)?(?:s\b|sec|秒))/im;

/**
 * Splits only at bars without a backslash: "| S1 | a \| b |" gives "S1" and "a | b".
 */
function cellsOf(row: string): string[] {
  return row
    .replace(/^\||\|$/g, '')
    .split(/(?<!\\)\|/)
    .map((cell) => cell.replaceAll('\\|', '|').trim());
}

/** The value of a line "- key: value"; where two lists meet, an editor marks one of them with stars. */
function fieldOf(entry: string, key: string): string | undefined {
  // The key goes into the pattern as it is, so it must be a plain word. A missing field gives
  // undefined, an empty one an empty string.
  return new RegExp(`^[^\\S\\n]*[-*+][^\\S\\n]*${key}:(.*)$`, 'm').exec(entry)?.[1]?.trim();
}
