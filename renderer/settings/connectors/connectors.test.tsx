// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ipcOk } from '../../../bridge';
import { type AppSettings, mergeChanges } from '../../../common/settings';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { useSettingsStore } from '../../stores';
import { SettingsPanel } from '..';
import { useConnectorsStore } from './useConnectorsStore';

/**
 * Stands in for the settings on disk. The bridge handlers replace it and settings:get reads it, so
 * a reload shows what was really stored.
 */
let file: AppSettings;
let bridge: ReturnType<typeof installTestBridge>;
let page: Awaited<ReturnType<typeof renderForTest>>;

// The bridge has to be in place before loadSettings asks it, and the settings have to be loaded
// before the panel is rendered.
beforeEach(async () => {
  setUiLanguage('en');
  file = { newApi: {}, localAsr: {}, searxng: {}, mcpServers: [], proxyRoutes: [], language: 'en' };
  bridge = installTestBridge({
    'settings:get': () => ipcOk(file),
    'settings:save': ({ settings, base }) => {
      file = mergeChanges(file, base ?? {}, settings);
      return ipcOk(file);
    },
    'connector:saveSettings': ({ connectors }) => {
      file = { ...file, connectors };
      return ipcOk({ saved: true as const });
    },
    'connector:setPlatformEnabled': ({ platform, enabled, connectors }) => {
      file = { ...file, connectors: { ...connectors, [platform]: { ...connectors[platform], enabled } } };
      return ipcOk({ ok: true, status: enabled ? ('connected' as const) : ('disconnected' as const) });
    },
    'connector:listRecentUnauthorized': ipcOk({
      senders: [{ platform: 'telegram' as const, senderId: '13', chatId: '13', seenAt: 0 }],
    }),
  });
  // Both stores live as long as the module, so a draft or a pending switch from one test would
  // show up in the next. The second argument replaces the state instead of merging into it.
  useSettingsStore.setState(useSettingsStore.getInitialState(), true);
  useConnectorsStore.setState(useConnectorsStore.getInitialState(), true);
  await useSettingsStore.getState().loadSettings();
  page = await renderForTest(<SettingsPanel />);
});
afterEach(() => page.close());

const field = (selector: string) =>
  document.querySelector(`article[aria-label="Telegram"] ${selector}`) as HTMLInputElement;
const isOn = () => page.button('Enabled Telegram').getAttribute('aria-checked') === 'true';
const saveLine = () => document.querySelector('.settings-panel__save')?.textContent;
/**
 * Gives the requests of one channel in the order they were sent, so at(-1) is the latest.
 */
const sent = (channel: string) =>
  bridge.asked.filter(([asked]) => asked === channel).map(([, request]) => request);

// Covers a refused save followed by a retry: the draft may be dropped only after the connectors
// were stored.
test('what the connectors did not take stays on the page, and is sent again', async () => {
  await page.type(field('input'), 'token-of-a-bot');
  await page.click(page.button('+ 13'));
  // Another setting changes between typing and saving; the assertions below show that the draft
  // outlives it.
  await act(async () => useSettingsStore.getState().setTheme('light'));
  bridge.answer({ 'connector:saveSettings': { success: false, error: 'disk full' } });
  // Swallows a single console.error; a second one would be printed as usual.
  vi.spyOn(console, 'error').mockReturnValueOnce();
  await page.click(page.button('Save Settings'));
  expect(saveLine()).toMatch(/Save failed.*disk full/);
  expect([field('input').value, field('textarea').value]).toEqual(['token-of-a-bot', '13']);

  bridge.answer({
    'connector:saveSettings': ({ connectors }) => {
      // This time the request reaches the stored settings, so the list in the page comes from
      // there once the draft is gone.
      file = { ...file, connectors };
      return ipcOk({ saved: true as const });
    },
  });
  await page.click(page.button('Save Settings'));
  expect(sent('connector:saveSettings').at(-1)).toMatchObject({
    telegramBotToken: 'token-of-a-bot',
    connectors: { allowlist: { telegram: ['13'] } },
  });
  expect(saveLine()).toMatch('Saved');
  // The secret box is empty because its draft was dropped, while the list shows 13 from the
  // reloaded settings.
  expect([field('input').value, field('textarea').value]).toEqual(['', '13']);
});

test('the switch sends what was typed, and goes back when it cannot be done', async () => {
  await page.click(page.button('Enabled Telegram'));
  expect(document.body.textContent).toContain('Enter Bot Token first');
  // Without a secret the press ends in the page, and nothing is asked of the bridge.
  expect(sent('connector:setPlatformEnabled')).toEqual([]);

  await page.type(field('input'), 'token-of-a-bot');
  // Splitting at commas and line ends gives "13", " 14" and two empty pieces; trimming and
  // filtering leave 13 and 14.
  await page.type(field('textarea'), '13, 14\n\n');
  await page.click(page.button('Enabled Telegram'));
  expect(sent('connector:setPlatformEnabled')).toMatchObject([
    { telegramBotToken: 'token-of-a-bot', connectors: { allowlist: { telegram: ['13', '14'] } } },
  ]);
  expect([isOn(), saveLine()]).toEqual([true, undefined]);

  bridge.answer({ 'connector:setPlatformEnabled': { success: false, error: 'disk full' } });
  // The switch is on now, so this press asks to turn it off. When that is refused, the pending
  // entry is removed and the stored value, still true, shows again.
  await page.click(page.button('Enabled Telegram'));
  expect(isOn()).toBe(true);
  expect(document.body.textContent).toContain('disk full');
});
