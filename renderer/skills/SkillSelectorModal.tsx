/*
 * Offers the skills that are not active yet in a dialog, grouped by folder, and hands the pressed
 * one to `onSelect`. It keeps no state of its own, so what is offered follows from the props at
 * each render.
 */
import { useTranslation } from '../language';
import { Dialog, EmptyState } from '../widgets';
import { GroupedSkillList } from './GroupedSkillList';
import type { ListedSkill } from './groupSkills';
import { SkillCard } from './SkillCard';
import { skillName, skillPurpose } from './skillTexts';

interface SkillSelectorModalProps<Skill> {
  /**
   * May include the active ones; they are filtered out here.
   */
  skills: readonly Skill[];
  /** Those that are on already are not offered. */
  activeSkillIds: ReadonlySet<string>;
  /** The caller closes the dialog. */
  onSelect: (skill: Skill) => void;
  onClose: () => void;
}

/** Lets the user choose one more skill. */
export function SkillSelectorModal<Skill extends ListedSkill>(props: SkillSelectorModalProps<Skill>) {
  const { skills, activeSkillIds, onSelect, onClose } = props;
  const { t } = useTranslation();
  // Filtered before the grouping, so the folder counts cover only what can still be chosen, and a
  // folder whose skills are all active does not appear. When nothing is left, the empty state
  // takes the place of the list.
  const offered = skills.filter(({ id }) => !activeSkillIds.has(id));
  return (
    <Dialog title={t('canvas.aiText.addSkill')} width={680} onClose={onClose}>
      {offered.length === 0 ? (
        <EmptyState title={t('chat.allSkillsActive')} />
      ) : (
        <GroupedSkillList
          skills={offered}
          gridClassName="skill-grid--narrow"
          renderSkill={(skill) => (
            <SkillCard
              icon={skill.icon}
              color={skill.color}
              name={skillName(skill)}
              text={skillPurpose(skill)}
              onOpen={() => onSelect(skill)}
            />
          )}
        />
      )}
    </Dialog>
  );
}
