export { GroupedSkillList, SkillFolderGroup } from './GroupedSkillList';
export { compareSkillNames, groupSkillsByPrefix, skillGroupLabel } from './groupSkills';
export { SkillCard, SkillSign } from './SkillCard';
export { SkillGrid } from './SkillGrid';
export { SkillSelectorModal } from './SkillSelectorModal';
export { skillName, skillPurpose } from './skillTexts';
