/*
 * Shows the connection to DaVinci Resolve as one card with the actions that fit its state.
 * `useResolveMcp` supplies the status and the calls, `describeResolveMcp` turns them into a sign,
 * a text and the offers, and `useResolveWork` adds the busy flag and the question of consent.
 * While that question is open, `ConsentPanel` is handed to the card, and an effect brings the
 * focus back once it is answered.
 */
import { Dialog as Radix } from 'radix-ui';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from '../../language';
import { describeResolveMcp, useResolveMcp, useResolveWork } from '../../settings';
import { Button } from '../../widgets';
import { EnvironmentCard, type Sign } from './EnvironmentCard';
import { panelProps } from './OnboardingHeader';

/**
 * `off` and `connected` share the sign `ready`, so it is the state text that tells them apart. The
 * keys come from the return type, so a new sign does not compile until it has an entry here.
 */
const SIGNS: Record<ReturnType<typeof describeResolveMcp>['sign'], Sign> = {
  connected: 'ready',
  connecting: 'busy',
  failed: 'broken',
  off: 'ready',
  absent: 'absent',
};

/** DaVinci Resolve, and the way to connect it. */
export function ResolveMcpCard() {
  const { t } = useTranslation();
  const text = (key: string) => t(`onboarding.step1.${key}`);
  const resolve = useResolveMcp();
  const { loading } = resolve;
  const { state } = resolve.status;
  const { isBusy, run, install, asksConsent, refuseConsent, acceptConsent } = useResolveWork(resolve);
  // `undefined` is a closed log. An empty array is an open one without lines: joined it gives an
  // empty string, and the placeholder text is shown.
  const [log, setLog] = useState<string[]>();
  const card = useRef<HTMLLIElement>(null);
  const shown = describeResolveMcp(resolve);
  const { offers } = shown;
  const name = text('resolveMcpName');

  // The question has taken the place of the button that opened it. With an answer, it is again Enter that leads on.
  useEffect(() => {
    if (!asksConsent) return;
    // The cleanup runs after React has removed the panel, so the search sees the card's buttons as
    // they are after the answer. If all of them are disabled, the first control of the step gets
    // the focus.
    return () => {
      const button = card.current?.querySelector<HTMLElement>('button:enabled');
      (button ?? document.querySelector<HTMLElement>('.onboarding-modal [data-first]'))?.focus();
    };
  }, [asksConsent]);

  async function toggleLog() {
    const lines = await resolve.getLogs();
    // Decided by the state after the wait, not at the press: two presses before the first answer
    // open the log and close it again.
    setLog((before) => (before ? undefined : lines));
  }

  // Buttons made here are disabled together while work is running. Cancelling and the log are
  // built separately, so they can still be used meanwhile.
  const button = (textKey: string, act: () => unknown, tone?: 'quiet') => (
    <Button tone={tone} disabled={isBusy} onClick={act}>
      {text(textKey)}
    </Button>
  );

  // A last error takes the place of the state text. The share is compared with `undefined` because
  // 0 is a valid share, at which the progress must already show.
  return (
    <EnvironmentCard
      ref={card}
      name={name}
      sign={loading ? 'busy' : SIGNS[shown.sign]}
      state={shown.lastError ?? t(shown.stateKey)}
      hint={shown.sign === 'absent' || shown.sign === 'failed' ? text('resolveMcpDesc') : undefined}
      work={shown.share === undefined ? undefined : { label: t(shown.stateKey), share: shown.share }}
      question={
        asksConsent ? (
          <ConsentPanel name={name} onCancel={refuseConsent} onAccept={acceptConsent} />
        ) : undefined
      }
      action={
        <>
          {offers.install && !loading && button('resolveMcpInstall', install)}
          {offers.cancel && <Button onClick={resolve.cancelInstall}>{t('common.cancel')}</Button>}
          {state === 'configured' && button('resolveMcpStart', () => run(resolve.start))}
          {state === 'running' && button('resolveMcpStop', () => run(resolve.stop))}
        </>
      }
      onRecheck={isBusy || loading || offers.cancel ? undefined : resolve.refresh}
    >
      {(offers.repair || offers.diagnose || offers.log) && (
        <div className="dependency-card__more">
          {offers.repair && button('resolveMcpRepair', () => run(resolve.repair), hasFailed(state))}
          {offers.diagnose && button('resolveMcpDiagnose', () => run(resolve.diagnose), 'quiet')}
          {offers.log && (
            <Button tone="quiet" aria-expanded={log !== undefined} onClick={toggleLog}>
              {text('resolveMcpDetails')}
            </Button>
          )}
        </div>
      )}
      {log && offers.log && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a box that scrolls must be reached by keyboard
        <pre className="dependency-card__log" tabIndex={0}>
          {log.join('\n') || text('resolveMcpNoLogs')}
        </pre>
      )}
    </EnvironmentCard>
  );
}

/** Only where it leads on does it look like a button. */
const hasFailed = (state: string) => (state === 'error' ? undefined : 'quiet');

/** The one question of the first step. While it is open, nothing else can be answered. */
function ConsentPanel(props: { name: string; onCancel: () => void; onAccept: () => void }) {
  const { t } = useTranslation();
  // A dialog of its own, rendered inside the card as it has no portal. Radix gives Escape to the
  // topmost layer, so it refuses the consent here and leaves the introduction open.
  return (
    <Radix.Root open onOpenChange={(open) => !open && props.onCancel()}>
      <Radix.Content className="consent-panel" {...panelProps}>
        <Radix.Title className="tl-visually-hidden">{props.name}</Radix.Title>
        <p>{t('onboarding.step1.resolveMcpConsentBody')}</p>
        <footer>
          <Button size="large" onClick={props.onCancel}>
            {t('common.cancel')}
          </Button>
          <Button size="large" tone="primary" data-first onClick={props.onAccept}>
            {t('onboarding.step1.resolveMcpConsentAccept')}
          </Button>
        </footer>
      </Radix.Content>
    </Radix.Root>
  );
}
