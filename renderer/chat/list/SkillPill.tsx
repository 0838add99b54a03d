/*
 * Shows skills as small pills, either one with an optional remove button or the row of those that
 * went with a message. ActiveSkillPills looks each stored id up through resolveSkillDisplay, which
 * gives SkillPill something to draw even when the catalogue has no match.
 */
import { X } from 'lucide-react';
import type { CSSProperties } from 'react';
import { resolveAvailableSkillId, type SkillDoc } from '../../../common/skills';
import { useTranslation } from '../../language';
import { skillName } from '../../skills';
import './SkillPill.css';

type SkillLook = Pick<SkillDoc, 'id' | 'name' | 'icon' | 'color'> & Partial<Pick<SkillDoc, 'source'>>;

export function SkillPill({ skill, onRemove }: { skill: SkillLook; onRemove?: () => void }) {
  const { t } = useTranslation();
  const name = skillName(skill);
  // Some have a colour of an older look, which is none here.
  const tone = skill.color.startsWith('var(') ? undefined : skill.color;
  // The tone goes to the style sheet as a custom property, which CSSProperties does not know,
  // hence the cast. Without a tone no style is set.
  return (
    <span className="skill-pill" style={tone ? ({ '--skill-tone': tone } as CSSProperties) : undefined}>
      {skill.icon && <span aria-hidden>{skill.icon}</span>}
      {name}
      {onRemove && (
        <button
          type="button"
          className="chip-remove"
          aria-label={t('chat.removeSkillWithName', { name })}
          onClick={onRemove}
        >
          <X size={12} />
        </button>
      )}
    </span>
  );
}

/** The skills that were on when a message was sent; one that is no longer installed shows by its id. */
export function ActiveSkillPills(props: { skillIds: readonly string[]; skillsCatalog: readonly SkillDoc[] }) {
  const { skillIds, skillsCatalog } = props;
  const { t } = useTranslation();
  // Without skills the heading would stand alone.
  if (skillIds.length === 0) return null;
  return (
    <p className="chat-skills">
      {t('chat.skills.enabled')}
      {skillIds.map((id) => (
        <SkillPill key={id} skill={resolveSkillDisplay(id, skillsCatalog)} />
      ))}
    </p>
  );
}

export function resolveSkillDisplay(skillId: string, catalog: readonly SkillDoc[]): SkillLook {
  const id = resolveAvailableSkillId(
    skillId,
    catalog.map((skill) => skill.id),
  );
  // Keeps the id that was asked for, both as key and as name. Its colour starts with 'var(', so
  // SkillPill sets no tone for it.
  return (
    catalog.find((skill) => skill.id === id) ?? {
      id: skillId,
      name: skillId,
      icon: '',
      color: 'var(--text-muted)',
    }
  );
}
