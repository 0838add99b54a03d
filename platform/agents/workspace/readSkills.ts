import { readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Skill } from '../types';

const MANIFEST = 'SKILL.md';
const ANY_DEPTH = `/**/${MANIFEST}`;
const DEEPEST = 8;

/**
 * The skills of a location: a folder of skill folders, or a pattern that ends in "/**\/SKILL.md" for skills at any
 * depth. A missing folder holds none.
 */
export async function readSkills(location: string): Promise<Skill[]> {
  if (location.endsWith(ANY_DEPTH)) return readBelow(location.slice(0, -ANY_DEPTH.length), DEEPEST);
  return readBelow(location, 1);
}

async function readBelow(folder: string, depth: number): Promise<Skill[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT' || error.code === 'ENOTDIR') return [];
    throw error;
  });
  const skills: Skill[] = [];
  for (const entry of entries.sort((one, other) => one.name.localeCompare(other.name, 'en'))) {
    const isFolder = entry.isDirectory() || entry.isSymbolicLink();
    if (!isFolder || entry.name.startsWith('.') || /^(__MACOSX|node_modules)$/.test(entry.name)) continue;
    const path = join(folder, entry.name);
    const skill = await readSkill(path);
    if (skill) skills.push(skill);
    // Links are not followed further down: they can lead in circles.
    if (depth > 1 && entry.isDirectory()) skills.push(...(await readBelow(path, depth - 1)));
  }
  return skills;
}

async function readSkill(folder: string): Promise<Skill | undefined> {
  let content: string;
  try {
    // Some editors begin a file with a mark of its encoding, which would hide the front matter.
    content = (await readFile(join(folder, MANIFEST), 'utf8')).replace(/^\uFEFF/, '');
  } catch {
    return undefined;
  }
  const id = basename(folder);
  const front = /^---\r?\n([\s\S]*?)\r?\n---/.exec(content)?.[1] ?? '';
  return { id, name: field(front, 'name') || id, description: field(front, 'description'), folder, content };
}

/** A front-matter value: the rest of its line without quotes, or the indented lines under a ">" or "|". */
function field(front: string, key: string): string {
  const lines = front.split(/\r?\n/);
  const place = lines.findIndex((line) => line.startsWith(`${key}:`));
  const value = (lines[place] ?? '').slice(key.length + 1).trim();
  if (!/^[>|][+-]?$/.test(value)) return value.replace(/^["']|["']$/g, '');
  const end = lines.findIndex((line, index) => index > place && /^\S/.test(line));
  return lines
    .slice(place + 1, end < 0 ? undefined : end)
    .map((line) => line.trim())
    .join(' ')
    .trim();
}
