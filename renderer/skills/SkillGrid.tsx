import { Fragment, type ReactNode } from 'react';
import { joinClassNames, RowsInSight } from '../widgets';
import './SkillGrid.css';

/** Fills its last row in a grid of two, three, four and six columns. */
const STRETCH = 12;
/** In two columns. */
const STRETCH_HEIGHT = 660;

interface SkillGridProps<Skill> {
  skills: readonly Skill[];
  className?: string;
  children: (skill: Skill) => ReactNode;
}

/** Cards of skills, of which only those in sight are drawn. */
export function SkillGrid<Skill extends { id: string }>({
  skills,
  className,
  children,
}: SkillGridProps<Skill>) {
  const stretches = Array.from({ length: Math.ceil(skills.length / STRETCH) }, (_, at) =>
    skills.slice(at * STRETCH, (at + 1) * STRETCH),
  );
  return (
    <RowsInSight rows={stretches} keyOf={([first]) => first!.id} height={STRETCH_HEIGHT}>
      {(stretch) => (
        <div className={joinClassNames('skill-grid', className)}>
          {stretch.map((skill) => (
            <Fragment key={skill.id}>{children(skill)}</Fragment>
          ))}
        </div>
      )}
    </RowsInSight>
  );
}
