import { expect, test } from 'vitest';
import { summarizeMcpStatus } from './TrayMenu';

test.each([
  ['nothing configured', [], false, [], { connected: 0, total: 0, rows: 'davinci-resolve disabled' }],
  ['enabled, not connected', [], true, [], { connected: 0, total: 1, rows: 'davinci-resolve disconnected' }],
  [
    'a disabled server has no vote, the built-in entry counts once',
    [{ name: 'browser-control' }, { name: 'notes', enabled: false }, { name: 'davinci-resolve' }],
    true,
    [
      { name: 'browser-control', status: 'connected' as const },
      { name: 'notes', status: 'connected' as const },
      { name: 'davinci-resolve', status: 'error' as const },
    ],
    { connected: 1, total: 2, rows: 'browser-control connected, notes disabled, davinci-resolve error' },
  ],
])('tool servers in the tray: %s', (_, genericServers, resolveEnabled, runtimeServers, expected) => {
  const { connected, total, servers } = summarizeMcpStatus({
    genericServers,
    resolveEnabled,
    runtimeServers,
  });
  const rows = servers.map(({ name, status }) => `${name} ${status}`).join(', ');
  expect({ connected, total, rows }).toEqual(expected);
});
