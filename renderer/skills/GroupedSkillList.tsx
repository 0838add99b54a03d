import { ChevronRight } from 'lucide-react';
import { Fragment, type ReactNode, useId, useState } from 'react';
import { useTranslation } from '../language';
import { RowsInSight } from '../widgets';
import { groupSkillsByPrefix, type ListedSkill, skillGroupLabel } from './groupSkills';
import './GroupedSkillList.css';

interface SkillFolderGroupProps {
  label: string;
  count: number;
  initiallyExpanded?: boolean;
  children: ReactNode;
}

/** The skills of one folder, which unfold on demand. */
export function SkillFolderGroup({ label, count, initiallyExpanded, children }: SkillFolderGroupProps) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(initiallyExpanded ?? false);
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

/** Fills its last row in a grid of two, three, four and six columns. */
const STRETCH = 12;
/** In two columns. */
const STRETCH_HEIGHT = 312;

function inStretches<Skill>(skills: readonly Skill[]): Skill[][] {
  return Array.from({ length: Math.ceil(skills.length / STRETCH) }, (_, at) =>
    skills.slice(at * STRETCH, (at + 1) * STRETCH),
  );
}

interface GroupedSkillListProps<Skill> {
  skills: readonly Skill[];
  /** The class of each grid. */
  gridClassName?: string;
  renderSkill: (skill: Skill) => ReactNode;
}

/** Skills by their folders, those of none first. */
export function GroupedSkillList<Skill extends ListedSkill>({
  skills,
  gridClassName,
  renderSkill,
}: GroupedSkillListProps<Skill>) {
  const { ungrouped, groups } = groupSkillsByPrefix(skills);
  const grid = (shown: readonly Skill[]) => (
    <RowsInSight rows={inStretches(shown)} keyOf={([first]) => first!.id} height={STRETCH_HEIGHT}>
      {(stretch) => (
        <div className={gridClassName}>
          {stretch.map((skill) => (
            <Fragment key={skill.id}>{renderSkill(skill)}</Fragment>
          ))}
        </div>
      )}
    </RowsInSight>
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
