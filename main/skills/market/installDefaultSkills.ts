/*
 * Downloads one archive, checks its entries as a whole, then replaces the user's skill folders
 * that it names, one after another. The download is complete before changeSkills takes its lock,
 * so a slow one holds up no other change. The count comes from a fresh scan at the end.
 */
import { join } from 'node:path';
import { replaceFolder } from '../../../platform/files';
import { NonsenseAnswer } from '../../remote';
import { serviceConfig } from '../../service-config';
import { scanSkillDocs } from '../skillDocs';
import { getSkillDirectories, skillsBelow } from '../skillFolders';
import { changeSkills } from './changeSkills';
import { refuseUnsafe, withSkillPackage } from './openSkillPackage';
import { normalizeSkillZipEntries } from './selectSkillEntries';

/** Installs the maker's set of skills: each folder of the archive is one. Answers how many skills the user has then. */
export async function installDefaultSkills(): Promise<number> {
  const { userGlobal } = getSkillDirectories();
  const address = serviceConfig().defaultSkillsUrl;
  await withSkillPackage(address, `default-skills-${Date.now()}.zip`, (skills) =>
    changeSkills(async () => {
      const entries = normalizeSkillZipEntries(skills.entries);
      // All of it, before the first folder changes.
      refuseUnsafe(entries);
      // "hook/SKILL.md" gives "hook", once for all its entries. A file at the top level has no
      // slash and belongs to no skill.
      const folders = new Set(
        entries.flatMap(({ relativePath }) => /^(.+?)\//.exec(relativePath)?.[1] ?? []),
      );
      if (folders.size === 0) throw new NonsenseAnswer('The archive holds no skills');
      for (const name of folders) {
        await replaceFolder(join(userGlobal, name), (folder) =>
          skills.unpack(
            entries.flatMap((entry) => {
              // The slash keeps "hook" from taking the entries of "hooks" as well. Cutting name
              // and slash turns "hook/SKILL.md" into "SKILL.md", relative to the new folder.
              const isInside = entry.relativePath.startsWith(`${name}/`);
              return isInside ? [{ ...entry, relativePath: entry.relativePath.slice(name.length + 1) }] : [];
            }),
            folder,
          ),
        );
      }
    }),
  );
  return (await scanSkillDocs(skillsBelow(userGlobal))).length;
}
