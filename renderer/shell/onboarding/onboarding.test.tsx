// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ipcOk } from '../../../bridge';
import type { AppSettings } from '../../../common/settings';
import { installTestBridge } from '../../installTestBridge';
import { renderForTest } from '../../renderForTest';
import { useSettingsStore } from '../../stores';
import { useToastStore } from '../../widgets';
import { measureTourTarget, placeTourPanel } from './homeTour';
import { OnboardingModal } from './OnboardingModal';

const BUNDLED = { available: true, bundled: true, version: '1.0.0' };
const MISSING = { available: false, bundled: false };

/**
 * Made anew for each test, so answers given in one test do not reach the next.
 */
let bridge: ReturnType<typeof installTestBridge>;
let page: Awaited<ReturnType<typeof renderForTest>> | undefined;

async function open() {
  page = await renderForTest(<OnboardingModal onComplete={() => {}} onOpenBrowserTutorial={() => {}} />);
  return page;
}

// The settings are in the store before the dialog mounts, since `useSpeechModel` takes the folder
// of the model from there.
beforeEach(async () => {
  const settings = { language: 'en', localAsr: { modelPath: '/models' } } as AppSettings;
  bridge = installTestBridge({
    'settings:get': ipcOk(settings),
    'dependency:check': ipcOk({ zeravurarus: BUNDLED, ffmpeg: MISSING }),
    'asr:checkEngine': ipcOk({ ready: false, isMissing: true }),
  });
  await useSettingsStore.getState().loadSettings();
});
// The geometry tests open no page. Without the reset they would close the last one a second time.
afterEach(async () => {
  await page?.close();
  page = undefined;
});

/**
 * The texts inside a row run together without spaces, name first, as in `FFmpegAvailable`. A row
 * that is not there gives an empty string, so the comparison fails and not the lookup.
 */
const row = (name: string) => document.querySelector(`[aria-label="${name}"]`)?.textContent ?? '';
const notices = () => useToastStore.getState().toasts.map(({ message }) => message);
const title = () => document.querySelector<HTMLElement>('.onboarding-step-title')!;

test('FFmpeg is installed from its row, and a failure says why', async () => {
  const { button, click } = await open();
  expect([row('ZeravUrarus'), row('FFmpeg')]).toEqual([
    'ZeravUrarusBundled v1.0.0',
    expect.stringMatching(/Not found/),
  ]);
  // The call succeeds, but the installation it reports on does not. The notice has to take its
  // reason from the inner answer.
  bridge.answer({ 'dependency:install': ipcOk({ success: false, error: 'no network' }) });
  await click(button('Install'));
  expect(notices()).toContain('FFmpeg Install failed, please install manually: no network');

  // The answer is held back until `finish` is called, so that progress can arrive while the
  // installation is still running.
  let finish = () => {};
  bridge.answer({
    'dependency:install': () =>
      new Promise((resolve) => {
        finish = () => resolve(ipcOk({ success: true }));
      }),
  });
  await click(button('Install'));
  await act(async () =>
    bridge.send('dependency:installProgress', { tool: 'ffmpeg', phase: 'downloading', message: '正在下载' }),
  );
  expect(row('FFmpeg')).toContain('📦 正在下载');
  // Answered anew before the installation ends, because `installFfmpeg` looks for the programs
  // again right after it.
  bridge.answer({
    'dependency:check': ipcOk({ zeravurarus: BUNDLED, ffmpeg: { ...MISSING, available: true } }),
  });
  await act(async () => finish());
  expect(row('FFmpeg')).toBe('FFmpegAvailable');
  expect(notices().at(-1)).toMatch(/^FFmpeg Installed \(\d+\.\ds\)$/);
  // The subscription to the progress must end with the installation.
  expect(bridge.listening('dependency:installProgress')).toBe(0);
});

test('checks that fail show what is missing', async () => {
  bridge.answer({ 'dependency:check': { success: false, error: 'broken' } });
  await open();
  expect(row('FFmpeg')).toContain('Not found');
  expect(row('Browser Control')).toContain('Not connected');
});

test('the way to the browser needs both its ends', async () => {
  // At first the tool server is connected and the browser is not linked, which must not count as
  // connected.
  const server = { name: 'browser-control', transport: 'sse', command: '', args: '' } as const;
  const status = { isRunning: true, port: 1, restartCount: 0, maxRestarts: 3, url: '' };
  bridge.answer({
    'mcp:list': ipcOk([{ config: server, status: 'connected' as const, tools: [] }]),
    'mcp:getBrowserStatus': ipcOk({ ...status, isBrowserLinked: false }),
  });
  const { click, button } = await open();
  expect(row('Browser Control')).toContain('Not connected');
  // Only the link changes; the list of servers is still answered as before.
  bridge.answer({ 'mcp:getBrowserStatus': ipcOk({ ...status, isBrowserLinked: true }) });
  await click(button('Re-check Browser Control'));
  expect(row('Browser Control')).toBe('Browser ControlConnected');
});

test('five quick clicks on the title play a machine without anything', async () => {
  vi.useFakeTimers();
  const { click } = await open();
  // Each number is the pause before a click. Four quick clicks are followed by 2001 ms, one more
  // than the window allows, so the count begins again with the fifth click. The loop ends at four
  // of the new series, and the click after it is the one that counts.
  for (const pause of [0, 0, 0, 0, 2001, 0, 0, 0]) {
    vi.advanceTimersByTime(pause);
    await click(title());
  }
  expect(row('ZeravUrarus')).toContain('Bundled');
  await click(title());
  expect(row('ZeravUrarus')).toContain('Not found');
  vi.useRealTimers();
});

test('a download of unknown size counts megabytes', async () => {
  await open();
  // With `inMegabytes` the 150 is an amount and not a percentage, so it may exceed 100.
  const progress = { downloadId: 'd', phase: 'downloading', progress: 150, inMegabytes: true } as const;
  await act(async () => bridge.send('asr:downloadProgress', progress));
  expect(row('Local speech model')).toContain('Downloading 150 MB');
});

test('a spot lies around all elements of its group that are there', () => {
  document.body.innerHTML = '<i class="a"></i><i class="b"></i>';
  const place = (selector: string, left: number) => {
    const element = document.querySelector(selector) as HTMLElement;
    // There is no real layout in this environment, so each element is given its box: 50 wide, 10
    // high and 20 from the top.
    element.getBoundingClientRect = () => new DOMRect(left, 20, 50, 10);
  };
  place('.a', 0);
  place('.b', 100);
  // The boxes reach from 0 to 150 across and from 20 to 30 down. The margin of 10 on each side
  // makes that -10 to 160 and 10 to 40. A selector without a match adds no box.
  expect(measureTourTarget(['.a', '.b', '.missing'])).toEqual({ top: 10, left: -10, width: 170, height: 30 });
  expect(measureTourTarget(['.missing'])).toBeUndefined();
});

const PANEL = { width: 400, height: 200 };
const WINDOW = { width: 1000, height: 700 };
// First case: 300 + (500 - 400) / 2 = 350, and 0 + 40 + 12 = 52. Second: 662 below would end at
// 862, past 684, so it goes to 400 - 200 - 12 = 188. Third: 755 and 912 are drawn back to 584 and
// 484, which leaves 16 to the edges; there is no room above either. Last: half of the free 600 and
// 500.
test.each([
  [
    'under the widest spot',
    [
      { left: 0, top: 0, width: 50, height: 40 },
      { left: 300, top: 0, width: 500, height: 40 },
    ],
    [350, 52],
  ],
  ['above it, without room below', [{ left: 300, top: 400, width: 500, height: 250 }], [350, 188]],
  ['inside the window', [{ left: 900, top: 0, width: 110, height: 900 }], [584, 484]],
  ['in the middle without a spot', [], [300, 250]],
])('the panel of the tour stands %s', (_, spots, [left, top]) => {
  expect(placeTourPanel(spots, PANEL, WINDOW)).toEqual({ left, top });
});
