import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AppSettings } from '../../common/settings';
import { secretStore } from '../account';
import { getProjectsDir } from '../folders';
import { getSettings, keepProjectsDirWhile, saveSettings, updateSettings, withServerKeys } from '.';
import { withoutKeys } from './settingsKeys';

let folder: string;
let file: string;

beforeEach(() => {
  process.env.HOME = mkdtempSync(join(tmpdir(), 'settings-'));
  folder = join(process.env.HOME, '.tessaloom');
  file = join(folder, 'settings.json');
  mkdirSync(folder);
});
afterEach(() => {
  vi.unstubAllEnvs();
});

const stored = () => JSON.parse(readFileSync(file, 'utf8'));

test('a new installation gets the defaults, with the gateway that the environment names', async () => {
  vi.stubEnv('NEW_API_BASE_URL', ' https://gateway.example/v1// ');
  const settings = await getSettings();
  expect(settings).toMatchObject({
    newApi: { baseUrl: 'https://gateway.example/v1', apiKey: '' },
    localAsr: { modelPath: join(folder, 'models') },
    outputDir: join(folder, 'output'),
    language: 'zh',
  });
  expect(stored()).toEqual(settings);
  expect(readFileSync(file, 'utf8')).toMatch(/^\{\n {2}"newApi".*\}\n$/s);
});

test('an existing file is read as it is: missing blocks are empty, unknown keys stay', async () => {
  writeFileSync(file, '{"theme":"dark","newerKey":[1]}');
  expect(await getSettings()).toEqual({
    theme: 'dark',
    newerKey: [1],
    newApi: {},
    searxng: {},
    localAsr: { modelPath: join(folder, 'models') },
    mcpServers: [],
    proxyRoutes: [],
    resolveMcp: { enabled: false, consentAccepted: false },
  });
  expect(readFileSync(file, 'utf8')).toBe('{"theme":"dark","newerKey":[1]}');

  const saved = await saveSettings({ ...(await getSettings()), localAsr: { modelPath: '' } });
  expect(saved.localAsr.modelPath).toBe(join(folder, 'models'));
  expect(stored()).toMatchObject({ newerKey: [1], localAsr: { modelPath: '' } });
});

test.each([
  ['\uFEFF{"theme":"dark"}', { theme: 'dark' }],
  ['{"newApi":"none","mcpServers":[null],"proxyRoutes":{},"projectDir":5}', { newApi: {}, mcpServers: [] }],
  ['{"language":7}', expect.not.objectContaining({ language: 7 })],
  ['{"newApi":{"apiKey":12345678},"proxyRoutes":[null,{}]}', { newApi: { apiKey: '__KEYCHAIN__' } }],
  [
    '{"newApi":{"baseUrl":8,"chatModel":"m","ttsVoices":[null,{"id":"v"},{"id":"w","name":"W","x":1}]}}',
    { newApi: { chatModel: 'm', ttsVoices: [{ id: 'w', name: 'W', x: 1 }] } },
  ],
  [
    '{"connectors":{"allowlist":{"telegram":[42,null]},"push":7}}',
    { connectors: { allowlist: { telegram: ['42'] } } },
  ],
])('a file edited by hand does not keep the program from starting: %s', async (text, settings) => {
  writeFileSync(file, text);
  expect(await getSettings()).toMatchObject(settings);
});

test('a file that is not JSON is kept aside before the defaults replace it', async () => {
  writeFileSync(file, '{"theme":"da');
  expect((await getSettings()).theme).toBe('system');
  expect(stored().theme).toBe('system');
  const aside = readdirSync(folder).find((name) => name.includes('broken'))!;
  expect(readFileSync(join(folder, aside), 'utf8')).toBe('{"theme":"da');
});

test('a file that cannot be read is left alone', async () => {
  mkdirSync(file); // reading a folder fails for root too
  expect((await getSettings()).theme).toBe('system');
  await expect(updateSettings((settings) => settings)).rejects.toThrow('EISDIR');
  expect(readdirSync(file)).toEqual([]);
});

test('an editor changes only what it edited, whatever was written since it read the settings', async () => {
  const base = await getSettings();
  await updateSettings((current) => ({
    ...current,
    activePersonaId: 'p1',
    newApi: { ...current.newApi, videoModel: 'ltx2.3' },
    agentConfigs: { researcher: { instructions: 'Ask twice.' } },
  }));
  const edited = {
    ...base,
    theme: 'dark' as const,
    newApi: { ...base.newApi, chatModel: 'm1' },
    agentConfigs: { 'viral-writer': { instructions: 'Be brief.' } },
  };
  delete edited.inspirationAdFilter;
  await saveSettings(edited, base);
  expect(stored()).toMatchObject({
    theme: 'dark',
    activePersonaId: 'p1',
    newApi: { chatModel: 'm1', videoModel: 'ltx2.3' },
    agentConfigs: {
      researcher: { instructions: 'Ask twice.' },
      'viral-writer': { instructions: 'Be brief.' },
    },
  });
  expect(stored()).not.toHaveProperty('inspirationAdFilter');
});

test('many changes at once all arrive, and no reader sees half a file', async () => {
  await getSettings();
  const change = (name: string) =>
    updateSettings((current) => ({ ...current, agentConfigs: { ...current.agentConfigs, [name]: {} } }));
  const names = Array.from({ length: 20 }, (_, index) => `agent-${index}`);
  await Promise.all(names.flatMap((name) => [change(name), getSettings()]));
  expect(Object.keys(stored().agentConfigs)).toEqual(names);
  expect(readdirSync(folder).filter((name) => name.includes('broken'))).toEqual([]);
});

test('a projects folder applies at once; emptying it changes nothing in this run', async () => {
  const projectDir = join(folder, 'elsewhere');
  await saveSettings({ ...(await getSettings()), projectDir: join(folder, 'before') });
  // Whoever reads while it is being written must not bring the old folder back.
  const saving = saveSettings({ ...(await getSettings()), projectDir: ' ~/.tessaloom/elsewhere' });
  await Promise.all([saving, ...Array.from({ length: 9 }, getSettings)]);
  expect([getProjectsDir(), stored().projectDir]).toEqual([projectDir, projectDir]);
  await expect(saveSettings({ ...(await getSettings()), projectDir: 'films' })).rejects.toThrow();
  expect(getProjectsDir()).toBe(projectDir);
  // A job under way would look for its project in the new folder.
  keepProjectsDirWhile(() => true);
  await expect(
    saveSettings({ ...(await getSettings()), projectDir: join(folder, 'later') }),
  ).rejects.toThrow();
  keepProjectsDirWhile(() => false);
  expect([getProjectsDir(), stored().projectDir]).toEqual([projectDir, projectDir]);
  await saveSettings({ ...(await getSettings()), projectDir: '' });
  expect(getProjectsDir()).toBe(projectDir);
});

test('a projects folder that cannot be reached keeps nobody from the settings, and is not chosen anew', async () => {
  writeFileSync(join(folder, 'drive'), '');
  const projectDir = join(folder, 'drive', 'films');
  writeFileSync(file, JSON.stringify({ projectDir }));
  await getSettings();
  expect((await getSettings()).projectDir).toBe(projectDir);
  const usable = join(folder, 'films');
  await updateSettings((settings) => ({ ...settings, projectDir: usable }));
  await expect(updateSettings((settings) => ({ ...settings, projectDir }))).rejects.toThrow('ENOTDIR');
  expect([stored().projectDir, getProjectsDir()]).toEqual([usable, usable]);
});

test('typed keys move to the key store; a placeholder sent back leaves them unchanged', async () => {
  const route = { provider: 'newapi', baseUrl: '', model: '', enabled: true };
  writeFileSync(
    file,
    JSON.stringify({
      apiKey: 'sk-from-an-old-version',
      searxng: { key: 'search-key' },
      proxyRoutes: [
        { ...route, endpoint: '/a', apiKey: 'route-key-a' },
        { ...route, endpoint: '/b', apiKey: 'route-key-b', extraHeaders: { 'X-Api-Key': 'route-key-c' } },
      ],
      mcpServers: [
        {
          name: 'own',
          env: {
            PORT: 1,
            GIT_TOKEN: 'env-key',
            TOKEN_GITHUB: 'env-key',
            REDIS_PWD: 'env-key',
            DB: 'postgres://anna:env-key@host',
            MODE: 'fast',
          },
          headers: { Cookie: 'header-key' },
          args: '-y db-server postgres://anna:args-key@host',
        },
        { name: 'far', transport: 'sse', command: 'https://tools.example/mcp?api_key=address-key' },
      ],
    }),
  );
  const settings = await getSettings();
  expect(readFileSync(file, 'utf8')).not.toMatch(/sk-from|(search|route|env|header|args|address)-key/);
  expect(await withServerKeys(settings.mcpServers[0]!)).toMatchObject({
    env: { PORT: '1', GIT_TOKEN: 'env-key', REDIS_PWD: 'env-key', DB: 'postgres://anna:env-key@host' },
    headers: { Cookie: 'header-key' },
    args: '["-y","db-server","postgres://anna:args-key@host"]',
  });
  expect(await withServerKeys(settings.mcpServers[1]!)).toMatchObject({
    command: 'https://tools.example/mcp?api_key=address-key',
  });
  expect(settings.mcpServers[0]!.env).toMatchObject({ PORT: 1, MODE: 'fast' });
  expect(withoutKeys(settings)).toEqual(settings);
  expect(await secretStore.getKey('tessaloom-newapi', 'default')).toBe('sk-from-an-old-version');

  const [first, second] = settings.proxyRoutes.map(({ apiKey }) => apiKey.split(':')[1]!);
  const edited = { ...settings, searxng: { key: '' }, proxyRoutes: settings.proxyRoutes.slice(1) };
  await saveSettings(edited, settings);
  expect(await secretStore.getKey('tessaloom-newapi', 'default')).toBe('sk-from-an-old-version');
  expect(await secretStore.getKey('tessaloom-searxng', 'default')).toBeNull();
  expect(await secretStore.getKey('tessaloom-routes', first!)).toBeNull();
  expect(await secretStore.getKey('tessaloom-routes', second!)).toBe('route-key-b');
});

test('a save that fails changes no key', async () => {
  await saveSettings({ newApi: { apiKey: 'gateway-key' }, searxng: { key: 'search-key' } } as AppSettings);
  // No JSON can hold the last one, so that the writing itself fails.
  const unwritable = { newApi: { apiKey: 'typed' }, searxng: { key: '' }, notes: 1n };
  await expect(saveSettings(unwritable as unknown as AppSettings)).rejects.toThrow('BigInt');
  expect(await secretStore.getKey('tessaloom-newapi', 'default')).toBe('gateway-key');
  expect(await secretStore.getKey('tessaloom-searxng', 'default')).toBe('search-key');
});
