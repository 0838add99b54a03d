import type { SkillDoc } from '../../common/skills';
import { t } from '../language';

/** A user's own skill says itself what it is; the others call themselves by what agents know them by. */
type NamedSkill = Pick<SkillDoc, 'id' | 'name'> & Partial<Pick<SkillDoc, 'source' | 'description'>>;

/** What people call a skill. */
export function skillName({ id, name, source }: NamedSkill): string {
  return source === 'user' ? name : t(`skills.builtin.${id}.name`, name);
}

/** What it is good for, in a sentence for people. */
export function skillPurpose({ id, description = '', source }: NamedSkill): string {
  return source === 'user' ? description : t(`skills.builtin.${id}.purpose`, description);
}
