/*
 * Compares the skills on disk with the published rows of the registry, both read at the same time.
 * A row without an installed counterpart only raises a count; one with a counterpart has its
 * version compared. Installed skills that the registry does not list are passed over.
 */
import { join } from 'node:path';
import { textOf } from '../../../common/json';
import { isSkillOf, type SkillUpdateInfo, skillNeedsUpdate } from '../../../common/skills';
import { readBundle, scanSkillDocs } from '../skillDocs';
import { getSkillDirectories, skillsBelow } from '../skillFolders';
import { packageTypeOf, readPublishedSkills } from './skillRegistry';

/** Which installed skills the registry has in a newer version, and how many it has that are not installed. */
export async function checkSkillUpdates(): Promise<{ updates: SkillUpdateInfo[]; newAvailable: number }> {
  const { userGlobal } = getSkillDirectories();
  const [installed, published] = await Promise.all([
    scanSkillDocs(skillsBelow(userGlobal)),
    readPublishedSkills(),
  ]);
  const updates: SkillUpdateInfo[] = [];
  let newAvailable = 0;
  for (const row of published) {
    const packageType = packageTypeOf(row);
    const own = installed.find(({ id }) => isSkillOf(row.skill_id, packageType, id));
    if (!own) {
      newAvailable++;
      continue;
    }
    // A bundle's version belongs to the bundle as a whole, not to the skill that happened to
    // match.
    const localVersion =
      packageType === 'bundle' ? (await readBundle(join(userGlobal, row.skill_id)))?.version : own.version;
    const remoteVersion = textOf(row.version) ?? '';
    // An installed copy without a version is listed too, with localVersion undefined.
    if (!localVersion || skillNeedsUpdate(localVersion, remoteVersion)) {
      updates.push({ skillId: row.skill_id, localVersion, remoteVersion });
    }
  }
  return { updates, newAvailable };
}
