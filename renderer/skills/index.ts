export { GroupedSkillList, SkillFolderGroup } from './GroupedSkillList';
export { compareSkillNames, groupSkillsByPrefix, type ListedSkill, skillGroupLabel } from './groupSkills';
export { SkillSelectorModal } from './SkillSelectorModal';
