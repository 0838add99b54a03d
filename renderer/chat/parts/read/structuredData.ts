import { jsonrepair } from 'jsonrepair';
import { isPlainObject, tryParseJson } from '../../../../common/json';

// JSON that an agent or a tool answered with, as something one can read.

export type StructuredData = Record<string, unknown> | unknown[];

/**
 * The data that a text is, from its first to its last character, a code fence aside; nothing for a text that only
 * holds some. Slips of a model are repaired, as far as the text begins like JSON at all.
 */
export function findStructuredData(text: string): StructuredData | undefined {
  const whole = text.trim();
  const candidate = (/^```(?:json)?[^\S\n]*\n(.*)```$/is.exec(whole)?.[1] ?? whole).trim();
  if (!/^(\{.*\}|\[.*\])$/s.test(candidate)) return undefined;
  const value = tryParseJson(candidate) ?? repair(candidate);
  return typeof value === 'object' && value !== null ? (value as StructuredData) : undefined;
}

/** "[1]", "[note] and [note]" and "{name}" are words. */
const BEGINS_LIKE_JSON = /^(\{\s*(\}|["']|[\w$]+\s*:)|\[\s*[{["'])/;

function repair(text: string): unknown {
  if (!BEGINS_LIKE_JSON.test(text)) return undefined;
  try {
    return tryParseJson(jsonrepair(text));
  } catch {
    return undefined;
  }
}

const TITLE_KEYS = ['topic', 'title', 'name', 'headline', 'summary'];
const HIDDEN_KEY =
  /^(version|private|scripts|dependencies|devDependencies|projectPath|outputPath)$|^_|Path|Config|Internal/;

const CATEGORY_KEYS = {
  research: ['keyFacts', 'facts', 'statistics', 'stats', 'references', 'examples'],
  script: ['sections', 'script', 'narration', 'hook', 'cta'],
  asset: ['assets', 'ttsScript', 'imagePrompt', 'durationSeconds', 'assetType', 'styleNotes'],
  storyboard: ['scenes', 'outline', 'keyVisuals', 'timing', 'transitions'],
};
export type DataCategory = keyof typeof CATEGORY_KEYS | 'unknown';

/** The kind with most keys; of two with as many, the first. */
export function categoryOf(data: StructuredData): DataCategory {
  if (!isPlainObject(data)) return 'unknown';
  let category: DataCategory = 'unknown';
  let most = 0;
  for (const [name, keys] of Object.entries(CATEGORY_KEYS)) {
    const count = keys.filter((key) => Object.hasOwn(data, key)).length;
    if (count > most) [category, most] = [name as DataCategory, count];
  }
  return category;
}

/** What the data calls itself. */
export function titleOf(data: StructuredData): string | undefined {
  if (!isPlainObject(data)) return undefined;
  const first = Array.isArray(data.results) ? data.results[0] : undefined;
  const titles = [...TITLE_KEYS.map((key) => data[key]), isPlainObject(first) ? first.title : undefined];
  return titles.find((title): title is string => typeof title === 'string' && title.trim() !== '')?.trim();
}

/** The fields a reader has use for. The title stands above them. */
export function visibleFields(record: Record<string, unknown>): [key: string, value: unknown][] {
  return Object.entries(record).filter(([key]) => !TITLE_KEYS.includes(key) && !HIDDEN_KEY.test(key));
}

/** "slideContent" without a label of its own reads "slide Content". */
export function spellOutKey(key: string): string {
  return key.replace(/([a-z])([A-Z])/g, '$1 $2').replace(/[-_]/g, ' ');
}

const SCHEMA_KEYS = ['$schema', '$defs', 'definitions', 'properties', 'required', 'additionalProperties'];

/** Of what shape the data is, for the log: no card of its kind means that an agent answers in a new one. */
export function describeData(data: StructuredData, contentLength: number) {
  const record = isPlainObject(data) ? data : {};
  const keys = Object.keys(record);
  const sizes = (kind: (value: unknown) => number | undefined) =>
    Object.fromEntries(
      keys.flatMap((key) => {
        const size = kind(record[key]);
        return size === undefined ? [] : [[key, size]];
      }),
    );
  return {
    parsed: true,
    contentLength,
    value: {
      kind: Array.isArray(data) ? 'array' : 'object',
      categoryLabel: categoryOf(data),
      keys: keys.slice(0, 20),
      keyCount: keys.length,
      arrayLength: Array.isArray(data) ? data.length : undefined,
      stringFields: sizes((value) => (typeof value === 'string' ? value.length : undefined)),
      arrayFields: sizes((value) => (Array.isArray(value) ? value.length : undefined)),
      objectFields: sizes((value) => (isPlainObject(value) ? Object.keys(value).length : undefined)),
      hasJsonSchemaKeys: keys.some((key) => SCHEMA_KEYS.includes(key)),
    },
  };
}
