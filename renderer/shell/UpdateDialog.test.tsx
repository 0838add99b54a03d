// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ipcFail, ipcOk } from '../../bridge';
import { installTestBridge } from '../installTestBridge';
import { setUiLanguage } from '../language';
import { renderForTest } from '../renderForTest';
import { useProjectStore } from '../stores';
import { UpdateDialog } from './UpdateDialog';

const release = { version: '0.13.0', releaseNotes: '', releaseDate: '' };
let bridge: ReturnType<typeof installTestBridge>;
let shown: Awaited<ReturnType<typeof renderForTest>>;

// The order matters: the clock is faked and the store and bridge are filled before the dialog is
// drawn, so that its first render and any timer it starts already meet them.
beforeEach(async () => {
  vi.useFakeTimers();
  setUiLanguage('en');
  useProjectStore.setState({ updatePolicy: 'recommend', latestVersion: '0.13.0', feedUrl: 'https://feed' });
  bridge = installTestBridge({ 'updater:download': ipcOk({ started: true }) });
  shown = await renderForTest(<UpdateDialog />);
});
// The dialog is closed while the clock is still fake, so its cleanup meets the same timers it
// started with.
afterEach(async () => {
  await shown.close();
  vi.useRealTimers();
});

test('what was downloaded is made ready, and can then be installed', async () => {
  await shown.click(shown.button('Update Now'));
  // The answer to the download call says only that it started; the button stays locked until the
  // event below.
  expect(shown.button('Preparing to install…').disabled).toBe(true);
  await act(async () => bridge.send('updater:event', { event: 'install-ready', payload: release }));
  expect(shown.button('Restart & Install').disabled).toBe(false);
});

// No event is sent here: the dialog has to reach the ready state by the passing of one second
// alone.
test('a package that was ready before the dialog opened can be installed as well', async () => {
  await shown.click(shown.button('Update Now'));
  await act(async () => vi.advanceTimersByTime(1000));
  expect(shown.button('Restart & Install').disabled).toBe(false);
});

test('after a failure the download can be tried again, or made by hand', async () => {
  // This replaces the successful answer from the setup, before the click that asks for it.
  bridge.answer({ 'updater:download': ipcFail('No update available from feed') });
  await shown.click(shown.button('Update Now'));
  expect(document.body.textContent).toContain('No update available from feed');
  expect([shown.button('Update Now').disabled, shown.button('Manual Download').disabled]).toEqual([
    false,
    false,
  ]);
});
