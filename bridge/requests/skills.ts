import type {
  CapabilityCatalog,
  MarketplaceSkill,
  SkillDoc,
  SkillDocLists,
  SkillPackageType,
  SkillUpdateInfo,
} from '../../common/skills';
import type { IpcResult } from '../envelope';

export interface SkillRequests {
  'skills:list': { ask: undefined; answer: IpcResult<SkillDocLists> };
  'skills:marketplace': { ask: undefined; answer: IpcResult<{ skills: MarketplaceSkill[] }> };
  'skills:install': {
    ask: {
      skillId: string;
      /** Goes into the skill's own file where that names none. */
      version?: string;
      zipUrl: string;
      /** Without it the registry is asked. */
      packageType?: SkillPackageType;
    };
    answer: IpcResult<{ installed: SkillDoc }>;
  };
  'skills:uninstall': { ask: { skillId: string }; answer: IpcResult<{ removed: true }> };
  'skills:checkUpdate': {
    ask: undefined;
    /** `newAvailable` counts the published skills that are not installed. */
    answer: IpcResult<{ updates: SkillUpdateInfo[]; newAvailable: number }>;
  };
  'skills:downloadDefaults': { ask: undefined; answer: IpcResult<{ installed: number }> };
  'capabilities:list': { ask: undefined; answer: IpcResult<CapabilityCatalog> };
}
