import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { SkillDoc, SkillDocLists } from '../../common/skills';
import { getSkillDirectories } from './skillFolders';
import { skillLookOf } from './skillLooks';

/** What a SKILL.md says of itself, in the lines between its first two "---". */
export interface SkillManifest
  extends Pick<
    SkillDoc,
    'id' | 'name' | 'description' | 'version' | 'author' | 'category' | 'minAppVersion'
  > {
  icon?: string;
  color?: string;
}

/** Nothing for a text without front matter. */
export function parseSkillManifest(
  text: string,
  id: string,
  fallbackName: string,
): SkillManifest | undefined {
  const [, front] = /^\uFEFF?---\r?\n([\s\S]*?)\r?\n---/.exec(text) ?? [];
  if (front === undefined) return undefined;
  const field = (key: string) => {
    const line = front.split(/\r?\n/).find((other) => other.startsWith(`${key}:`));
    return line
      ?.slice(key.length + 1)
      .trim()
      .replace(/^["']|["']$/g, '');
  };
  const optional = (key: string) => field(key) || undefined;
  return {
    id,
    name: field('name') || fallbackName,
    description: field('description') ?? '',
    version: optional('version'),
    author: optional('author'),
    category: optional('category'),
    icon: optional('icon'),
    color: optional('color'),
    minAppVersion: optional('minAppVersion'),
  };
}

/** The entry of a skill in the windows' lists. */
export function buildSkillDocMeta(manifest: SkillManifest, source: SkillDoc['source'] = 'builtin'): SkillDoc {
  const { id, name, icon, color, description, ...facts } = manifest;
  const look = skillLookOf(id);
  return {
    id,
    name,
    icon: icon || look?.icon || '🔧',
    description: description || look?.loadingText || id,
    color: color || look?.color || '#64748b',
    loadingText: look?.loadingText ?? `正在运行 ${name}...`,
    source,
    ...facts,
  };
}

const DEEPEST = 4;

/** The skills below a folder: skill folders, and packages that hold several. A missing folder has none. */
export async function scanSkillDocs(folder: string, depth = DEEPEST): Promise<SkillManifest[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') console.warn(`[skills] Cannot inspect ${folder}:`, error);
    return [];
  });
  const found = await Promise.all(
    entries
      .filter((entry) => entry.isDirectory() && !entry.name.startsWith('.') && entry.name !== '__MACOSX')
      .map(async ({ name }) => {
        const text = await readFile(join(folder, name, 'SKILL.md'), 'utf8').catch(() => '');
        const skill = parseSkillManifest(text, name, name);
        if (skill) return [skill];
        return depth > 1 ? scanSkillDocs(join(folder, name), depth - 1) : [];
      }),
  );
  return found.flat();
}

/** The skills that are installed now. The user's own hide built-in ones of the same id. */
export async function listSkillDocs(folders = getSkillDirectories()): Promise<SkillDocLists> {
  const [builtin, user] = await Promise.all([
    scanSkillDocs(folders.builtin, 1),
    scanSkillDocs(folders.userGlobal),
  ]);
  const own = new Set(user.map(({ id }) => id));
  return {
    builtin: builtin.filter(({ id }) => !own.has(id)).map((skill) => buildSkillDocMeta(skill)),
    user: user.map((skill) => buildSkillDocMeta(skill, 'user')),
  };
}
