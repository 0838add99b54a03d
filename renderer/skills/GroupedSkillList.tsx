/*
 * Shows skills as one grid of those without a folder, followed by a folding section for each
 * folder. `GroupedSkillList` splits and labels them, and the caller's `renderSkill` draws each
 * one. Whether a folder is open is kept in its own `SkillFolderGroup`, so folders fold
 * independently.
 */
import { ChevronRight } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { useTranslation } from '../language';
import { groupSkillsByPrefix, type ListedSkill, skillGroupLabel } from './groupSkills';
import { SkillGrid } from './SkillGrid';
import './GroupedSkillList.css';

interface SkillFolderGroupProps {
  label: string;
  count: number;
  /**
   * Read on the first render only; changing it later neither opens nor closes the folder.
   */
  initiallyExpanded?: boolean;
  children: ReactNode;
}

/** The skills of one folder, which unfold on demand. */
export function SkillFolderGroup({ label, count, initiallyExpanded, children }: SkillFolderGroupProps) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(initiallyExpanded ?? false);
  // Names the content for `aria-controls`, which is set only while open, because a closed folder
  // does not render its content.
  const id = useId();
  return (
    <section className="skill-folder">
      <button
        type="button"
        className="skill-folder__toggle"
        aria-expanded={isOpen}
        aria-controls={isOpen ? id : undefined}
        aria-label={t('settings.skillFolderToggle', { label, count })}
        onClick={() => setOpen(!isOpen)}
      >
        <ChevronRight size={14} aria-hidden />
        {label} · {count}
      </button>
      {isOpen && <div id={id}>{children}</div>}
    </section>
  );
}

interface GroupedSkillListProps<Skill> {
  skills: readonly Skill[];
  /** One more class of each grid. */
  gridClassName?: string;
  renderSkill: (skill: Skill) => ReactNode;
}

/** Skills by their folders, those of none first. */
export function GroupedSkillList<Skill extends ListedSkill>({
  skills,
  gridClassName,
  renderSkill,
}: GroupedSkillListProps<Skill>) {
  // The id decides: `writing/poem` goes into the folder `writing`, and plain `writing` stays
  // ungrouped. Labels are looked up in all `skills`, since that ungrouped one may lend the folder
  // its name.
  const { ungrouped, groups } = groupSkillsByPrefix(skills);
  const grid = (shown: readonly Skill[]) => (
    <SkillGrid skills={shown} className={gridClassName}>
      {renderSkill}
    </SkillGrid>
  );
  return (
    <>
      {ungrouped.length > 0 && grid(ungrouped)}
      {groups.map(({ key, skills: ofGroup }) => (
        <SkillFolderGroup key={key} label={skillGroupLabel(key, skills)} count={ofGroup.length}>
          {grid(ofGroup)}
        </SkillFolderGroup>
      ))}
    </>
  );
}
