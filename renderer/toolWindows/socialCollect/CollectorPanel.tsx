/*
 * Shows the form in which the user says what to collect, headed by a notice on whether the
 * platform can be used at present. The tabs of `COLLECT_TABS` decide which fields appear; what is
 * typed goes into the platform's store and is read from there again. Submitting calls the store's
 * `collect`, and its progress takes the place of the button until it ends. `Readiness` asks the
 * store to check on mounting and again when the window regains focus, and the `ready` it obtains
 * is what unlocks the form.
 */
import { useEffect } from 'react';
import { useNavigate } from 'react-router';
import type { SocialPlatform } from '../../../common/collectors';
import { useTranslation } from '../../language';
import { Pills } from '../../panels';
import { Button, FieldError, Input, Notice, TextArea } from '../../widgets';
import { ToolProgress } from '../frame';
import { estimateProgressPercent, formatCollectProgress } from './collectProgress';
import { COLLECT_STORES } from './collectStores';
import { COLLECT_TABS } from './collectTabs';

/** What is to be collected, and the press that finds it. */
export function CollectorPanel({ platform }: { platform: SocialPlatform }) {
  const { t } = useTranslation();
  const store = COLLECT_STORES[platform]();
  const { status, activeTab, inputs, ready, items, progress, error } = store;
  const tabs = COLLECT_TABS[platform];
  // Falls back to the first tab when the stored id matches none, so each platform needs at least
  // one tab.
  const tab = tabs.find(({ id }) => id === activeTab) ?? tabs[0]!;
  const isBusy = ['collecting', 'downloading', 'picking-directory'].includes(status);
  // Checked only where links are the single way to collect. With several tabs an empty field may
  // be right: Douyin's `user-collects` asks for nothing typed.
  const lacksLinks = tabs.length === 1 && !inputs.links.trim();
  const canCollect = ready && !isBusy && !lacksLinks;
  // Undefined while no estimate is possible, for example when `total` is 0.
  const share = progress ? estimateProgressPercent(progress) : undefined;

  return (
    <form
      className="collector"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        // Asked again here because `requestSubmit` from the text area arrives even when the button
        // is disabled.
        if (canCollect) void store.collect();
      }}
    >
      <Readiness platform={platform} />
      {tabs.length > 1 && (
        <Pills
          label={t('socialCollect.what')}
          value={tab.id}
          options={tabs.map(({ id, labelKey }) => ({ value: id, label: t(labelKey), disabled: isBusy }))}
          onChange={store.setActiveTab}
        />
      )}
      {tab.fields.map(({ input, placeholderKey, hasLines }) => {
        // Shared by both kinds of field, so that they are locked together while the store is busy.
        const field = {
          'aria-label': t(placeholderKey),
          placeholder: t(placeholderKey),
          spellCheck: false,
          value: inputs[input],
          disabled: isBusy,
        };
        return hasLines ? (
          <TextArea
            key={input}
            {...field}
            rows={4}
            onChange={({ target }) => store.setInput(input, target.value)}
            onKeyDown={(event) => {
              // Plain Enter has to remain a line break in the text area; Ctrl or Cmd with Enter
              // submits.
              if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
              event.preventDefault();
              // `requestSubmit` fires the submit event and so passes through the check in
              // `onSubmit`, which `submit()` would skip.
              event.currentTarget.form?.requestSubmit();
            }}
          />
        ) : (
          <Input key={input} {...field} onChange={({ target }) => store.setInput(input, target.value)} />
        );
      })}
      {tab.hintKey && <p className="tl-field__hint">{t(tab.hintKey)}</p>}
      {status === 'collecting' ? (
        <ToolProgress label={t('socialCollect.collecting')} share={share && share / 100}>
          {progress ? formatCollectProgress(progress) : t('socialCollect.collecting')}
        </ToolProgress>
      ) : (
        <Button
          type="submit"
          size="large"
          tone={ready && items.length === 0 ? 'primary' : 'plain'}
          disabled={!canCollect}
        >
          {t('socialCollect.collectList')}
        </Button>
      )}
      <FieldError>{error}</FieldError>
    </form>
  );
}

/** What is missing before anything can be collected; for links that leave the machine, to whom they go. */
function Readiness({ platform }: { platform: SocialPlatform }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { ready, readyMessage, needsSignIn, isChecking, status, checkReady } = COLLECT_STORES[platform]();
  const isIdle = status !== 'collecting' && status !== 'downloading';

  // `void` keeps the promise from being returned, since React takes an effect's return value for
  // its cleanup. `checkReady` is created once per store, so this runs on mounting and not on each
  // state change.
  useEffect(() => void checkReady(), [checkReady]);
  // The user has signed in elsewhere, or brought the extension into his browser, and comes back.
  useEffect(() => {
    // It listens only while something is missing and neither collecting nor downloading is under
    // way. The cleanup removes the listener as soon as that changes.
    if (ready || !isIdle) return;
    const look = () => void checkReady();
    window.addEventListener('focus', look);
    return () => window.removeEventListener('focus', look);
  }, [ready, isIdle, checkReady]);

  // Only for a check with nothing to show yet. Later checks leave the previous message standing,
  // so it does not flicker on each focus.
  if (isChecking && !readyMessage && !ready) {
    return <p className="tl-field__hint">{t('socialCollect.checking')}</p>;
  }
  if (!readyMessage) return null;
  if (ready) return <Notice>{readyMessage}</Notice>;
  // The way to the settings is left out for `channels` and where only the sign-in is missing;
  // checking again is offered in both cases.
  return (
    <>
      <Notice tone="warning">{readyMessage}</Notice>
      <div className="collector__ready">
        {platform !== 'channels' && !needsSignIn && (
          <Button
            tone="primary"
            onClick={() => navigate('/settings', { state: { section: 'mcp', openBrowserTutorial: true } })}
          >
            {t('socialCollect.openSettings')}
          </Button>
        )}
        <Button tone="quiet" disabled={isChecking} onClick={() => void checkReady()}>
          {t(isChecking ? 'socialCollect.checking' : 'socialCollect.checkAgain')}
        </Button>
      </div>
    </>
  );
}
