import type { CSSProperties } from 'react';
import { useTranslation } from '../language';
import { Dialog, EmptyState, Tooltip } from '../widgets';
import { GroupedSkillList } from './GroupedSkillList';
import type { ListedSkill } from './groupSkills';
import './SkillSelectorModal.css';

interface SkillSelectorModalProps<Skill> {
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
  const offered = skills.filter(({ id }) => !activeSkillIds.has(id));
  return (
    <Dialog title={t('canvas.aiText.addSkill')} width={600} onClose={onClose}>
      {offered.length === 0 ? (
        <EmptyState title={t('chat.allSkillsActive')} />
      ) : (
        <GroupedSkillList
          skills={offered}
          gridClassName="skill-selector"
          renderSkill={(skill) => (
            <Tooltip text={skill.description}>
              <button
                type="button"
                className="skill-selector__skill"
                style={{ '--skill-tone': skill.color } as CSSProperties}
                onClick={() => onSelect(skill)}
              >
                <span className="skill-selector__icon" aria-hidden>
                  {skill.icon}
                </span>
                <span className="tl-one-line">{skill.name}</span>
              </button>
            </Tooltip>
          )}
        />
      )}
    </Dialog>
  );
}
