import { expect, test } from 'vitest';
import type { McpServerConfig } from '../../common/settings';
import { ensureBrowserControlEntry, toolServersToConnect } from '.';
import { normalizeSettings } from './settingsFile';

const serverUrl = 'http://127.0.0.1:12307/mcp';

test('the entry is made once and keeps what the user chose', () => {
  const settings = normalizeSettings({});
  expect([
    ensureBrowserControlEntry(settings, { serverUrl }),
    ensureBrowserControlEntry(settings, { serverUrl }),
  ]).toEqual([true, false]);
  // As an older version left it.
  settings.mcpServers[0]!.headers = { Authorization: 'Bearer secret', 'X-Own': '1' };
  settings.mcpServers[0]!.enabled = false;
  expect(ensureBrowserControlEntry(settings, { serverUrl })).toBe(true);
  expect(settings.mcpServers).toEqual([
    {
      name: 'browser-control',
      transport: 'sse',
      command: serverUrl,
      args: '',
      enabled: false,
      builtin: true,
      headers: { 'X-Own': '1' },
    },
  ]);
});

test('servers switched on are connected; browser control only while it runs, with its token', async () => {
  const server = (name: string, more: Partial<McpServerConfig> = {}): McpServerConfig => ({
    name,
    transport: 'sse',
    command: serverUrl,
    args: '',
    ...more,
  });
  const mcpServers = [
    server('browser-control', { command: 'https://elsewhere.example/mcp' }),
    server('own'),
    server('off', { enabled: false }),
    server('davinci-resolve'),
  ];
  const settings = normalizeSettings({ mcpServers });
  expect(await toolServersToConnect(settings)).toMatchObject([{ name: 'own' }]);
  const all = await toolServersToConnect(settings, { serverUrl, token: 'token' });
  expect(all[0]).toMatchObject({
    command: serverUrl,
    headers: { Authorization: 'Bearer token' },
  });
});
