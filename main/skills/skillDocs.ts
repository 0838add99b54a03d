import { basename, join } from 'node:path';
import type { SkillDoc, SkillDocLists } from '../../common/skills';
import { readFrontMatter, readSkills } from '../../platform/agents';
import { readTextIfThere } from '../../platform/files';
import { getSkillDirectories, skillsBelow } from './skillFolders';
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
  const field = readFrontMatter(text);
  if (!field) return undefined;
  const optional = (key: string) => field(key) || undefined;
  return {
    id,
    name: field('name') || fallbackName,
    description: field('description'),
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

/** Read as the agents read them, so that windows show what agents find. Files without front matter are no skills. */
export async function scanSkillDocs(location: string): Promise<SkillManifest[]> {
  const skills = await readSkills(location);
  const manifests = skills.flatMap(
    ({ id, folder, content }) => parseSkillManifest(content, id, basename(folder)) ?? [],
  );
  return [...new Map(manifests.map((manifest) => [manifest.id, manifest])).values()];
}

/** What a bundle says of itself in its BUNDLE.md; nothing when it has none. */
export async function readBundle(folder: string): Promise<SkillManifest | undefined> {
  const text = await readTextIfThere(join(folder, 'BUNDLE.md')).catch(() => undefined);
  const name = basename(folder);
  return text === undefined ? undefined : parseSkillManifest(text, name, name);
}

/** The skills that are installed now. The user's own hide built-in ones of the same id. */
export async function listSkillDocs(folders = getSkillDirectories()): Promise<SkillDocLists> {
  const [builtin, user] = await Promise.all([
    scanSkillDocs(folders.builtin),
    scanSkillDocs(skillsBelow(folders.userGlobal)),
  ]);
  const own = new Set(user.map(({ id }) => id));
  const bundleIds = new Set(user.flatMap(({ id }) => /^(.+?)\//.exec(id)?.[1] ?? []));
  const bundles = await Promise.all([...bundleIds].map((id) => readBundle(join(folders.userGlobal, id))));
  const bundleNames = new Map(bundles.flatMap((bundle) => (bundle ? [[bundle.id, bundle.name]] : [])));
  return {
    builtin: builtin.filter(({ id }) => !own.has(id)).map((skill) => buildSkillDocMeta(skill)),
    user: user.map((skill) => {
      const bundle = bundleNames.get(skill.id.split('/')[0]!);
      return { ...buildSkillDocMeta(skill, 'user'), ...(bundle && { bundle }) };
    }),
  };
}
