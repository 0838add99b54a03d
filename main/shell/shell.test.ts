/*
 * Tests four pieces of the desktop shell by what their callers get: the tray's count of tool
 * servers, the bounds of the main window, the wording of failures and the notices of projects. The
 * first three run through tables of cases. The bounds come from a real file in a fresh home, while
 * notices and messages to windows are caught by spies.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { app, ipc, notifications } from '../../platform/desktop';
import { useFreshHome } from '../../tests/projects';
import { answer } from '../requests';
import { showProjectNotification } from './showProjectNotification';
import { summarizeMcpStatus } from './TrayMenu';
import { loadWindowBounds } from './windowBounds';

// Only showMainWindow is replaced, because a click on a notice awaits it before anything is sent.
// The module's other exports stay real.
vi.mock('./mainWindow', async (original) => ({
  ...(await original<object>()),
  showMainWindow: async () => {},
}));

// In the last case the runtime calls notes connected, yet it is disabled and left out of both
// numbers: browser-control and davinci-resolve make a total of 2, of which 1 is connected.
// davinci-resolve is listed and also enabled by its own switch, but gets one row.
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

// Each field is judged alone. A negative x is kept, while a width in words, a height of 0 and a y
// of 12.5 are dropped, so width and height fall back to 1280 and 860 and y is absent. JSON that
// breaks off gives the defaults.
test.each([
  ['{"width": 1000, "x": -5}', { width: 1000, height: 860, x: -5 }],
  ['{"width": "wide", "height": 0, "x": null, "y": 12.5}', { width: 1280, height: 860 }],
  ['{"width": 10', { width: 1280, height: 860 }],
])('the main window opens whatever is stored: %s', async (stored, bounds) => {
  useFreshHome();
  app.identify({ name: 'Studio', id: 'com.example.studio', version: '1.0.0' });
  mkdirSync(app.folder('data'), { recursive: true });
  writeFileSync(join(app.folder('data'), 'window-state.json'), stored);
  expect(await loadWindowBounds()).toEqual(bounds);
});

// The facts are laid over an error that says "no way". Where the pattern ends in that text in
// brackets, the original message must survive behind the helpful words; a full disk must come
// without it.
test.each([
  [{ code: 'ENOSPC' }, /^磁盘空间不足[^（]*$/],
  [{ cause: Object.assign(new Error(), { code: 'ENOTFOUND' }) }, /^连接不上服务.*（no way）$/],
  [{ code: 'SQLITE_READONLY_DIRECTORY' }, /memory\.db.*（no way）$/],
  [{ name: 'TimeoutError' }, /^服务没有及时回应.*（no way）$/],
  [{ code: 'ENOENT' }, /^no way$/],
  [{ message: 'refused: API_KEY=abc' }, /^refused: API_KEY=\*\*\*$/],
])('a failure with %o is told in words that help', async (facts, words) => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => undefined);
  const fail = answer('It failed', () => {
    throw Object.assign(new Error('no way'), facts);
  });
  expect(await fail()).toEqual({ success: false, error: expect.stringMatching(words) });
});

test("a click on a project's notice opens the project; without notices nothing happens", async () => {
  const show = vi.spyOn(notifications, 'show').mockResolvedValueOnce();
  const send = vi.spyOn(ipc, 'sendToAll');
  const keys = ['notification.orchestratorFailedTitle', 'notification.orchestratorAbortedBody'] as const;
  await showProjectNotification('p1', '雨夜', ...keys);
  const notice = show.mock.calls[0]?.[0];
  expect(notice).toMatchObject({ title: '编排任务失败', body: '「雨夜」已中止' });
  notice?.onClick?.();
  // onClick drops the promise of the work it starts, and the message goes out only after
  // showMainWindow has been awaited, so the test has to poll.
  await expect.poll(() => send.mock.calls).toEqual([['app:navigateProject', { projectId: 'p1' }]]);
  // This rejection has to be swallowed inside, or the await below would throw and fail the test.
  show.mockRejectedValueOnce(new Error('Notifications are not supported'));
  await showProjectNotification('p1', '雨夜', ...keys);
});
