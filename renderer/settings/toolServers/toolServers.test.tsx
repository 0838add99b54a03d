// @vitest-environment happy-dom
import { act } from 'react';
import { Navigate } from 'react-router';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ipcOk, type ResolveMcpStatus } from '../../../bridge';
import { type AppSettings, type McpServerConfig, mergeChanges } from '../../../common/settings';
import { installTestBridge } from '../../installTestBridge';
import { renderForTest } from '../../renderForTest';
import { useSettingsStore } from '../../stores';
import { McpServersSection } from '../sections/McpServersSection';
import { DEFAULT_RESOLVE_MCP_STATUS } from '../useResolveMcp';
import { describeResolveMcp } from './describeResolveMcp';

/**
 * Without `enabled` a server counts as switched on, because only `enabled === false` reads as off.
 * The first press on its button therefore switches it off.
 */
const server = (name: string): McpServerConfig => ({ name, transport: 'stdio', command: 'node', args: '' });
/**
 * Plays the stored settings: the bridge handlers below read and replace it. Checks on `file` tell
 * what was stored, checks on the page what is shown.
 */
let file: AppSettings;
let bridge: ReturnType<typeof installTestBridge>;
let page: Awaited<ReturnType<typeof renderForTest>>;

beforeEach(async () => {
  file = { mcpServers: [server('one'), server('two')], theme: 'dark', language: 'en' } as AppSettings;
  // Handlers that use `file` are functions, so each request sees the value of that moment and not
  // the one from set-up.
  bridge = installTestBridge({
    'settings:get': () => ipcOk(file),
    'settings:save': async ({ settings, base }) => {
      // Keeps a save under way long enough for a second press to come before it is answered.
      await new Promise((done) => setTimeout(done, 10));
      // Only what differs between `base` and `settings` goes into the file, so a stale value that
      // stands in both changes nothing.
      file = mergeChanges(file, base ?? {}, settings);
      return ipcOk(file);
    },
    'resolve-mcp:recheck': ipcOk(DEFAULT_RESOLVE_MCP_STATUS),
    'mcp:list': ipcOk([]),
    'mcp:connect': ({ config }) => ipcOk({ name: config.name }),
    'mcp:disconnect': ({ name }) => ipcOk({ name }),
  });
  // The store outlives a test, so its whole state is replaced. Loading needs the bridge installed
  // above, and comes before rendering so that the first render has both servers.
  useSettingsStore.setState(useSettingsStore.getInitialState(), true);
  await useSettingsStore.getState().loadSettings();
  page = await renderForTest(<McpServersSection />);
});
afterEach(() => page.close());

/**
 * The first article on the page is not one of the servers listed in `file`, so it is skipped.
 */
const names = () =>
  [...document.querySelectorAll('article')].slice(1).map((row) => row.getAttribute('aria-label'));
/**
 * Lets React apply what settled promises have set before each try; otherwise the check could read
 * an old page.
 */
const eventually = (check: () => void) =>
  vi.waitFor(async () => {
    await act(async () => undefined);
    check();
  });
const isOn = (name: string) => page.button(name).getAttribute('aria-checked') === 'true';

test('two quick presses are both kept, and nothing else is stored with them', async () => {
  // Somebody is choosing a theme meanwhile, which is not to be saved from here.
  useSettingsStore.setState(({ settings }) => ({ settings: settings && { ...settings, theme: 'light' } }));
  // This change waits in its 10 ms save when the next one comes. The removal is then computed from
  // the list that this save left, so `enabled: false` survives it.
  await page.click(page.button('one'));
  await page.click(page.button('Remove two'));
  // True before anything is stored, as pending changes are applied over the stored list for
  // display.
  expect(names()).toEqual(['one']);
  await eventually(() => expect(file.mcpServers).toEqual([{ ...server('one'), enabled: false }]));
  // The store's 'light' went out in both `settings` and `base`, so the merge saw no difference and
  // the file kept 'dark'.
  expect(file.theme).toBe('dark');
  // The last request is the `mcp:list` that follows a disconnect, so the disconnect itself is the
  // one before it.
  await eventually(() => expect(bridge.asked.at(-2)).toEqual(['mcp:disconnect', { name: 'two' }]));
});

test('a change that waits for the one before it is kept when the window closes', async () => {
  let sent = 0;
  // The file is written but the answer never comes: the first change stays pending, and the second
  // never gets its turn in the queue.
  bridge.answer({
    'settings:save': ({ settings, base }) => {
      file = mergeChanges(file, base ?? {}, settings);
      sent++;
      return new Promise(() => undefined);
    },
  });
  await page.click(page.button('one'));
  await page.click(page.button('Remove two'));
  expect(sent).toBe(1);
  // Both changes are still pending, so the handler applies them in order to the list in the store
  // and sends one save. The file is checked without waiting, since a closing window may not live
  // to run anything later.
  dispatchEvent(new Event('pagehide'));
  expect(file.mcpServers).toEqual([{ ...server('one'), enabled: false }]);
});

test('a list that cannot be stored is as it was, and says so', async () => {
  bridge.answer({ 'settings:save': { success: false, error: 'disk full' } });
  await page.click(page.button('Remove two'));
  // The failed removal must not block the queue: this press still sends a save of its own, which
  // fails too.
  await page.click(page.button('one'));
  // A change leaves the pending ones whether or not it was stored, so the rows fall back to the
  // stored list.
  expect(names()).toEqual(['one', 'two']);
  expect(isOn('one')).toBe(true);
  expect(document.querySelector('[role="alert"]')?.textContent).toContain('disk full');
  // A server is disconnected only once its change is kept; otherwise a row still shown as on would
  // have lost its connection.
  expect(bridge.asked.map(([channel]) => channel)).not.toContain('mcp:disconnect');
});

test('a new server that cannot be stored stays in its form until it can', async () => {
  // Queried anew on each call, because the inputs disappear together with the form.
  const fields = () => [...document.querySelectorAll<HTMLInputElement>('.add-server-form input')];
  await page.click(page.button('+ Add MCP Server'));
  await page.type(fields()[0]!, 'notes');
  await page.type(fields()[1]!, 'npx notes');
  bridge.answer({ 'settings:save': { success: false, error: 'disk full' } });
  await page.click(page.button('Add'));
  expect(document.querySelector('[role="alert"]')?.textContent).toContain('disk full');
  expect(fields().map(({ value }) => value)).toEqual(['notes', 'npx notes', '']);
  // Answers with the settings as sent and leaves `file` alone, so the names below come from the
  // store.
  bridge.answer({ 'settings:save': ({ settings }) => ipcOk(settings) });
  await page.click(page.button('Add'));
  await eventually(() => expect(fields()).toEqual([]));
  // A new server goes to the end of the list, after any other of the same name has been dropped.
  expect(names()).toEqual(['one', 'two', 'notes']);
});

test('a server that could not even be tried says why until it is switched off', async () => {
  bridge.answer({ 'mcp:connect': { success: false, error: 'Invalid URL' } });
  await page.click(page.button('one'));
  await eventually(() => expect(file.mcpServers[0]?.enabled).toBe(false));
  // The second press switches the server on again, and only then is a connection tried.
  await page.click(page.button('one'));
  // `mcp:list` answers with an empty list, so there is no runtime to carry an error; the words
  // come from the failed attempt.
  await eventually(() => expect(document.querySelector('.server__words')?.textContent).toBe('Invalid URL'));
  await page.click(page.button('one'));
  // Needs no waiting: a server that is off is described without its error, and the pending change
  // already shows it as off.
  expect(document.querySelector('.server__words')).toBeNull();
});

test('the card of the browser shows its server, and leads through the set-up when another page asks for it', async () => {
  // Odd indexes are errors, so any 50 neighbouring lines hold exactly 25 of them, which the counts
  // below rely on.
  const lines = Array.from(
    { length: 120 },
    (_, index) => `12:00 [${index % 2 ? 'err' : 'out'}] line ${index}`,
  );
  const url = 'http://127.0.0.1:12307/mcp';
  bridge.answer({
    'mcp:getBrowserStatus': ipcOk({
      isRunning: true,
      isBrowserLinked: true,
      port: 12307,
      restartCount: 2,
      maxRestarts: 3,
      url,
    }),
    'mcp:getBrowserLogs': ipcOk({ logs: lines }),
    'mcp:getBrowserToken': ipcOk({ token: 'a1b2' }),
    'mcp:downloadExtension': { success: false, error: 'no archive' },
    'mcp:connect': { success: false, error: 'refused' },
  });
  // The browser's state and logs are read when the section mounts, so the page from the set-up is
  // closed and rendered again with the new answers.
  await page.close();
  file = { ...file, mcpServers: [{ ...server('browser-control'), transport: 'sse', builtin: true }] };
  await useSettingsStore.getState().loadSettings();
  page = await renderForTest(
    <>
      <McpServersSection />
      <Navigate to="/settings" state={{ openBrowserTutorial: true }} />
    </>,
  );
  const card = () => document.querySelector('[aria-label="Browser Control"]')?.textContent;
  expect(document.querySelector('[role="dialog"] code')?.textContent).toBe('a1b2');
  await page.click(page.button('Download extension ZIP'));
  expect(document.querySelector('[role="dialog"] [role="alert"]')?.textContent).toBe('no archive');
  await page.click(page.button('Done'));
  expect(card()).toContain('Running:12307 ↻2');

  // The number in the button's name is the count of log lines, fetched before the log is opened.
  await page.click(page.button('Log120'));
  expect(document.querySelectorAll('.server__words span')).toHaveLength(50);
  expect(document.querySelectorAll('.server__words [data-error]')).toHaveLength(25);
  await page.click(page.button('Reconnect'));
  // The stored command is 'node'; the address must come from the browser's status instead. Other
  // requests may follow, so the whole record is searched.
  expect(bridge.asked).toContainEqual(['mcp:connect', { config: expect.objectContaining({ command: url }) }]);
  expect(card()).toContain('refused');
});

const status = (fields: Partial<ResolveMcpStatus>) => ({ ...DEFAULT_RESOLVE_MCP_STATUS, ...fields });
// Each case gives a title, a status, the expected sign and the expected offers. The first has only
// `acceptConsent` among its actions and still offers the installation; without Python the same
// action offers none.
test.each([
  ['not installed', status({}), 'absent', 'install recheck'],
  [
    'without Python',
    status({ reason: 'python_missing', availableActions: ['acceptConsent', 'recheck'] }),
    'absent',
    'recheck',
  ],
  ['connecting', status({ state: 'connecting', availableActions: ['diagnose'] }), 'connecting', ''],
  [
    'with Resolve closed',
    status({ state: 'error', reason: 'resolve_unavailable', availableActions: ['recheck', 'diagnose'] }),
    'failed',
    'recheck diagnose log',
  ],
  [
    'cancelled',
    status({ state: 'error', reason: 'cancelled', availableActions: ['repair', 'diagnose'] }),
    'failed',
    'repair diagnose log',
  ],
  ['installing', status({ state: 'installing', availableActions: ['cancel'] }), 'connecting', 'cancel'],
])('DaVinci Resolve %s shows what helps', (_, shown, sign, offered) => {
  const view = describeResolveMcp({ status: shown, loading: false });
  expect(view.sign).toBe(sign);
  // Keeps the ids whose value is true in the order of the object's keys, so the expected string
  // fixes the order as well.
  const offers = Object.entries(view.offers).flatMap(([id, isOffered]) => (isOffered ? id : []));
  expect(offers.join(' ')).toBe(offered);
});
