/*
 * Draws a row with one dot per step and a line before each dot but the first. A dot and the line
 * leading to it are marked once `step` reaches its number, so step 2 of 4 marks two dots and one
 * line. Assistive technology skips it.
 */
import { Fragment } from 'react';
import { joinClassNames } from '../../widgets';
import './WizardProgress.css';

/** A dot for each step, filled up to the current one. */
export function WizardProgress({ step, total }: { step: number; total: number }) {
  return (
    <span className="create-project-wizard__progress" aria-hidden>
      {Array.from({ length: total }, (_, at) => at + 1).map((dot) => (
        <Fragment key={dot}>
          {dot > 1 && (
            <span
              className={joinClassNames(
                'create-project-wizard__progress-line',
                step >= dot && 'create-project-wizard__progress-line--filled',
              )}
            />
          )}
          <span
            className={joinClassNames(
              'create-project-wizard__progress-dot',
              step >= dot && 'create-project-wizard__progress-dot--active',
            )}
          />
        </Fragment>
      ))}
    </span>
  );
}
