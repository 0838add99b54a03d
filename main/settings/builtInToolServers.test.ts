/*
 * Covers the two halves of handling tool servers: keeping the stored browser-control entry
 * current, and choosing which servers to connect. Both work on normalized settings, without
 * starting a server.
 */
import { expect, test } from 'vitest';
import type { McpServerConfig } from '../../common/settings';
import { ensureBrowserControlEntry, toolServersToConnect } from '.';
import { normalizeSettings } from './settingsFile';

const serverUrl = 'http://127.0.0.1:12307/mcp';

test('the entry is made once and keeps what the user chose', () => {
  const settings = normalizeSettings({});
  const ensure = (token: string) => ensureBrowserControlEntry(settings, { serverUrl, token });
  // The second call with the same token builds an identical entry, so it reports no change.
  expect([ensure('first'), ensure('first')]).toEqual([true, false]);
  const entry = settings.mcpServers[0]!;
  entry.headers = { ...entry.headers, 'X-Own': '1' };
  entry.enabled = false;
  expect(ensure('second')).toBe(true);
  expect(settings.mcpServers).toEqual([
    {
      name: 'browser-control',
      transport: 'sse',
      command: serverUrl,
      args: '',
      enabled: false,
      builtin: true,
      headers: { Authorization: 'Bearer second', 'X-Own': '1' },
    },
  ]);
  // As it comes back from the file.
  settings.mcpServers[0]!.headers = { Authorization: '__KEYCHAIN__:1' };
  // The header now holds a placeholder, so the token is not written over it, and the entry
  // compares as equal.
  expect(ensure('second')).toBe(false);
});

test('servers switched on are connected; browser control only while it runs, with its token', async () => {
  const server = (name: string, more: Partial<McpServerConfig> = {}): McpServerConfig => ({
    name,
    transport: 'sse',
    command: serverUrl,
    args: '',
    ...more,
  });
  // The browser-control entry carries a foreign address on purpose: the result must use the
  // running server's address, so that the token goes nowhere else. 'off' and 'davinci-resolve' are
  // left out in both calls.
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
