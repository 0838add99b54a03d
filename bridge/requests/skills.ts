import type { CapabilityCatalog, SkillDocLists } from '../../common/skills';
import type { IpcResult } from '../envelope';

export interface SkillRequests {
  'skills:list': { ask: undefined; answer: IpcResult<SkillDocLists> };
  'capabilities:list': { ask: undefined; answer: IpcResult<CapabilityCatalog> };
}
