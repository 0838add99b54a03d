import type { SkillPackageType } from '../../../common/skills';
import { isSafeZipPath } from '../checkSkillPackage';
import {
  findSkillRootInZip,
  isZipJunkEntry,
  stripSkillsFolderPrefix,
  stripZipPathPrefix,
} from '../packagePaths';

/** An entry of an archive: a folder's name ends with "/". */
interface NamedEntry {
  name: string;
}

/** An entry that belongs to a skill, with its place in the skill's folder. */
export type PlacedEntry<Entry> = Entry & { relativePath: string };

/** The entries without what packers add: junk, a folder around everything, and "skills/". */
export function normalizeSkillZipEntries<Entry extends NamedEntry>(
  entries: readonly Entry[],
): PlacedEntry<Entry>[] {
  const real = entries.filter(({ name }) => !isZipJunkEntry(name));
  const tops = new Set(real.map(({ name }) => name.split('/')[0]));
  const root = tops.size === 1 ? `${[...tops][0]}/` : '';
  return real.flatMap((entry) =>
    place(entry, stripSkillsFolderPrefix(stripZipPathPrefix(entry.name, root)).replace(/\/$/, '')),
  );
}

/** What belongs to one skill: an archive may hold others beside it. */
export function selectSkillEntries<Entry extends NamedEntry>(
  skillId: string,
  packageType: SkillPackageType,
  entries: readonly Entry[],
): PlacedEntry<Entry>[] {
  const all = normalizeSkillZipEntries(entries);
  if (packageType === 'bundle') {
    return all
      .flatMap((entry) => place(entry, withoutFolder(entry.relativePath, skillId)))
      .filter(({ relativePath }) => isSafeZipPath(relativePath));
  }
  const root = findSkillRootInZip(skillId, all);
  if (root === undefined) {
    return all.flatMap((entry) => place(entry, withoutFolder(entry.relativePath, skillId)));
  }
  return all
    .filter(({ relativePath }) => relativePath.startsWith(root))
    .flatMap((entry) => place(entry, entry.relativePath.slice(root.length)));
}

function withoutFolder(path: string, folder: string): string {
  return path === folder ? '' : stripZipPathPrefix(path, `${folder}/`);
}

function place<Entry extends NamedEntry>(entry: Entry, relativePath: string): PlacedEntry<Entry>[] {
  return relativePath ? [{ ...entry, relativePath }] : [];
}
