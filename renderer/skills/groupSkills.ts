import type { SkillDoc } from '../../common/skills';
import { skillName } from './skillTexts';

export type ListedSkill = Pick<SkillDoc, 'id' | 'name' | 'description' | 'icon' | 'color'> &
  Partial<Pick<SkillDoc, 'source' | 'bundle'>>;

/** In the user's own language, whatever the case and the accents. */
export function compareSkillNames(a: string, b: string): number {
  return a.localeCompare(b, undefined, { sensitivity: 'base' });
}

/** Skills of one folder, by what their ids have before the first "/", and those of none. */
export function groupSkillsByPrefix<Skill extends ListedSkill>(skills: readonly Skill[]) {
  const sorted = [...skills].sort((a, b) => compareSkillNames(skillName(a), skillName(b)));
  const prefixOf = ({ id }: Skill) => id.slice(0, id.indexOf('/'));
  const grouped = skills.filter(({ id }) => id.includes('/'));
  const keys = [...new Set(grouped.map(prefixOf))].sort(compareSkillNames);
  return {
    ungrouped: sorted.filter(({ id }) => !id.includes('/')),
    groups: keys.map((key) => ({
      key,
      skills: sorted.filter((skill) => skill.id.includes('/') && prefixOf(skill) === key),
    })),
  };
}

/** The name of a bundle; without one a skill may lend its folder its own. */
export function skillGroupLabel(key: string, skills: readonly ListedSkill[]): string {
  const bundle = skills.find((skill) => skill.bundle && skill.id.startsWith(`${key}/`))?.bundle;
  return bundle ?? skills.find(({ id }) => id === key)?.name ?? key;
}
