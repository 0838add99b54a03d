// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { ipcOk } from '../../bridge';
import { type AppSettings, mergeChanges } from '../../common/settings';
import { installTestBridge } from '../installTestBridge';
import { setUiLanguage } from '../language';
import { renderForTest } from '../renderForTest';
import { useSettingsStore } from '../stores';
import { SettingsPanel } from '.';

/**
 * No theme and no agentConfigs here, so either one turning up in a save counts as a change. The
 * two routes let a test remove one and look at the other.
 */
const stored: AppSettings = {
  newApi: { baseUrl: 'https://gateway.test', apiKey: '__KEYCHAIN__' },
  localAsr: {},
  searxng: {},
  mcpServers: [],
  proxyRoutes: [
    { endpoint: '/a', provider: 'p', baseUrl: '', apiKey: '', model: '', enabled: true },
    { endpoint: '/b', provider: 'p', baseUrl: '', apiKey: '', model: '', enabled: true },
  ],
  language: 'en',
};
const showOnboarding = vi.fn();
let bridge: ReturnType<typeof installTestBridge>;
/**
 * One test closes this page and assigns another, so afterEach closes whichever was rendered last.
 */
let page: Awaited<ReturnType<typeof renderForTest>>;

// The order matters: the bridge has to answer 'settings:get' before loadSettings asks, and the
// settings are loaded before the panel mounts.
beforeEach(async () => {
  setUiLanguage('en');
  bridge = installTestBridge({ 'settings:get': ipcOk(stored) });
  // The second argument replaces the whole state instead of merging, so nothing set by an earlier
  // test survives.
  useSettingsStore.setState(useSettingsStore.getInitialState(), true);
  await useSettingsStore.getState().loadSettings();
  // The mock is shared by all tests here, and the last ones count its calls from 0.
  showOnboarding.mockClear();
  page = await renderForTest(<SettingsPanel onShowOnboarding={showOnboarding} />, '/settings');
});
afterEach(() => page.close());

/**
 * Matches the whole aria-label in English, which is why the language is set before each test.
 * Throwing names the missing field, where a null would fail later and less clearly.
 */
function input(label: string): HTMLInputElement {
  const found = document.querySelector<HTMLInputElement>(`[aria-label="${label}"]`);
  if (!found) throw new Error(`No field "${label}"`);
  return found;
}

test('edits stay while the stored settings change, and a saved key leaves the page', async () => {
  const key = input('Model Gateway API Key');
  await page.type(input('Chat Model'), 'my-model');
  await act(async () => useSettingsStore.getState().setTheme('light'));
  expect(input('Chat Model').value).toBe('my-model');

  // Typing a key and emptying the field again must bring back the hint that one is stored.
  await page.type(key, 'sk-typed');
  await page.type(key, '');
  expect(key.placeholder).toContain('Stored');
  await page.type(key, 'sk-typed');
  // Holds the save open: the handler swaps in its own resolve once it runs, so the test decides
  // when the answer arrives and can type in between.
  let finish = () => {};
  bridge.answer({
    'settings:save': async ({ settings }) => {
      await new Promise<void>((resolve) => {
        finish = resolve;
      });
      // Answers with the marker in place of the typed key, as the stored settings have it.
      return ipcOk({ ...settings, newApi: { ...settings.newApi, apiKey: '__KEYCHAIN__' } });
    },
  });
  await page.click(page.button('Save Settings'));
  // Typed after the save was sent, so it is not part of what gets saved.
  await page.type(input('Image Model'), 'late');
  await act(async () => finish());
  // The key was saved and its field empties, while both model names stay. 'late' is still unsaved,
  // so the button must be enabled again.
  expect(key.value).toBe('');
  expect([input('Chat Model').value, input('Image Model').value]).toEqual(['my-model', 'late']);
  expect(page.button('Save Settings').disabled).toBe(false);
});

test('whoever types while the page is on its way to a section keeps the field', async () => {
  await page.close();
  // The clock has to be faked before the render, because the panel starts its scroll timer when it
  // mounts with a section in the location state.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  page = await renderForTest(<SettingsPanel />, { pathname: '/settings', state: { section: 'api' } });
  const address = document.querySelector<HTMLInputElement>('[name="newApi-address"]')!;
  await page.type(address, 'https://ga');
  // Fires the timer that would scroll to the section and focus it. With the focus already inside a
  // section, the panel must leave it there.
  await act(async () => vi.runOnlyPendingTimers());
  expect(document.activeElement).toBe(address);
});

test('a refused save says why and keeps the edits, also when the stored settings changed meanwhile', async () => {
  await page.type(input('Chat Model'), 'my-model');
  bridge.answer({
    'settings:save': () => {
      // Changes the stored settings before the refusal is returned, so the panel has to keep the
      // edits through both events.
      useSettingsStore.getState().setTheme('light');
      return { success: false, error: 'disk full' };
    },
  });
  // Swallows a single console.error; any further one still gets printed.
  vi.spyOn(console, 'error').mockReturnValueOnce();
  await page.click(page.button('Save Settings'));
  expect(document.querySelector('.settings-panel__save')?.textContent).toMatch(/Save failed.*disk full/);
  expect(input('Chat Model').value).toBe('my-model');
});

test('only what was changed here is saved, not what the panel fills in', async () => {
  // Whatever the panel fills in by itself must not count as an edit, so no save line shows yet.
  expect(document.querySelector('.settings-panel__save')).toBeNull();
  await page.click(page.button('Dark'));
  bridge.answer({ 'settings:save': ({ settings }) => ipcOk(settings) });
  await page.click(page.button('Save Settings'));
  // The last request is the save, a pair of channel and payload. The payload carries the edited
  // settings and the base they started from.
  const [, sent] = bridge.asked.at(-1) as [string, { settings: AppSettings; base: AppSettings }];
  // Merging onto an empty object leaves just what differs between base and settings, here the
  // theme alone.
  expect(mergeChanges({}, sent.base, sent.settings)).toEqual({ theme: 'dark' });
});

test("an older file's agents are offered to be saved under their new names", async () => {
  const agentConfigs = { zeravurarus: { systemPrompt: 'Cut fast.' } } as AppSettings['agentConfigs'];
  // Nothing is typed in this test: the old agent name alone has to make the save button appear.
  await act(async () => useSettingsStore.setState({ settings: { ...stored, agentConfigs } }));
  bridge.answer({ 'settings:save': ({ settings }) => ipcOk(settings) });
  await page.click(page.button('Save Settings'));
  const [, sent] = bridge.asked.at(-1) as [string, { settings: AppSettings; base: AppSettings }];
  // Merged onto the old agents, the change must leave the prompt under the new name and nothing
  // under the old one.
  const changed = mergeChanges({ agentConfigs }, sent.base, sent.settings);
  expect(changed).toEqual({ agentConfigs: { 'video-editor': { systemPrompt: 'Cut fast.' } } });
});

test('a check says nothing about a key that was changed meanwhile', async () => {
  let finish = () => {};
  bridge.answer({
    'settings:validateApiKey': async () => {
      await new Promise<void>((resolve) => {
        finish = resolve;
      });
      return ipcOk({ valid: true });
    },
  });
  await page.click(page.button('Validate'));
  // The key changes while the check of the previous one is still pending, so that verdict no
  // longer applies and the button has to be ready for another check.
  await page.type(input('Model Gateway API Key'), 'sk-other');
  await act(async () => finish());
  expect(page.button('Validate').disabled).toBe(false);
});

// Free text stays as typed. 'chat-1' is also the start of 'chat-10', which is listed first, yet
// the exact id must win. 'second' finds the display name 'Second' regardless of case and gives its
// id, 'chat-10'.
test.each([
  ['my-own', 'my-own'],
  ['chat-1', 'chat-1'],
  ['second', 'chat-10'],
])('Enter after typing "%s" into a model field gives "%s"', async (typed, chosen) => {
  const model = (id: string, displayName: string) => ({ id, displayName, type: 'chat' as const, tags: [] });
  // The index becomes the sort order, so 'chat-10' gets 0 and 'chat-1' gets 1.
  const availableModels = [model('chat-10', 'Second'), model('chat-1', 'First')].map((entry, sortOrder) => ({
    ...entry,
    sortOrder,
  }));
  await act(async () => useSettingsStore.setState({ availableModels }));
  await page.type(input('Chat Model'), typed);
  await act(async () =>
    input('Chat Model').dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })),
  );
  expect(input('Chat Model').value).toBe(chosen);
});

test('once a key is accepted, the fields offer what that gateway lists, and none of it is chosen unasked', async () => {
  // Models are listed for the typed address only, so seeing them offered proves that the unsaved
  // address was the one asked. They come as b, a and are expected as a, b, with the field still
  // empty.
  bridge.answer({
    'settings:validateApiKey': ipcOk({ valid: true }),
    'settings:listGatewayModels': (access) =>
      ipcOk(access?.baseUrl === 'https://other.test' ? ['b', 'a'] : []),
  });
  const address = document.querySelector<HTMLInputElement>('[name="newApi-address"]')!;
  await page.type(address, 'https://other.test');
  await page.click(page.button('Validate'));
  const field = input('Chat Model');
  await act(async () => field.focus());
  const offered = [...document.querySelectorAll('[role="option"]')].map(({ textContent }) => textContent);
  expect([field.value, offered]).toEqual(['', ['a', 'b']]);
});

test('headers keep what is typed, and give their route the last text that can be read', async () => {
  await page.click(page.button('Advanced SettingsProxy Routes'));
  // Index 1 is the second route, '/b'. Removing '/a' later moves it to index 0, where a text
  // remembered by position would be lost.
  await page.click(
    [...document.querySelectorAll('button')].filter((button) => button.textContent === 'Extra Headers')[1]!,
  );
  const area = document.querySelector('textarea')!;
  await page.type(area, '{"X-Key": "1"}');
  // Cut off in the middle, this is no longer JSON. The area keeps it and is marked invalid, while
  // the route keeps the headers from the text before.
  await page.type(area, '{"X-Key": "1", ');
  expect(area.value).toBe('{"X-Key": "1", ');
  expect(area.getAttribute('aria-invalid')).toBe('true');
  // The other route goes; the text stays with its own.
  await page.click(page.button('Remove'));
  expect(document.querySelector('textarea')?.value).toBe('{"X-Key": "1", ');
  bridge.answer({ 'settings:save': ({ settings }) => ipcOk(settings) });
  await page.click(page.button('Save Settings'));
  expect(useSettingsStore.getState().settings?.proxyRoutes).toMatchObject([
    { endpoint: '/b', extraHeaders: { 'X-Key': '1' } },
  ]);
});

test.each([
  ['a failure', { success: false, error: 'offline' } as const, 'Failed to check for updates'],
  ['no answer', undefined, 'Failed to check for updates'],
  ['no release yet', ipcOk(null), 'Up to date'],
])('%s of the version check reads as what it is', async (_, answer, text) => {
  // In the 'no answer' case the bridge is given nothing for this channel.
  if (answer) bridge.answer({ 'updater:version-check': answer });
  await page.click(page.button('Check for Updates'));
  expect(document.querySelector('.about-section')?.textContent).toContain(text);
});

test.each([
  ['Back', '/', 0],
  ['Sign In', '/account', 0],
  ['Onboarding', '/settings', 1],
])('"%s" asks before typed settings go', async (way, path, introductions) => {
  // Path and guide count are compared together: before Discard neither may have changed,
  // afterwards just the one that belongs to the button.
  const place = () => [page.path(), showOnboarding.mock.calls.length];
  await page.type(input('Chat Model'), 'my-model');
  await page.click(page.button(way));
  expect(place()).toEqual(['/settings', 0]);
  await page.click(page.button('Discard'));
  expect(place()).toEqual([path, introductions]);
  // The guide leaves the user on '/settings' with the panel still mounted, so the dialog has to
  // close by itself.
  expect(document.querySelector('[role="dialog"]')).toBeNull();
});
