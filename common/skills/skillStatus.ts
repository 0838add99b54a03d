import { computeUpdatePolicy } from '../updates';
import type { MarketplaceSkill, SkillUpdateInfo } from './MarketplaceSkill';
import type { SkillDoc } from './SkillDoc';

/** Whether a skill of the registry is newer than the installed one. A version that cannot be read asks for nothing. */
export function skillNeedsUpdate(
  installed: string | null | undefined,
  offered: string | null | undefined,
): boolean {
  return Boolean(installed && offered && computeUpdatePolicy(installed, offered).needsUpdate);
}

/** Whether an id of the registry stands for this installed skill: itself, or the bundle that it came with. */
export function isSkillOf(entryId: string, packageType: unknown, installedId: string): boolean {
  return packageType === 'bundle' ? installedId.startsWith(`${entryId}/`) : installedId === entryId;
}

export type MarketplaceSkillStatus = 'install' | 'update' | 'installed';

/** What can be done with a skill of the market. `update` is what the check for updates says of it. */
export function getMarketplaceSkillStatus(
  entry: Pick<MarketplaceSkill, 'id' | 'package_type' | 'version'>,
  installed: readonly Pick<SkillDoc, 'id' | 'version'>[],
  update?: SkillUpdateInfo,
): MarketplaceSkillStatus {
  const own = installed.find(({ id }) => isSkillOf(entry.id, entry.package_type, id));
  if (!own) return 'install';
  if (update && !update.localVersion) return 'update';
  // A bundle has a version of its own, whatever those of its skills: the check names it when it is old.
  const ownVersion = entry.package_type === 'bundle' ? undefined : own.version;
  const isOld = skillNeedsUpdate(update?.localVersion ?? ownVersion, update?.remoteVersion ?? entry.version);
  return isOld ? 'update' : 'installed';
}
