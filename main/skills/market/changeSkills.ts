import { withKeyedLock } from '../../../platform/files';
import { refreshSkillsWorkspace } from '../skillsWorkspace';

/** Changes the user's skills, one change at a time. Afterwards every agent finds what is there. */
export function changeSkills<Result>(work: () => Promise<Result>): Promise<Result> {
  return withKeyedLock('user skills', () => work().finally(refreshSkillsWorkspace));
}
