/*
 * Lists the stages of a run by comparing each one's place with that of the store's current stage.
 * The current step shows the live progress message instead of its fixed name, and failures are
 * listed under batch-analysis whichever step is current.
 */
import { Check } from 'lucide-react';
import { VUDEZI_STAGES } from '../../../common/breakdown';
import { useTranslation } from '../../language';
import { useVudeziRunStore } from '../../stores';
import { Spinner } from '../../widgets';

/** The steps of a run as they come; only the one at work moves, and what fails stands there at once. */
export function VudeziSteps({ withBrief }: { withBrief: boolean }) {
  const { t } = useTranslation();
  const { stage, progressMessage, failures } = useVudeziRunStore();
  const stages = VUDEZI_STAGES.filter((step) => withBrief || step !== 'brief-synthesis');
  // With `now` at 2, steps 0 and 1 are done, 2 is at work and the rest are next. Without a stage
  // it is -1, so every step counts as next.
  const now = stage ? stages.indexOf(stage) : -1;
  return (
    <ol className="breakdown-steps">
      {stages.map((step, index) => {
        const isNow = index === now;
        return (
          <li
            key={step}
            data-state={index < now ? 'done' : isNow ? 'now' : 'next'}
            aria-current={isNow ? 'step' : undefined}
          >
            {index < now ? <Check size={14} /> : isNow ? <Spinner /> : <i />}
            <span>{isNow ? progressMessage : t(`vudezi.stage.${step}`)}</span>
            {step === 'batch-analysis' &&
              failures.map((failure) => (
                <small key={failure} role="alert">
                  {failure}
                </small>
              ))}
          </li>
        );
      })}
    </ol>
  );
}
