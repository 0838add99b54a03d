// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { ipcOk } from '../../bridge';
import type { Announcement } from '../../common/home';
import type { UpdateInfo } from '../../common/updates';
import { installTestBridge } from '../installTestBridge';
import { useProjectStore, useSettingsStore } from '../stores';
import { bootstrapRenderer } from './bootstrapRenderer';
import { installConsoleCapture } from './installConsoleCapture';
import { dismissAnnouncements, loadAnnouncements, offerUpdate } from './startChecks';
import { getHashRoutePath, isStandaloneWindowPath } from './windowRoutes';

const store = () => useProjectStore.getState();
/**
 * The smallest settings that these starts are given; each test passes them as the answer of
 * `settings:get`.
 */
const settings = { newApi: {}, localAsr: {}, searxng: {}, mcpServers: [], proxyRoutes: [] };

beforeEach(() => {
  // The tests share one localStorage and two store singletons. A session or a dismissal left over
  // from one test would change the start of the next.
  localStorage.clear();
  // With `true` the state is replaced instead of merged, so keys that a test added go as well.
  useProjectStore.setState(useProjectStore.getInitialState(), true);
  useSettingsStore.setState(useSettingsStore.getInitialState(), true);
});

// `voices:fetch` and the three channels after it are given no answer here, yet `bootstrapRenderer`
// must resolve. The list is compared whole, so it also fixes the order: settings, then session,
// then projects, then the rest.
test('signed in, the start goes on past lists that cannot be read', async () => {
  const user = { id: 'u', email: 'a@b.c' };
  const bridge = installTestBridge({
    'settings:get': ipcOk(settings),
    'account:supabaseGetSession': ipcOk({ loggedIn: true, user }),
    'project:list': ipcOk([]),
  });
  await bootstrapRenderer();
  expect(store()).toMatchObject({ accountLoggedIn: true, accountUser: user });
  expect(bridge.asked.map(([channel]) => channel)).toEqual([
    'settings:get',
    'account:supabaseGetSession',
    'project:list',
    'voices:fetch',
    'models:fetch',
    'settings:getNewApiCredentials',
    'fontCatalog:list',
  ]);
});

// The first bridge has no answers at all, so the start rejects at `settings:get` and must leave
// the remembered flag alone. Only a session that answers `loggedIn: false` may clear it.
test('without settings the account stays as it was remembered; signed out it is forgotten', async () => {
  const bridge = installTestBridge();
  store().setAccountLoggedIn(true);
  await expect(bootstrapRenderer()).rejects.toThrow('settings:get');
  expect(store().accountLoggedIn).toBe(true);
  bridge.answer({
    'settings:get': ipcOk(settings),
    'account:supabaseGetSession': ipcOk({ loggedIn: false, user: null }),
    'project:list': ipcOk([]),
  });
  // Emptied in place, so that the count below covers the second start alone: settings, session and
  // project list, without the four further calls that a signed-in start makes.
  bridge.asked.length = 0;
  await bootstrapRenderer();
  expect(store().accountLoggedIn).toBe(false);
  expect(bridge.asked).toHaveLength(3);
});

test('a window that started without the network, not for the first time, shows the account once it is back', async () => {
  // The fake clock has to be in place before the start, or the timers that the start sets would
  // run on the real one.
  vi.useFakeTimers();
  const user = { id: 'u', email: 'a@b.c' };
  const bridge = installTestBridge({
    'settings:get': ipcOk(settings),
    'project:list': ipcOk([]),
    'account:supabaseGetSession': ipcOk({ loggedIn: false, user: null }),
  });
  await bootstrapRenderer();
  // A minute in which the session still reads as signed out must change nothing.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(store().accountLoggedIn).toBe(false);
  bridge.answer({ 'account:supabaseGetSession': ipcOk({ loggedIn: true, user }) });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(store()).toMatchObject({ accountLoggedIn: true, accountUser: user });
  vi.useRealTimers();
});

// The session is answered with "signed out", but the sign-in reached the store while that question
// was open. The older answer must not overwrite it.
test('who signs in while the start still asks stays signed in', async () => {
  const user = { id: 'u', email: 'a@b.c' };
  installTestBridge({
    'settings:get': ipcOk(settings),
    'project:list': ipcOk([]),
    'account:supabaseGetSession': async () => {
      store().setAccountLoggedIn(true);
      store().setAccountUser(user);
      return ipcOk({ loggedIn: false, user: null });
    },
  });
  await bootstrapRenderer();
  expect(store()).toMatchObject({ accountLoggedIn: true, accountUser: user });
});

const HOUR = 3_600_000;
// Each row has the fields that differ from a recommended update, the hours since it was put off,
// and the policy and dialog expected in the store. With a cooldown of 24 hours, 5 hours hold a
// recommended update back and 25 do not. An expected `none` means that `offerUpdate` returned
// before it touched the store.
test.each<[string, Partial<UpdateInfo>, number, string, boolean]>([
  ['postponed 5 hours ago', {}, 5, 'none', false],
  ['postponed 25 hours ago', {}, 25, 'recommend', true],
  ['forced, whatever was postponed', { policy: 'force' }, 5, 'force', true],
  ['silent', { policy: 'silent' }, 5, 'silent', false],
  ['none', { policy: 'none' }, 25, 'none', false],
])('an update that is %s', async (_, update, hoursAgo, policy, isShown) => {
  const found: UpdateInfo = {
    currentVersion: '1.0.0',
    latestVersion: '1.1.0',
    policy: 'recommend',
    releaseNotes: '',
    downloadUrl: '',
    feedUrl: '',
    cooldownHours: 24,
    ...update,
  };
  installTestBridge({ 'updater:version-check': ipcOk(found) });
  vi.useFakeTimers();
  store().dismissUpdate();
  vi.useRealTimers();
  // "Now" is counted from the stored time of the dismissal and not from the clock, so the distance
  // is exactly `hoursAgo` hours.
  await offerUpdate(Number(localStorage.getItem('updateDismissedAt')) + hoursAgo * HOUR);
  expect(store()).toMatchObject({ updatePolicy: policy, showUpdateDialog: isShown });
});

test('announcements come back until the user has had enough of them', async () => {
  const [a, b] = [{ id: 'a' }, { id: 'b' }] as Announcement[];
  installTestBridge({ 'announcement:getActive': ipcOk([a, b] as Announcement[]) });
  // Not valid JSON: an unreadable list must count as nothing dismissed, so both announcements come
  // through. Dismissing `a` afterwards has to work on top of it and leave only `b`.
  localStorage.setItem('announcementDismissed', '{broken');
  await loadAnnouncements();
  expect(store().announcements).toHaveLength(2);
  dismissAnnouncements([a as Announcement]);
  await loadAnnouncements();
  expect(store().announcements).toEqual([b]);
});

// The query is cut off and deeper paths of a tool still count as the tool, but `/asr-toolbox` does
// not for merely beginning like `/asr-tool`. A hash without `#/` leads to `/`.
test.each([
  ['#/social-collect?platform=douyin', '/social-collect', true],
  ['#/asr-tool/extra', '/asr-tool/extra', true],
  ['#/asr-toolbox', '/asr-toolbox', false],
  ['#/project/abc/canvas', '/project/abc/canvas', false],
  ['#project', '/', false],
  ['', '/', false],
])('the address %s leads to %s', (hash, path, isTool) => {
  expect([getHashRoutePath(hash), isStandaloneWindowPath(path)]).toEqual([path, isTool]);
});

test('the console is reported once, and goes on to write', () => {
  // Spied on before the capture is installed, so the spy stands where the console's own function
  // would and counts what is passed on.
  const written = vi.spyOn(console, 'error').mockImplementation(() => {});
  const captured: unknown[] = [];
  const capture = installConsoleCapture({ process: 'renderer', onCapture: (line) => captured.push(line) });
  capture.install();
  capture.install();
  console.error('A', { b: 1 }, 2);
  capture.uninstall();
  console.error('later');
  // Both lines are written, but only the first is captured: the second `install` must not report
  // it twice, and after `uninstall` nothing is reported.
  expect(written).toHaveBeenCalledTimes(2);
  expect(captured).toEqual([{ message: 'A {"b":1} 2', level: 'error', process: 'renderer' }]);
});
