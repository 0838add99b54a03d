import { presentFields } from '../json';

export type FrontmatterValue = string | number | boolean | string[];

/**
 * Splits a document into the lines of its header and its body, which keeps the wide blanks it begins with. Some programs
 * put a byte order mark before the header.
 */
export const FRONTMATTER_PATTERN = /^\uFEFF?---\s*\n([\s\S]*?)\n---[^\S\u3000]*([\s\S]*)$/;

/** Reads the small part of YAML that documents use here: a key, a colon and a value on each line. */
export function parseFrontmatterYaml(header: string): Record<string, FrontmatterValue> {
  const values: [string, FrontmatterValue][] = [];
  for (const line of header.split('\n').map((text) => text.trim())) {
    const colon = line.indexOf(':');
    if (line === '' || line.startsWith('#') || colon < 0) continue;
    values.push([line.slice(0, colon).trim(), readFrontmatterValue(line.slice(colon + 1).trim())]);
  }
  return Object.fromEntries(values);
}

export function readFrontmatterValue(text: string): FrontmatterValue {
  const value = unquoteFrontmatterValue(text);
  if (value.startsWith('[') && value.endsWith(']')) return readList(value);
  if (value === 'true' || value === 'false') return value === 'true';
  return /^\d+(\.\d+)?$/.test(value) ? Number(value) : value;
}

/** Double quotes hold a JSON string. One that is none, written by hand or by an agent, is taken as it stands. */
export function unquoteFrontmatterValue(text: string): string {
  const [quote] = text;
  if (text.length < 2 || text.at(-1) !== quote || (quote !== '"' && quote !== "'")) return text;
  if (quote === "'") return text.slice(1, -1);
  try {
    return String(JSON.parse(text));
  } catch {
    return text.slice(1, -1);
  }
}

function readList(text: string): string[] {
  try {
    return (JSON.parse(text) as unknown[]).map(String);
  } catch {
    const pieces = text.slice(1, -1).split(',');
    return pieces.map((piece) => piece.trim().replace(/^["']|["']$/g, ''));
  }
}

/** One line a key; keys without a value are left out. */
export function serializeFrontmatterYaml(values: object): string {
  return Object.entries(presentFields(values))
    .map(([key, value]) => `${key}: ${writeValue(value)}`)
    .join('\n');
}

function writeValue(value: unknown): string {
  if (Array.isArray(value)) return writeFrontmatterList(value);
  if (typeof value === 'boolean' || typeof value === 'number') return String(value);
  const text = String(value);
  return /[:#"'[\r\n]/.test(text) ? JSON.stringify(text) : text;
}

export function writeFrontmatterList(items: unknown[]): string {
  return `[${items.map((item) => JSON.stringify(String(item))).join(', ')}]`;
}
