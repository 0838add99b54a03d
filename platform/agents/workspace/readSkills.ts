import { readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { readRegularText } from '../../files';
import type { Skill } from '../types/workspace';

export const MANIFEST = 'SKILL.md';
const ANY_DEPTH = `/**/${MANIFEST}`;
const DEEPEST = 8;
/** In bytes, each of its files. */
export const LONGEST_SKILL_FILE = 512 * 1024;

/**
 * The skills of a location: a folder of skill folders, or a pattern that ends in "/**\/SKILL.md" for skills at any
 * depth. A missing folder holds none. What lies deeper belongs to a bundle, whose folder stands before its own in its id:
 * two bundles may each have a "hook".
 */
export async function readSkills(location: string): Promise<Skill[]> {
  if (location.endsWith(ANY_DEPTH)) return readBelow(location.slice(0, -ANY_DEPTH.length), DEEPEST);
  return readBelow(location, 1);
}

async function readBelow(folder: string, depth: number, bundle?: string): Promise<Skill[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch((error: NodeJS.ErrnoException) => {
    // One that cannot be read must not take the others with it.
    if (error.code !== 'ENOENT' && error.code !== 'ENOTDIR') console.warn('[skills]', error.message);
    return [];
  });
  const found = await Promise.all(
    entries
      .sort((one, other) => one.name.localeCompare(other.name, 'en'))
      .filter((entry) => entry.isDirectory() || entry.isSymbolicLink())
      .filter(({ name }) => !name.startsWith('.') && !/^(__MACOSX|node_modules)$/.test(name))
      .map(async (entry) => {
        const path = join(folder, entry.name);
        const skill = await readSkill(path, bundle ? `${bundle}/${entry.name}` : entry.name);
        // Links are not followed further down: they can lead in circles.
        const below =
          depth > 1 && entry.isDirectory() ? await readBelow(path, depth - 1, bundle ?? entry.name) : [];
        return skill ? [skill, ...below] : below;
      }),
  );
  return found.flat();
}

async function readSkill(folder: string, id: string): Promise<Skill | undefined> {
  let content: string;
  try {
    // Some editors begin a file with a mark of its encoding, which would hide the front matter.
    content = (await readRegularText(join(folder, MANIFEST), LONGEST_SKILL_FILE)).replace(/^\uFEFF/, '');
  } catch {
    return undefined;
  }
  const field = readFrontMatter(content);
  return {
    id,
    name: field?.('name') || basename(folder),
    description: field?.('description') ?? '',
    folder,
    content,
  };
}

/** Reads the front matter of a SKILL.md, key by key; nothing for a text without one. */
export function readFrontMatter(content: string): ((key: string) => string) | undefined {
  const [, front] = /^\uFEFF?---\r?\n([\s\S]*?)\r?\n---/.exec(content) ?? [];
  if (front === undefined) return undefined;
  const lines = front.split(/\r?\n/);
  return (key) => fieldOf(lines, key);
}

/** The rest of the key's line, and the indented lines below it: formatters break long ones with or without a sign. */
function fieldOf(lines: string[], key: string): string {
  const place = lines.findIndex((line) => line.startsWith(`${key}:`));
  if (place < 0) return '';
  const end = lines.findIndex((line, index) => index > place && /^\S/.test(line));
  const [first = '', ...below] = lines.slice(place, end < 0 ? undefined : end);
  const value = first.slice(key.length + 1).trim();
  return [/^[>|][+-]?$/.test(value) ? '' : value, ...below]
    .map((line) => line.trim())
    .join(' ')
    .trim()
    .replace(/^["']|["']$/g, '');
}
