// Skills come as ZIP archives from many packers. These are the steps that find the skill among the entries' paths,
// which have "/" between their parts; a folder ends in "/".

/** What operating systems add to an archive. */
export function isZipJunkEntry(path: string): boolean {
  return (
    path.startsWith('__MACOSX') ||
    path.split('/').some((part) => part === '.DS_Store' || part.startsWith('._'))
  );
}

export function stripZipPathPrefix(path: string, prefix = ''): string {
  return path.startsWith(prefix) ? path.slice(prefix.length) : path;
}

export function stripSkillsFolderPrefix(path: string): string {
  return stripZipPathPrefix(path, 'skills/');
}

/** The folder of a SKILL.md, "" at the root; nothing for any other file. */
export function skillFolderOfSkillMd(path: string): string | undefined {
  return /^(.*\/)?SKILL\.md$/s.exec(path)?.[0].slice(0, -'SKILL.md'.length);
}

/** The folder of the wanted skill; else the only one there is, whatever its name. */
export function findSkillRootInZip(
  skillId: string,
  entries: readonly { relativePath: string }[],
): string | undefined {
  const folders = new Set(entries.flatMap(({ relativePath }) => skillFolderOfSkillMd(relativePath) ?? []));
  if (folders.has(`${skillId}/`)) return `${skillId}/`;
  return folders.size === 1 ? [...folders][0] : undefined;
}
