// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { ipcOk } from '../../../bridge';
import { type AppSettings, type ModelCatalogEntry, mergeChanges } from '../../../common/settings';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage, uiLanguage } from '../../language';
import { useToastStore } from '../../widgets';
import { useProjectStore } from '../projects/useProjectStore';
import { resolveModelForType, shortModelLabel } from './modelChoice';
import { useSettingsStore } from './useSettingsStore';

const store = () => useSettingsStore.getState();
/**
 * The search key, the server's arguments, environment and headers, and the route's headers all
 * hold a value ending in `-secret`, so that one pattern finds whichever of them leaks.
 */
const stored: AppSettings = {
  newApi: { chatModel: 'c1', apiKey: '__KEYCHAIN__' },
  localAsr: {},
  searxng: { key: 'search-secret' },
  mcpServers: [
    { name: 'x', transport: 'stdio', command: 'npx', args: '--token arg-secret', env: { K: 'env-secret' } },
    {
      name: 'y',
      transport: 'sse',
      command: 'https://h',
      args: '',
      headers: { Authorization: 'header-secret' },
    },
  ],
  proxyRoutes: [
    {
      endpoint: '/a',
      provider: 'p',
      baseUrl: '',
      apiKey: '',
      model: '',
      enabled: true,
      extraHeaders: { 'X-Key': 'route-secret' },
    },
  ],
  theme: 'light',
  language: 'en',
};
/**
 * The type is 'chat' unless given, which the test of `infinitalk` relies on.
 */
const model = (id: string, more: Partial<ModelCatalogEntry> = {}): ModelCatalogEntry => ({
  id,
  displayName: id,
  type: 'chat',
  tags: [],
  sortOrder: 0,
  ...more,
});

beforeEach(() => {
  // With `true` the state is replaced, not merged, so nothing that an earlier test loaded remains.
  // The language is kept outside this store and needs its own reset.
  useSettingsStore.setState(useSettingsStore.getInitialState(), true);
  setUiLanguage('en');
});

// The fake timers are in place before the load, so that whatever it schedules is run at once by
// `runAllTimers` and local storage can be read right after.
test('local storage gets theme and choices, and no secret', async () => {
  installTestBridge({ 'settings:get': ipcOk(stored) });
  vi.useFakeTimers();
  await store().loadSettings();
  vi.runAllTimers();
  vi.useRealTimers();
  expect(store().theme).toBe('light');
  expect(uiLanguage()).toBe('en');
  const kept = localStorage.getItem('tessaloom-settings') ?? '';
  expect(JSON.parse(kept)).toMatchObject({
    version: 1,
    state: { theme: 'light', settings: { newApi: { chatModel: 'c1' } } },
  });
  // Looks through the raw text, so a secret is found at any depth and under any name.
  expect(kept).not.toMatch(/secret/);
});

// The window's settings differ from the file in two ways before the save: a theme picked here, and
// voices that were fetched. Only the first is a change the user made.
test('a save is compared with what the main process gave, not with what the window shows', async () => {
  const bridge = installTestBridge({
    'settings:get': ipcOk(stored),
    'settings:save': ({ settings }) => ipcOk(settings),
    'voices:fetch': [{ id: 'v', name: 'V' }],
  });
  await store().loadSettings();
  await store().loadVoices();
  store().setTheme('dark');
  const shown = store().settings as AppSettings;
  await store().saveSettings({ ...shown, newApi: { ...shown.newApi, chatModel: 'c2' } });
  // The save is the last request, and carries both the new settings and the base that the main
  // process compares them with.
  const { settings, base } = (
    bridge.asked.at(-1) as [string, { settings: AppSettings; base: AppSettings }]
  )[1];
  // The theme was changed here; the voices came from the catalog.
  expect([base.theme, settings.theme]).toEqual(['light', 'dark']);
  // The voices stand in both, so the comparison finds no change in them.
  expect(settings.newApi.ttsVoices).toEqual(base.newApi.ttsVoices);
  expect([base.newApi.chatModel, settings.newApi.chatModel]).toEqual(['c1', 'c2']);
});

// The three choices are made without waiting, so their saves overlap. Two concern the theme and
// one the language; neither the earlier theme nor a lost language may come out at the end.
test('a look shows at once, and the one chosen last is kept', async () => {
  let file = stored;
  installTestBridge({
    'settings:get': ipcOk(stored),
    'settings:save': async ({ settings, base = {} }) => {
      // Merging writes only what differs from the base, which is why a save of the language leaves
      // the theme alone.
      file = mergeChanges(file, base, settings);
      return ipcOk(file);
    },
  });
  await store().loadSettings();
  const choices = [
    store().chooseLook({ theme: 'dark' }),
    store().chooseLook({ theme: 'light' }),
    store().chooseLook({ language: 'zh' }),
  ];
  // Checked before any save is awaited: the window must not wait for the file.
  expect([store().theme, uiLanguage()]).toEqual(['light', 'zh']);
  await Promise.all(choices);
  expect(file).toEqual({ ...stored, theme: 'light', language: 'zh' });
  expect(store().settings).toEqual(file);
});

// `newApi` is empty, so no model is chosen and the catalog has to supply the default.
test('choices that the catalog dropped are told in one notice, and read again', async () => {
  installTestBridge({
    'settings:get': ipcOk({ ...stored, newApi: {} }),
    'models:fetch': {
      models: [
        model('b', { type: 'tts', sortOrder: 2 }),
        model('a', { type: 'tts', sortOrder: 5, tags: ['recommended'] }),
      ],
      removedInvalidModels: [
        { key: 'chatModel', modelId: 'x', expectedType: 'chat' },
        { key: 'imageModel', modelId: 'y', expectedType: 'image' },
      ],
    },
  });
  await store().loadModels();
  expect(useToastStore.getState().toasts.at(-1)?.message).toBe(
    'Removed unavailable model settings: Chat Model "x"; Image Model "y"',
  );
  // Model `a` wins although `b` has the lower `sortOrder`, because it is tagged as recommended.
  // The catalog has no video model, which gives an empty string and no error.
  expect([resolveModelForType('tts'), resolveModelForType('video')]).toEqual(['a', '']);
});

test('without a catalog a feature is unavailable until one could be read', async () => {
  // No answers are set up, so the first fetch of the models fails.
  const bridge = installTestBridge();
  setUiLanguage('zh');
  expect((await store().checkInfinitalkAvailable()).error).toBe('获取模型列表失败，无法运行数字人功能');
  expect(store()).toMatchObject({ availableModels: null, modelsLoading: false });
  bridge.answer({ 'models:fetch': { models: [model('infinitalk')], removedInvalidModels: [] } });
  // The name alone does not do: it must be a video model.
  expect((await store().checkInfinitalkAvailable()).error).toBe(
    '当前 API 不支持 infinitalk 模型，无法运行数字人功能',
  );
  // Two checks, two requests: the failure was not remembered as an answer, and the second check
  // asked again.
  expect(bridge.asked).toHaveLength(2);
});

// Without its vendor the first name has 30 characters, so 22 and the ellipsis are shown. The
// second has exactly 24 and stays whole. A display name goes before the id and is trimmed.
test.each([
  ['vendor/abcdefghijklmnopqrstuvwxyz1234', undefined, 'abcdefghijklmnopqrstuv…'],
  ['abcdefghijklmnopqrstuvwx', undefined, 'abcdefghijklmnopqrstuvwx'],
  ['a/b', ' Name ', 'Name'],
])('%s is shown as %s', (id, name, label) => {
  expect(shortModelLabel(id, name)).toBe(label);
});

test('the next account sees neither key nor usage of the one before', async () => {
  const credentials = { source: 'supabase' as const, baseUrl: 'https://a.example', apiKey: 'anna****0001' };
  installTestBridge({ 'settings:getNewApiCredentials': ipcOk(credentials) });
  useProjectStore.getState().setAccountUser({ id: 'anna' });
  await store().fetchNewApiCredentials();
  // Makes sure that the key was there, or the check after the account is cleared would prove
  // nothing.
  expect(store().newApiResolvedKey).toBe('anna****0001');
  // The account lives in the project store; the settings store has to follow it without being told
  // by the caller.
  useProjectStore.getState().clearAccount();
  expect(store()).toMatchObject({ newApiSource: null, newApiResolvedKey: null, newApiResolvedUrl: null });
});

test('what was asked for first counts no more when it answers last', async () => {
  // Replaced once the first request is under way; calling it lets that request end with its error.
  let fail = () => {};
  const bridge = installTestBridge({
    'settings:getNewApiUsage': async () => {
      await new Promise<void>((resolve) => {
        fail = resolve;
      });
      return { success: false, error: 'Must be logged in' };
    },
  });
  const first = store().fetchNewApiUsage();
  const usage = { quota: { remaining: 9 } } as never;
  // Changes the answer for later requests only. The first one already waits in the old function.
  bridge.answer({ 'settings:getNewApiUsage': ipcOk(usage) });
  await store().fetchNewApiUsage();
  fail();
  await first;
  // The late failure must touch none of the three: not the data, not the error, not the loading
  // flag.
  expect(store()).toMatchObject({ newApiUsageData: usage, usageError: null, usageLoading: false });
});

// The same race as with the usage, but here the late answer is a success, so ignoring errors alone
// would not be enough.
test('a slow gateway lists its models too late when another one was entered meanwhile', async () => {
  let answer = () => {};
  const bridge = installTestBridge({
    'settings:listGatewayModels': () =>
      new Promise((resolve) => {
        answer = () => resolve(ipcOk(['old']));
      }),
  });
  const first = store().loadGatewayModels();
  bridge.answer({ 'settings:listGatewayModels': ipcOk(['new']) });
  await store().loadGatewayModels();
  answer();
  await first;
  expect(store().gatewayModels).toEqual(['new']);
});

// The window is set to English first, so that Chinese can only come from loading a file that names
// no language.
test('a settings file without a language means Chinese, whatever the window has shown', async () => {
  setUiLanguage('en');
  const { language: _, ...rest } = stored;
  installTestBridge({ 'settings:get': ipcOk(rest as typeof stored) });
  await store().loadSettings();
  expect(uiLanguage()).toBe('zh');
});
