/*
 * Shows the connection to DaVinci Resolve as one ServerRow, with its repairs, its log and its
 * switch. useResolveMcp supplies the status, the diagnosis and the calls, and useResolveWork takes
 * these and adds the busy flag and the question of consent. describeResolveMcp then decides what
 * is said and offered, and this component draws it. Diagnosis, repair, recheck and the switch go
 * through run, while reading the log and cancelling an install do not.
 */
import { useState } from 'react';
import type { ResolveMcpCheck, ResolveMcpDiagnosis } from '../../../bridge';
import { useTranslation } from '../../language';
import { Button, Dialog, ProgressBar, Switch } from '../../widgets';
import { useResolveMcp } from '../useResolveMcp';
import { useResolveWork } from '../useResolveWork';
import { describeResolveMcp } from './describeResolveMcp';
import { Lines, ServerRow } from './ServerRow';

/** DaVinci Resolve: from its installation to a connection that works, and what stands in the way. */
export function ResolveMcpRow() {
  const { t } = useTranslation();
  const resolve = useResolveMcp();
  const { status, diagnosis } = resolve;
  // The consent question and both its answers come from the same hook as install, so the dialog
  // below follows that hook and no state of its own.
  const { isBusy, run, install, asksConsent, refuseConsent, acceptConsent } = useResolveWork(resolve);
  // undefined means closed. An empty array is an open log without lines, so the tests ask whether
  // there is an array and not how long it is.
  const [log, setLog] = useState<string[]>();
  // Worked out anew on each render and stored nowhere, so the sign, the words and the buttons stem
  // from the same status.
  const shown = describeResolveMcp(resolve);
  const name = t('onboarding.step1.resolveMcpName');
  // It tells of a connection that stood, or did not: once that has changed, it would only confuse.
  const isCurrent = diagnosis && (diagnosis.status.state === 'running') === (status.state === 'running');

  // The order here is the order of the buttons. The ids have to match the keys of shown.offers,
  // which decide whether a button appears, and the values of shown.next, which lift one button out
  // of the quiet ones.
  const actions = [
    ['diagnose', 'onboarding.step1.resolveMcpDiagnose', () => run(resolve.diagnose)],
    ['repair', 'onboarding.step1.resolveMcpRepair', () => run(resolve.repair)],
    ['recheck', 'onboarding.step1.recheck', () => run(resolve.refresh)],
    ['install', 'onboarding.step1.resolveMcpInstall', install],
  ] as const;

  // A missing hint is dropped before the join, so no separator is left hanging. The cancel offer
  // stands for an install under way, which is why it also locks the switch. Progress, checks and
  // log may be open together, and their fragment is passed on if at least one of them is there,
  // since ServerRow would draw a box even for an empty one.
  return (
    <>
      <ServerRow
        sign={shown.sign}
        name={name}
        badge={t('settings.mcpManagedBadge')}
        text={
          <p role="status">
            {[shown.stateKey, shown.hintKey].flatMap((key) => (key ? t(key) : [])).join(' · ')}
          </p>
        }
        actions={
          <>
            {shown.offers.log && (
              <Button
                tone="quiet"
                aria-expanded={log !== undefined}
                onClick={async () => setLog(log ? undefined : await resolve.getLogs())}
              >
                {t(log ? 'common.close' : 'onboarding.step1.resolveMcpDetails')}
              </Button>
            )}
            {actions.map(
              ([id, textKey, act]) =>
                shown.offers[id] && (
                  <Button
                    key={id}
                    tone={id === shown.next ? 'plain' : 'quiet'}
                    disabled={isBusy || (id === 'recheck' && resolve.loading)}
                    onClick={act}
                  >
                    {t(textKey)}
                  </Button>
                ),
            )}
            {shown.offers.cancel && <Button onClick={resolve.cancelInstall}>{t('common.cancel')}</Button>}
          </>
        }
        control={
          <Switch
            label={`${t('settings.resolveMcpEnabled')} ${name}`}
            checked={status.enabled}
            disabled={isBusy || shown.offers.cancel}
            onChange={(enabled) => run(() => resolve.setEnabled(enabled))}
          />
        }
        lastWords={shown.lastError}
      >
        {(shown.share !== undefined || isCurrent || log) && (
          <>
            {shown.share !== undefined && <ProgressBar label={t(shown.stateKey)} share={shown.share} />}
            {isCurrent && <Checks diagnosis={diagnosis} />}
            {log && <Lines isPlain>{log.join('\n') || t('onboarding.step1.resolveMcpNoLogs')}</Lines>}
          </>
        )}
      </ServerRow>
      {asksConsent && (
        <Dialog
          title={name}
          onClose={refuseConsent}
          footer={
            <>
              <Button size="large" onClick={refuseConsent}>
                {t('common.cancel')}
              </Button>
              <Button size="large" tone="primary" disabled={isBusy} onClick={acceptConsent}>
                {t('onboarding.step1.resolveMcpConsentAccept')}
              </Button>
            </>
          }
        >
          <p>{t('onboarding.step1.resolveMcpConsentBody')}</p>
        </Dialog>
      )}
    </>
  );
}

/**
 * As a Record over the ids, this fails to compile when the bridge's type gains a check that has no
 * words here.
 */
const CHECK_KEYS: Record<ResolveMcpCheck['id'], string> = {
  managedPackage: 'settings.resolveMcpDiagManagedPackage',
  launcher: 'settings.resolveMcpDiagLauncher',
  python: 'settings.resolveMcpDiagPython',
  mcpConnection: 'settings.resolveMcpDiagMcpConnection',
  resolveProbe: 'settings.resolveMcpDiagResolveProbe',
};

/**
 * The mark is hidden from screen readers, so the words beside it have to carry the result too.
 */
const RESULTS: Record<ResolveMcpCheck['status'], [mark: string, textKey: string]> = {
  pass: ['✓', 'settings.resolveMcpDiagPass'],
  fail: ['✗', 'settings.resolveMcpDiagFail'],
  skipped: ['—', 'settings.resolveMcpDiagSkipped'],
};

/**
 * Appears while the diagnosis still fits the connection. One made while running goes away when the
 * state turns to 'error'; one made at 'error' stays when it turns to 'configured', as neither of
 * these is running.
 */
function Checks({ diagnosis }: { diagnosis: ResolveMcpDiagnosis }) {
  const { t } = useTranslation();
  return (
    <ul className="server__checks" aria-label={t('settings.resolveMcpDiagnosisResults')}>
      {diagnosis.checks.map(({ id, status, detail }) => {
        // A python check that passed gives ✓, the words for python and those for a pass; its
        // detail follows as it came, untranslated.
        const [mark, textKey] = RESULTS[status];
        return (
          <li key={id} data-status={status}>
            <span aria-hidden>{mark}</span>
            <span>
              {t(CHECK_KEYS[id])}: {t(textKey)}
            </span>
            <small>{detail}</small>
          </li>
        );
      })}
    </ul>
  );
}
