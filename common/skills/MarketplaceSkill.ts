import type { CapabilityLook } from './SkillDoc';

/** One skill, or several that come together. */
export type SkillPackageType = 'single' | 'bundle';

/** A skill of the hosted registry, as windows list it. Texts are as somebody published them. */
export interface MarketplaceSkill extends CapabilityLook {
  description: string;
  version?: string;
  author?: string;
  category?: string;
  minAppVersion?: string;
  published: boolean;
  updated_at?: string;
  zip_url?: string;
  package_type: SkillPackageType;
  /** Skills of a bundle. */
  child_skill_count: number;
}

/** An installed skill of which the registry has a newer version, or whose own version is unknown. */
export interface SkillUpdateInfo {
  skillId: string;
  localVersion?: string;
  remoteVersion: string;
}
