// @vitest-environment happy-dom
import { act, useState } from 'react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ipcOk } from '../../bridge';
import type { AppSettings } from '../../common/settings';
import { installTestBridge } from '../installTestBridge';
import { setUiLanguage } from '../language';
import { renderForTest } from '../renderForTest';
import { LocalAsrSection } from './sections/LocalAsrSection';

let bridge: ReturnType<typeof installTestBridge>;
let page: Awaited<ReturnType<typeof renderForTest>>;
/**
 * What the section has saved so far, copied here at each render of `Section`.
 */
let settings: AppSettings;

/**
 * Plays the parent that owns the settings, so that changes made by the section come back to it as
 * props.
 */
function Section({ modelPath }: { modelPath: string }) {
  const [localSettings, setLocalSettings] = useState({ localAsr: { modelPath } } as AppSettings);
  settings = localSettings;
  return <LocalAsrSection localSettings={localSettings} setLocalSettings={setLocalSettings} />;
}

/** "/m" holds no model, "/half" a broken one, anything else a good one. */
beforeEach(async () => {
  setUiLanguage('en');
  bridge = installTestBridge({
    'asr:checkEngine': ({ modelPath }) => {
      // `isMissing` sets an empty folder apart from a broken model: the section then says that the
      // model is not here yet instead of showing the error.
      if (modelPath === '/m') return ipcOk({ ready: false, error: 'ENOENT', isMissing: true });
      return ipcOk(modelPath === '/half' ? { ready: false, error: 'incomplete' } : { ready: true });
    },
    'asr:cancelDownload': ipcOk({ success: true }),
  });
  page = await renderForTest(<Section modelPath="/m" />);
});
afterEach(() => page.close());

const status = () => document.querySelector('[role=status]')?.textContent;
const toggle = () => page.button('Use local speech recognition');
/**
 * Sends one progress message, by default 42 of download "a"; the argument is spread last and
 * overrides single fields. `act` lets the section render before the test goes on.
 */
const tell = (progress: object) =>
  act(async () =>
    bridge.send('asr:downloadProgress', {
      downloadId: 'a',
      phase: 'downloading',
      progress: 42,
      ...progress,
    }),
  );

test('a folder is looked into as it is typed, and only the last answer counts', async () => {
  expect(status()).toContain('The model is not here yet');
  expect(toggle().disabled).toBe(true);
  let answerLate = () => {};
  // "/half" is held back until `answerLate` is called while "/good" answers at once, so the two
  // answers arrive in the reverse order of their questions.
  bridge.answer({
    'asr:checkEngine': async ({ modelPath }) => {
      if (modelPath === '/half') await new Promise<void>((resolve) => (answerLate = resolve));
      return ipcOk(modelPath === '/half' ? { ready: false, error: 'incomplete' } : { ready: true });
    },
  });
  const field = document.querySelector('input')!;
  await page.type(field, '/half');
  await page.type(field, '/good');
  expect(status()).toContain('Ready');
  // The outdated "incomplete" arrives now and must not replace "Ready".
  await act(async () => answerLate());
  expect(status()).toContain('Ready');
  // There is no `enabled` yet: finding a good model does not switch recognition on, only the
  // toggle does.
  expect(settings.localAsr).toEqual({ modelPath: '/good', modelDownloaded: true });
  await page.click(toggle());
  expect(settings.localAsr.enabled).toBe(true);
});

test('a download shows how far it is, can be cancelled, and ends with a model', async () => {
  // Filled in when a download starts; its promise stays open until the test ends it with an error.
  let fail = (_: string) => {};
  bridge.answer({
    'asr:downloadModel': () =>
      new Promise((resolve) => {
        fail = (error) => resolve({ success: false, error });
      }),
  });
  await page.click(page.button('Download model'));
  // Cancelling needs the id of the download, which the first progress message brings.
  expect(page.button('Cancel download').disabled).toBe(true);
  await tell({});
  expect(status()).toBe('Downloading 42%');
  // A message with another id must be passed over: the cancel request below still names "a".
  await tell({ downloadId: 'of another window', progress: 99 });
  // With `inMegabytes` the number is an amount, not a percentage.
  await tell({ progress: 43, inMegabytes: true });
  expect(status()).toBe('Downloading 43 MB');
  await page.click(page.button('Cancel download'));
  expect(bridge.asked.at(-1)).toEqual(['asr:cancelDownload', { downloadId: 'a' }]);
  // After a cancel, the resulting failure reads as cancelled, whatever its text. The next download
  // fails without one and shows its own error, so the earlier cancel must not linger.
  await act(async () => fail('aborted'));
  expect(status()).toBe('Download cancelled');

  await page.click(page.button('Download model'));
  await act(async () => fail('HTTP 404'));
  expect(status()).toBe('HTTP 404');
  await page.click(page.button('Download model'));
  await tell({ phase: 'extracting' });
  expect(status()).toBe('Unpacking the model...');
  // Set before the completion is told, because the section then looks into the folder again, and
  // "/m" would still count as missing.
  bridge.answer({ 'asr:checkEngine': ipcOk({ ready: true }) });
  await tell({ phase: 'complete' });
  expect(status()).toContain('Ready');
  expect(settings.localAsr.modelDownloaded).toBe(true);
});

test('a folder named during a download is ready only with a model of its own', async () => {
  // This request never ends, so only the progress messages move the section along.
  bridge.answer({ 'asr:downloadModel': () => new Promise(() => {}) });
  await page.click(page.button('Download model'));
  await tell({});
  // The folder changes while the download runs. Its completion must lead to a check of "/half",
  // which is broken, and not be taken as proof that a model is there.
  await page.type(document.querySelector('input')!, '/half');
  await tell({ phase: 'complete' });
  expect(status()).toBe('incomplete');
});
