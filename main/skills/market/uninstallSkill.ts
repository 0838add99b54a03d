import { join } from 'node:path';
import { readSkills } from '../../../platform/agents';
import { removeFolder } from '../../../platform/files';
import { getSkillDirectories, skillsBelow } from '../skillFolders';
import { changeSkills } from './changeSkills';
import { splitSkillId } from './splitSkillId';

/** Removes one of the user's skills, or one of a bundle alone. One that is gone already is no failure. */
export async function uninstallSkill(skillId: string): Promise<void> {
  const [name, ofBundle] = splitSkillId(skillId);
  const { userGlobal } = getSkillDirectories();
  await changeSkills(async () => {
    const folders = ofBundle
      ? // Bundles may keep their skills in folders of their own.
        (await readSkills(skillsBelow(userGlobal)))
          .filter(({ id }) => id === skillId)
          .map(({ folder }) => folder)
      : [join(userGlobal, name)];
    for (const folder of folders) await removeFolder(folder);
  });
}
