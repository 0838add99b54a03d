/*
 * Brings one skill or bundle from its package into the user's folder and answers with its
 * document. The download comes first; unpacking, adding a version and checking then happen inside
 * the callback of replaceFolder, under the lock that changeSkills holds. The answer is looked up
 * after the lock is released.
 */
import { join } from 'node:path';
import type { AskOf } from '../../../bridge';
import { isSkillOf, type SkillDoc, type SkillPackageType } from '../../../common/skills';
import { readTextIfThere, replaceFolder } from '../../../platform/files';
import { listSkillDocs, parseSkillManifest, scanSkillDocs } from '../skillDocs';
import { getSkillDirectories, skillsBelow } from '../skillFolders';
import { changeSkills } from './changeSkills';
import { ensureSkillManifestVersion } from './ensureSkillManifestVersion';
import { withSkillPackage } from './openSkillPackage';
import { selectSkillEntries } from './selectSkillEntries';
import { findRegistryRow, packageTypeOf, registrySkillToSkillDoc } from './skillRegistry';
import { splitSkillId } from './splitSkillId';

const NOT_FOUND = 'Installation succeeded but skill not found after scan';

/** Installs a skill or brings it up to date. An older copy stays until the new one has been found to be in order. */
export async function installSkill(wanted: AskOf<'skills:install'>): Promise<SkillDoc> {
  const { skillId, version, zipUrl } = wanted;
  // An id such as "ads/price" means one skill within a bundle and is turned away before anything
  // is fetched.
  const [name, ofBundle] = splitSkillId(skillId);
  if (ofBundle) throw new Error(`Skills of a bundle come with it: ${skillId}`);
  const packageType = wanted.packageType ?? packageTypeOf(await findRegistryRow(skillId));
  const target = join(getSkillDirectories().userGlobal, name);
  await withSkillPackage(zipUrl, `skill-${name}-${Date.now()}.zip`, (skills) =>
    changeSkills(() =>
      replaceFolder(target, async (folder) => {
        await skills.unpack(selectSkillEntries(skillId, packageType, skills.entries), folder);
        const manifest = packageType === 'bundle' ? 'BUNDLE.md' : 'SKILL.md';
        // This logs its failures instead of throwing, so a missing manifest gets past it and is
        // left to the check below.
        if (version) await ensureSkillManifestVersion(join(folder, manifest), version);
        if (!(await holdsSkill(folder, packageType))) throw new Error(NOT_FOUND);
      }),
    ),
  );

  // A bundle holds several skills, so its registry row speaks for it. Without a row, the scan has
  // to find a match.
  const row = packageType === 'bundle' ? await findRegistryRow(skillId) : undefined;
  if (row) return registrySkillToSkillDoc(row);
  const { user } = await listSkillDocs();
  const installed = user.find(({ id }) => isSkillOf(skillId, packageType, id));
  if (!installed) throw new Error(NOT_FOUND);
  return installed;
}

/**
 * A bundle passes with one readable skill below it, whatever its BUNDLE.md says. A single skill
 * needs a SKILL.md at the root that can be parsed; the parsed result itself is not kept.
 */
async function holdsSkill(folder: string, packageType: SkillPackageType): Promise<boolean> {
  if (packageType === 'bundle') return (await scanSkillDocs(skillsBelow(folder))).length > 0;
  const text = await readTextIfThere(join(folder, 'SKILL.md'));
  return text !== undefined && Boolean(parseSkillManifest(text, '', ''));
}
