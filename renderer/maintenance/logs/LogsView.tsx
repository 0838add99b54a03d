/*
 * Puts together the switch for recording, the two clean-up cards and the list of logs. Both cards
 * report to the same `result` state here, so one line tells of whichever clean-up succeeded last.
 * The switch, the cards and the list otherwise share their state through the memory store.
 */
import { useEffect, useRef, useState } from 'react';
import type { SpanCleanupResult } from '../../../bridge';
import { useTranslation } from '../../language';
import { formatFileSize, useMemoryStore } from '../../stores';
import { CloseIcon, IconButton, Notice, Switch } from '../../widgets';
import { AgeCleanup } from './AgeCleanup';
import { BrowseLogs } from './BrowseLogs';
import { ProjectCleanup } from './ProjectCleanup';
import './LogsView.css';

/** What was recorded of the agents' calls: whether it is, what may go of it, and the records themselves. */
export function LogsView({ showsCleanup }: { showsCleanup: boolean }) {
  const { t } = useTranslation();
  const [result, setResult] = useState<SpanCleanupResult>();
  const cleanup = useRef<HTMLDivElement>(null);
  // Runs after the first draw, when the ref is filled, and again only when the flag changes.
  // Drawing anew for other reasons, such as a new result, therefore doesn't move the page.
  useEffect(() => {
    if (showsCleanup) cleanup.current?.scrollIntoView({ behavior: 'smooth', block: 'start' });
  }, [showsCleanup]);

  return (
    <div className="logs">
      <section className="logs-card tl-card" aria-label={t('settings.memory.spans.title')}>
        <p>{t('settings.memory.spans.overview.description')}</p>
        <p>{t('settings.memory.spans.overview.statsDeferred')}</p>
        <Recording />
      </section>
      {result && <ResultLine result={result} onClose={() => setResult(undefined)} />}
      <div ref={cleanup} className="logs-cleanups">
        <AgeCleanup onCleaned={setResult} />
        <ProjectCleanup onCleaned={setResult} />
      </div>
      <BrowseLogs />
    </div>
  );
}

/** Whether calls are recorded. Unknown until the settings have answered. */
function Recording() {
  const { t } = useTranslation();
  // Null means not yet known, which is different from false: nothing is drawn then, rather than a
  // switch that claims recording is off.
  const { observabilityEnabled: isOn } = useMemoryStore();
  const { loadSpansObservabilityStatus, setObservabilityEnabled } = useMemoryStore();
  const [isChanging, setChanging] = useState(false);
  const [problem, setProblem] = useState('');
  useEffect(() => void loadSpansObservabilityStatus(), [loadSpansObservabilityStatus]);
  const text = (key: string) => t(`settings.memory.spans.overview.${key}`);

  // The switch shows the store's value, not a local guess, and is disabled until the change has
  // been settled.
  async function change(enabled: boolean): Promise<void> {
    setChanging(true);
    setProblem('');
    // After a failure the status is loaded again, so that the switch shows what the settings
    // really hold. Returning that promise makes the `await` cover the reload too; the switch is
    // freed only afterwards.
    await setObservabilityEnabled(enabled).catch((failure: Error) => {
      setProblem(failure.message);
      return loadSpansObservabilityStatus();
    });
    setChanging(false);
  }

  // Must stay below the hooks, which React needs to be called in the same order on each draw.
  if (isOn === null) return null;
  return (
    <div className="logs-recording">
      <div>
        <b>{text('observabilityToggleLabel')}</b>
        <p>
          {text(isOn ? 'observabilityOn' : 'observabilityOff')} {text('observabilityRestartHint')}
        </p>
        {problem && (
          <p className="logs-problem" role="alert">
            {problem}
          </p>
        )}
      </div>
      <Switch
        checked={isOn}
        onChange={(enabled) => void change(enabled)}
        label={text('observabilityToggleLabel')}
        disabled={isChanging}
      />
    </div>
  );
}

/** What the last clean-up has brought, until it is dismissed. */
function ResultLine({ result, onClose }: { result: SpanCleanupResult; onClose: () => void }) {
  const { t, language } = useTranslation();
  // With nothing deleted the other figures are left out altogether. A size of 0 isn't shown as a
  // number: 1,200 deleted with `reclaimedBytes` 4096 and `reclaimedFileBytes` 0 gives the
  // formatted content size, but the `fileSizePending` text for the file.
  const { deleted, remainingCount, reclaimedBytes, reclaimedFileBytes } = result;
  const text = (key: string, values?: Record<string, string>) =>
    t(`settings.memory.spans.timeCleanup.${key}`, values);
  return (
    <div className="logs-result" role="status">
      <Notice tone="success">
        <span>
          {deleted === 0
            ? text('resultEmpty')
            : text('resultVerified', {
                deleted: deleted.toLocaleString(language),
                remaining: remainingCount.toLocaleString(language),
                contentSize: reclaimedBytes > 0 ? formatFileSize(reclaimedBytes) : text('contentSizeUnknown'),
                fileSize:
                  reclaimedFileBytes > 0 ? formatFileSize(reclaimedFileBytes) : text('fileSizePending'),
              })}
        </span>
        <IconButton label={t('settings.memory.spans.closeResult')} onClick={onClose}>
          <CloseIcon />
        </IconButton>
      </Notice>
    </div>
  );
}
