/*
 * Reads shots and prompts out of Markdown by pattern. A text is first cut at its version headings,
 * then each section is searched for a shot table or for prompt entries. A text without such
 * headings is read as one section under ONLY_VERSION.
 */
import { VERSION_HEADING_PATTERN } from '../../common/storyboard';

// What storyboard.md and assets-prompts.md say about single shots. Older documents hold several versions of a film.

export const ONLY_VERSION = 'VERSION_001';

export interface PlannedShots {
  version: string;
  /** Shot id → shot type. */
  shots: Map<string, string>;
}

export interface PlannedAsset {
  version: string;
  shotId: string;
  assetType: string;
  role?: string;
  /** Only its first line. */
  prompt: string;
}

/**
 * Matches within one line, in either case, with or without a space: "| Shot ID |" as well as
 * "|shotid|".
 */
const SHOT_ID_CELL = /\|[^\S\n]*shot[^\S\n]?id[^\S\n]*\|/i;
const SHOT_HEADING = /^#{2,4}\s+(?:镜|Shot|Scene)/m;

export function hasShotList(storyboard: string): boolean {
  return SHOT_ID_CELL.test(storyboard) || SHOT_HEADING.test(storyboard);
}

/**
 * A version under its own heading is returned even if its table is empty; a text without version
 * headings and without shots gives an empty list.
 */
export function readPlannedShots(storyboard: string): PlannedShots[] {
  const sections = versionSections(storyboard);
  if (sections.length > 0) {
    return sections.map(({ version, text }) => ({ version, shots: readShotTable(text) }));
  }
  const shots = readShotTable(storyboard);
  return shots.size > 0 ? [{ version: ONLY_VERSION, shots }] : [];
}

export function readPlannedAssets(assetsPrompts: string): PlannedAsset[] {
  const versions = versionSections(assetsPrompts);
  const sections = versions.length > 0 ? versions : [{ version: ONLY_VERSION, text: assetsPrompts }];
  return sections.flatMap(({ version, text }) =>
    text
      .split(/^#{3,4} /m)
      .slice(1)
      .flatMap((entry) => {
        // The heading marks are gone after the split, so "#### Shot S01 — aiImage" arrives as
        // "Shot S01 — aiImage". Entries of another form, and those for GLOBAL, are skipped.
        const [, token, assetType] = /^Shot\s+(\S+)\s+[—-]\s+(aiImage|aiVideo|aiSfx)/i.exec(entry) ?? [];
        if (!token || !assetType || token === 'GLOBAL') return [];
        const prompt = (fieldOf(entry, 'prompt') ?? '').replace(/^["']|["']$/g, '');
        return [
          {
            version,
            shotId: fieldOf(entry, 'shotId') || token,
            assetType,
            role: fieldOf(entry, 'role'),
            prompt,
          },
        ];
      }),
  );
}

/**
 * Each section runs from its heading to the next one, the last to the end of the text. What
 * precedes the first heading belongs to none.
 */
function versionSections(text: string): { version: string; text: string }[] {
  const headings = [...text.matchAll(new RegExp(VERSION_HEADING_PATTERN, 'gim'))];
  return headings.map((heading, at) => ({
    version: heading[1]!.toUpperCase(),
    text: text.slice(heading.index, headings[at + 1]?.index),
  }));
}

/**
 * The first column is taken as the id. Reading starts two lines below the header, past the
 * separator, and stops at the first line that is no row. A repeated id keeps its last type;
 * without a type column the type is empty.
 */
function readShotTable(text: string): Map<string, string> {
  const lines = text.split('\n').map((line) => line.trim());
  const header = lines.findIndex((line) => SHOT_ID_CELL.test(line));
  const shots = new Map<string, string>();
  if (header < 0) return shots;
  const typeColumn = cellsOf(lines[header]!).findIndex((name) => name.toLowerCase() === 'shot type');
  for (const line of lines.slice(header + 2)) {
    if (!line.startsWith('|')) break;
    const cells = cellsOf(line);
    if (cells[0] && !cells[0].startsWith('---')) shots.set(cells[0], cells[typeColumn] ?? '');
  }
  return shots;
}

/**
 * The outer pipes go first, or the id would not be cell 0: "| S01 | Sea | 2 |" gives "S01", "Sea",
 * "2".
 */
function cellsOf(row: string): string[] {
  return row
    .replace(/^\||\|$/g, '')
    .split('|')
    .map((cell) => cell.trim());
}

/** The value of a line "- key: value". */
function fieldOf(entry: string, key: string): string | undefined {
  // The first line with the key counts. An absent key gives undefined, an empty value an empty
  // string.
  return new RegExp(`^[^\\S\\n]*-[^\\S\\n]*${key}:(.*)$`, 'm').exec(entry)?.[1]?.trim();
}
