/*
 * Shows how the current breakdown is getting on, read straight from the run store, and lets the
 * user cancel it.
 */
import { messageOf } from '../../../../../common/errors';
import { useTranslation } from '../../../../language';
import { useVudeziRunStore } from '../../../../stores';
import { Button, ProgressBar } from '../../../../widgets';

/** The newest words of the model tell enough. */
const SHOWN_LETTERS = 800;

export function RunProgress() {
  const { t } = useTranslation();
  const { progress, progressMessage, streamText, failures, cancel, fail } = useVudeziRunStore();
  // The store counts progress to 100 and the bar wants a share, so 45 becomes 0.45. A stream
  // shorter than SHOWN_LETTERS is shown whole. If cancelling itself is rejected, the reason goes
  // to the store through fail.
  return (
    <section className="vudezi-progress">
      <ProgressBar label={t('vudezi.breakdown')} share={progress / 100} />
      <div>
        <span role="status">{progressMessage}</span>
        <Button
          onClick={() => void cancel().catch((reason) => fail(messageOf(reason, t('vudezi.cancelFailed'))))}
        >
          {t('common.cancel')}
        </Button>
      </div>
      {failures.map((failure) => (
        <small key={failure} role="alert">
          {failure}
        </small>
      ))}
      {streamText && <pre>{streamText.slice(-SHOWN_LETTERS)}</pre>}
    </section>
  );
}
