/*
 * Drives a started DesktopApp and one real browser against a small page on disk, and checks bridge
 * requests, events, scheme content, links, and how windows close, hide, crash and quit. The setup
 * before all tests builds the folder, registers handlers, starts the program and loads the one
 * `window` that most tests share. Expressions run inside that page through the browser's protocol,
 * while the program's side is watched through `saved`, `opened` and window events. Only the route
 * and those two lists are reset between tests, so a test that hides the shared window or adds
 * handlers has to undo it. Tests that quit a program start a second one with a home of its own.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage, request } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join, posix, win32 } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { DesktopApp } from './DesktopApp';
import type { DesktopWindow } from './DesktopWindow';
import { Ipc } from './Ipc';
import { Schemes } from './Schemes';
import { refusalFor, windowCookie } from './server/guard';
import { fileOfPage, PAGE_HOST, PageServer } from './server/PageServer';
import { processesWith } from './testing';

// One real browser for the whole file, without a display.

// A start from a terminal that names no language must not cost Chinese names.
process.env.LC_ALL = 'C';

/** How long a busy machine may take. */

const home = mkdtempSync(join(tmpdir(), 'desktop-'));
const folder = join(home, 'page');
const ipc = new Ipc();
const schemes = new Schemes();
/**
 * Collects both the addresses handed to the system and the routes asked for by `window-asked`, so
 * one list shows where each link went.
 */
const opened: string[] = [];
/** How long the texts were that pages saved. */
const saved: number[] = [];
let window: DesktopWindow;

/**
 * Also spread into the programs of `startOther`, which therefore share `ipc` and `schemes` with
 * the main one and replace only the environment and `exit`.
 */
const appParts = {
  ipc,
  schemes,
  system: {
    openExternal: async (address: string) => void opened.push(address),
    openPath: async () => {},
    showInFolder: async () => {},
  },
  environment: { ...process.env, HOME: home, TESSALOOM_HEADLESS: '1' },
  args: [join(home, 'start.js')],
};
/**
 * Filled in synchronously by the promise below, before `app` is built. An exit of the program thus
 * resolves `end` instead of stopping the test run.
 */
let ended: (code: number) => void;
const end = new Promise<number>((resolve) => {
  ended = resolve;
});
const app = new DesktopApp({ ...appParts, exit: (code) => ended(code) });
app.on('window-asked', ({ route }) => void opened.push(route));

const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

// The folder and the handlers are in place before `start`, and the window comes last because it
// needs the started program. Every test relies on the route loaded here.
beforeAll(async () => {
  mkdirSync(folder);
  // The title differs from the one of the window, so the first test can tell which of them wins.
  // The file input serves the tests on menus and picked files.
  writeFileSync(join(folder, 'index.html'), '<!doctype html><title>Page</title><input type=file>');
  mkdirSync(join(folder, 'assets'));
  writeFileSync(join(folder, 'assets/page-1a2b3c4d.js'), '');
  // Lies beside `folder`, not in it: a file that can be picked but is no part of the page.
  writeFileSync(join(home, '镜头.txt'), 'picked');
  ipc.handle('echo', (_, value) => value);
  // Strings count in UTF-16 units and byte arrays in bytes, as both have a `length`; the cast only
  // satisfies the compiler.
  ipc.handle('save', (_, value) => void saved.push((value as string).length));
  ipc.handle('fail', () => {
    throw new Error('The disk is full');
  });
  // The address is compared as exact text, so the capitals of `My-Film` and the `%20` must arrive
  // just as they were written.
  schemes.handle('asset', ({ url }) => ({
    status: url === 'asset://My-Film/a%20b.png' ? 200 : 404,
    headers: { 'Content-Type': 'image/png', 'Access-Control-Allow-Origin': '*' },
    body: Buffer.from(PIXEL, 'base64'),
  }));
  app.identify({ name: 'Studio', id: 'com.example.studio', version: '1.2.3' });
  // The script ends in a line comment, so anything joined to it on the same line would be
  // swallowed.
  await app.start({ folder, bridgeScript: 'window.bridge = desktop; // the end' });
  window = app.windows.create({ width: 800, height: 600, title: 'Cutting room' });
  await window.loadRoute('/cut');
});

// Needs a live page in `window`, which is why tests that hide it show it again. The arrays are
// emptied in place because the handlers above hold on to these same objects.
beforeEach(async () => {
  await page(`location.hash = '/cut'`);
  opened.length = saved.length = 0;
});

// Waits for the exit code, so that the run does not finish while the program is still shutting
// down.
afterAll(async () => {
  app.quit();
  await end;
});

/** Evaluates in the page. */
async function page(expression: string): Promise<unknown> {
  // Read anew on each call, because a reload, a crash or a hidden window can replace the page.
  // Without a page this throws, which the retrying tests count as "not yet".
  const { session } = window.page!;
  // Promises are awaited and results come back by value. Expressions that store a pending promise
  // therefore end in `; 0`: otherwise this call would wait for something that the test does only
  // afterwards. The user gesture lets `window.open` pass as if someone had clicked.
  const answer = await session.send('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  });
  // An exception in the page comes back as a normal answer, so it has to be turned into a
  // rejection here or a failing expression would look like `undefined`.
  if (answer.exceptionDetails) throw new Error(answer.exceptionDetails.exception?.description);
  return answer.result.value;
}

/** As the X of a window does: its page is asked, where `closePage` of the browser leaves it no say. */
async function pressX({ page }: DesktopWindow): Promise<void> {
  // Resolving says nothing about the window itself, so callers wait for its `hide` or `closed`
  // event, with the listener added before the press.
  await page!.session.send('Page.close').catch(() => {}); // gone before it could answer
}

test('a page has its route, its bridge and the title of its window', async () => {
  expect(await page('[location.href, typeof bridge.request, document.title]')).toEqual([
    `http://${PAGE_HOST}/#/cut`,
    'function',
    'Cutting room',
  ]);
});

test('requests and answers keep keys without a value, and bytes', async () => {
  // JSON would drop `persona` and turn the date into a string. The checks run inside the page
  // because the result of `page` itself travels as plain values; hence also the bytes spread into
  // a list.
  const answer = await page(`(async () => {
    const sent = { name: 'a', persona: undefined, list: [1, undefined], at: new Date(5), bytes: new Uint8Array([1, 2, 250]) };
    const got = await bridge.request('echo', sent);
    return [Object.keys(got), 'persona' in got, got.at.getTime(), got.bytes instanceof Uint8Array, [...got.bytes]];
  })()`);
  expect(answer).toEqual([['name', 'persona', 'list', 'at', 'bytes'], true, 5, true, [1, 2, 250]]);
});

test.each([
  ['fail', 'The disk is full'],
  ['nobody:home', 'No handler registered for "nobody:home"'],
])('a request on "%s" rejects with the words of the failure', async (channel, message) => {
  expect(
    await page(`bridge.request('${channel}').catch((error) => [error instanceof Error, error.message])`),
  ).toEqual([true, message]);
});

test('what a page asks before those who answer are there waits for them', async () => {
  // While requests are held, `late` waits instead of being rejected for want of a handler. The
  // returned function lets them through.
  const answerRequests = ipc.hold();
  const asked = page(`bridge.request('late', 'tea').catch((error) => error.message)`);
  // Gives the request time to reach the program while there is still no handler, which is the case
  // under test.
  await page('new Promise((resolve) => setTimeout(resolve, 100))');
  ipc.handle('late', (_, value) => `${value} is ready`);
  answerRequests();
  expect(await asked).toBe('tea is ready');
  ipc.removeHandler('late');
});

test('events come in order, the early ones too', async () => {
  // Only a young page keeps events for listeners still to come.
  await window.reload();
  // 0 to 2 are sent before the page listens and 3 to 5 after, so the list is complete only if
  // early events are kept and delivered first.
  for (let i = 0; i < 3; i++) window.send('count', i);
  await page(`window.heard = []; window.stop = bridge.on('count', (n) => heard.push(n)); 0`);
  for (let i = 3; i < 6; i++) ipc.sendToAll('count', i);
  await vi.waitFor(async () => expect(await page('heard')).toEqual([0, 1, 2, 3, 4, 5]));
  await page('stop()');
  window.send('count', 6);
  // The round trip gives a stray event 6 time to arrive, so that the length is not merely read too
  // early.
  await page(`bridge.request('echo')`);
  expect(await page('heard.length')).toBe(6);
});

test('a long list arrives whole each time, whatever the page has of it', async () => {
  const records = Array.from({ length: 300 }, (_, id) => Object.freeze({ id, state: 'old' }));
  const changed = Object.freeze({ id: 200, state: 'new' });
  // The second list again has 300 items (7 + 192 + 1 + 99 + 1): number 7 is missing, 200 is
  // replaced, and the replacement appears a second time at the end. Then follow a reversed list, a
  // very short one, and the first again, so neither length nor position tells what changed.
  const lists = [
    records,
    [...records.slice(0, 7), ...records.slice(8, 200), changed, ...records.slice(201), changed],
    records.toReversed(),
    records.slice(0, 3),
    records,
  ];
  const sendAll = async () => {
    // Reversing the received list after noting it shows that a listener may change what it gets
    // without spoiling the lists that follow.
    await page(`window.heard = []; bridge.on('list', ({ note, items }) => {
      heard.push(note + JSON.stringify(items));
      items.reverse();
    }); 0`);
    for (const [note, items] of lists.entries()) ipc.sendToAll('list', { note, items });
    const expected = lists.map((items, note) => note + JSON.stringify(items));
    await vi.waitFor(async () => expect(await page('heard')).toEqual(expected));
  };
  // The second run meets a page that has lost everything it had received, so nothing may be sent
  // on the assumption that it still knows the earlier lists.
  await sendAll();
  await window.reload();
  await sendAll();
});

test('scheme content is reached under both names, and canvases stay readable', async () => {
  // `toDataURL` throws on a canvas that holds an image from another origin without permission, so
  // a result proves that the image was both shown and readable.
  const load = (address: string) => `(async () => {
    const image = new Image();
    image.src = '${address}';
    await image.decode();
    const canvas = document.createElement('canvas');
    canvas.getContext('2d').drawImage(image, 0, 0);
    return canvas.toDataURL().startsWith('data:image/png');
  })()`;
  expect(await page(load('/~asset/My-Film/a%20b.png'))).toBe(true);
  expect(await page(load('asset://My-Film/a%20b.png'))).toBe(true);
});

test('the page reads another server of the program, a foreign page does not', async () => {
  const server = createServer((question, answer) => {
    const refusal = refusalFor(question, [question.headers.host ?? '']);
    answer.writeHead(refusal?.status ?? 200, { 'Access-Control-Allow-Origin': '*' }).end('wave');
  });
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const expression = `fetch('http://${PAGE_HOST}:${port}/?path=x').then((answer) => answer.text())`;
  expect(await page(expression)).toBe('wave');
  // The same server refuses a plain request from Node, which does not come from a window.
  expect((await fetch(`http://127.0.0.1:${port}/`)).status).toBe(403);
  server.close();
});

test('a page in a frame runs its scripts by its own policy, and nothing of the studio is in its reach', async () => {
  // `tryOut` turns a thrown error into the word `refused`. The last entry is the string `null`,
  // the origin of a frame that belongs to no site.
  const script = `const tryOut = (look) => { try { return String(look()); } catch { return 'refused'; } };
    parent.postMessage([typeof window.bridge, tryOut(() => parent.bridge), tryOut(() => localStorage), origin], '*');`;
  const answer = {
    status: 200,
    headers: { 'Content-Type': 'text/html' },
    body: `<script>${script}</script>`,
  };
  // Only addresses ending in `/moving` bring a policy; for others `false` is spread, which adds
  // nothing. Apart from that both answers are the same, so the policy alone decides whether the
  // script runs.
  schemes.handle('preview', ({ url }) => ({
    ...answer,
    ...(url.endsWith('/moving') && { policy: "default-src 'none'; script-src 'unsafe-inline'" }),
  }));
  // Whichever comes first settles the promise: the message of the script, or 300 ms after loading
  // the text that none ran. The frame is removed either way.
  const show = (path: string) =>
    page(`new Promise((resolve) => {
      addEventListener('message', ({ data }) => resolve(data), { once: true });
      const frame = document.body.appendChild(document.createElement('iframe'));
      frame.onload = () => setTimeout(() => { frame.remove(); resolve('no script ran'); }, 300);
      frame.src = '/~preview/${path}';
    })`);
  expect(await show('moving')).toEqual(['undefined', 'refused', 'refused', 'null']);
  expect(await show('still')).toBe('no script ran');
  schemes.removeHandler('preview');
});

test('the browser keeps a script with what it has compiled, and asks anew which ones the page needs', async () => {
  const keeps = (path: string) =>
    page(`fetch('${path}').then(({ headers }) => headers.get('Cache-Control'))`);
  // The name of a built script changes with its content, so it can be kept for good, while the
  // page that names the scripts must be checked each time.
  expect(await keeps('/assets/page-1a2b3c4d.js')).toContain('immutable');
  expect(await keeps('/')).toBe('no-cache');
});

test('only our windows may read the page and its content', async () => {
  // A server apart from the one of the running program, on its own port, which takes neither
  // sockets nor posts.
  const server = new PageServer({
    folder,
    schemes,
    pages: {},
    takesSocket: () => undefined,
    takesPost: () => undefined,
  });
  const port = await server.listen();
  const cookie = `${windowCookie.name}=${windowCookie.value}`;
  const ask = async (headers: Record<string, string>, path = '/', method = 'GET') => {
    // `request` sends the Host header, the cookie and the path exactly as given; a path with dots
    // and encoded slashes is not tidied on the way.
    const answer = await new Promise<IncomingMessage>((resolve) =>
      request({ host: '127.0.0.1', port, path, method, headers }, resolve).end(),
    );
    await text(answer);
    return answer.statusCode;
  };
  expect(await ask({ host: PAGE_HOST, cookie })).toBe(200);
  expect(await ask({ host: PAGE_HOST })).toBe(403);
  // Only the last character is wrong and the length is the same, so a comparison of lengths or
  // beginnings would not be enough.
  expect(await ask({ host: PAGE_HOST, cookie: `${cookie.slice(0, -1)}!` })).toBe(403);
  expect(await ask({ host: 'rebound.example', cookie })).toBe(403);
  expect(await ask({ host: PAGE_HOST, cookie }, '/', 'DELETE')).toBe(405);
  // Decoded, this path climbs two folders above `folder`. It must be answered like any file that
  // does not exist.
  expect(await ask({ host: PAGE_HOST, cookie }, '/..%2f..%2f%E9%95%9C%E5%A4%B4.txt')).toBe(404);
  expect(await ask({ host: PAGE_HOST }, '/~shell/post?key=guessed', 'POST')).toBe(403);
  // A connection that is cut while it is refused must not end the program.
  for (let round = 0; round < 5; round++) {
    const socket = connect(port, '127.0.0.1');
    const upgrade = `GET /~shell/socket HTTP/1.1\r\nHost: ${PAGE_HOST}\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n`;
    // Waits until the request is written, so that the reset hits a server that has something to
    // refuse. Several rounds vary the moment at which it strikes.
    await new Promise<void>((sent) => socket.write(upgrade, () => sent()));
    socket.resetAndDestroy();
  }
  expect(await ask({ host: PAGE_HOST, cookie })).toBe(200);
  await server.close();
});

test.each([
  ['/assets/page.js', '/app/assets/page.js', 'C:\\app\\assets\\page.js'],
  ['//assets//a%20b.js', '/app/assets/a b.js', 'C:\\app\\assets\\a b.js'],
  ['/..%5c..%5csecret/of/mine', '/app/..\\..\\secret/of/mine', undefined],
  ['/C:/secret', '/app/C:/secret', undefined],
  ['/%2e%2e/secret', undefined, undefined],
  ['/%', undefined, undefined],
])('the page finds %s at %s, on Windows at %s', (path, place, windowsPlace) => {
  // The path rules are passed in, so both systems are checked on either one. `%5c` is a plain
  // character in a POSIX name but a separator on Windows, where the path would leave the folder;
  // likewise `C:` is just a folder name on one and a drive on the other. `undefined` means that no
  // file is found, as for `/%`, which cannot be decoded.
  expect(fileOfPage('/app', path, posix)).toBe(place);
  expect(fileOfPage('C:\\app', path, win32)).toBe(windowsPlace);
});

test('links go to the system, and the page stays where it is and lives on', async () => {
  await page(
    `document.body.insertAdjacentHTML('beforeend', '<a id=out href="https://example.com/link">x</a><iframe>')`,
  );
  // Three ways out at once: a clicked link, an opened address and an opened route. The route
  // arrives through `window-asked` without its `#`.
  await page(`out.click(); window.open('mailto:someone@example.com'); window.open('#/player?id=3')`);
  // A window opened past our own \`open\`, as a frame could.
  await page(`document.querySelector('iframe').contentWindow.open('https://example.com/popup'); 0`);
  const addresses = [
    '/player?id=3',
    'https://example.com/link',
    'https://example.com/popup',
    'mailto:someone@example.com',
  ];
  // Sorted, because the addresses take different ways and their order of arrival is not promised.
  await vi.waitFor(() => expect([...opened].sort()).toEqual(addresses));
  await page(`location.href = 'https://example.com/away'; 0`);
  // Leaves a navigation time to happen, so that the unchanged address below means something.
  await page(`new Promise((resolve) => setTimeout(resolve, 200))`);
  expect(await page('location.href')).toBe(`http://${PAGE_HOST}/#/cut`);
});

test("the browser's own menu and commands stay out of the way, except in texts", async () => {
  // `dispatchEvent` returns false once a listener has prevented the default, so true means that
  // the browser may do what it usually does.
  const isLeftAlone = (target: string, event: string) =>
    page(`document.querySelector('${target}').dispatchEvent(${event})`);
  const menu = `new MouseEvent('contextmenu', { bubbles: true, cancelable: true })`;
  // Holds both Ctrl and Meta, so it counts as the save command whichever of the two the system
  // uses.
  const save = `new KeyboardEvent('keydown', { key: 's', ctrlKey: true, metaKey: true, bubbles: true, cancelable: true })`;
  expect(await isLeftAlone('body', menu)).toBe(false);
  expect(await isLeftAlone('input', menu)).toBe(true);
  expect(await isLeftAlone('input', save)).toBe(false);
});

test('a picked file has its path when the page hears of it', async () => {
  await page(`window.picked = new Promise((resolve) => {
    const input = document.querySelector('input');
    input.onchange = () => resolve([bridge.getPathForFile(input.files[0]), bridge.getPathForFile(new File(['a'], 'made'))]);
  }); 0`);
  const { session } = window.page!;
  // Asks the session directly, because `page` returns values only and the call below needs a
  // handle on the element.
  const { result } = await session.send('Runtime.evaluate', {
    expression: `document.querySelector('input')`,
  });
  const path = join(home, '镜头.txt');
  await session.send('DOM.setFileInputFiles', { files: [path], objectId: result.objectId });
  expect(await page('picked')).toEqual([path, '']);

  // Without `preventDefault` on `dragover` the browser would not deliver the drop, and without the
  // full height the point 300, 300 would lie outside the body.
  await page(`window.dropped = new Promise((resolve) => {
    document.body.ondragover = (event) => event.preventDefault();
    document.body.ondrop = (event) => resolve([bridge.getPathForFile(event.dataTransfer.files[0]), event.clientX]);
  }); document.body.style.height = '100vh'; 0`);
  const data = { items: [], files: [path], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, x: 300, y: 300, data });
  }
  expect(await page('dropped')).toEqual([path, 300]);
});

test('undo and redo take back what was typed only from within a text', async () => {
  // Replaces the whole body, so the file input is gone until the page is loaded again.
  await page(
    `document.body.innerHTML = '<textarea id=line></textarea><button>Voice</button><input type=range>'; line.focus()`,
  );
  const { session } = window.page!;
  // Sends the editing command along with the key, which an event dispatched by a script in the
  // page could not trigger.
  const press = (key: string, command: string) =>
    session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, modifiers: 2, commands: [command] });
  await session.send('Input.insertText', { text: 'Good morning' });
  // The range slider is an `input` as well, but holds no text, so the name of the element alone
  // does not decide.
  for (const other of ['button', 'input']) {
    await page(`document.querySelector('${other}').focus()`);
    await press('z', 'undo');
    expect(await page('line.value')).toBe('Good morning');
  }
  await page('line.focus()');
  await press('z', 'undo');
  expect(await page('line.value')).toBe('');
  await page(`document.querySelector('button').focus()`);
  await press('y', 'redo');
  expect(await page('line.value')).toBe('');
});

test('a page has the time to say what it must before it goes, and it comes back where it was', async () => {
  const events: string[] = [];
  for (const event of ['show', 'hide', 'close'] as const) window.on(event, () => events.push(event));
  // Keeps the page busy for 700 ms as it goes, and only then sends a short and a very long text.
  // `hide` has to wait for all of it: 5 for `short`, 9 for `under way`, and 5 × 500,000 for the
  // long one.
  await page(`location.hash = '/cut/2'; addEventListener('pagehide', () => {
    for (const start = Date.now(); Date.now() - start < 700; );
    bridge.request('save', 'short');
    bridge.request('save', 'long '.repeat(500_000));
  }, { once: true }); bridge.request('save', 'under way'); 0`);
  await window.hide();
  expect(saved.sort((a, b) => a - b)).toEqual([5, 9, 2_500_000]);
  expect(window.isVisible()).toBe(false);
  await window.show();
  // The route comes from where the page last was, not from the `/cut` that was first loaded.
  expect(await page('location.hash')).toBe('#/cut/2');
  expect(events).toEqual(['hide', 'show']);
});

test('an empty page that the browser opens itself asks for the studio while no window is seen, and goes', async () => {
  const activate = vi.fn();
  const forget = app.on('activate', activate);
  const connection = await app.browser!.connection();
  const openEmpty = () =>
    connection.send('Target.createTarget', { url: 'chrome://version/', newWindow: true });
  const isOpen = async (id: string) => {
    const { targetInfos } = await connection.send('Target.getTargets');
    return targetInfos.some(({ targetId }) => targetId === id);
  };
  // With a window in view the empty page is just closed. The second one, opened while the window
  // is hidden, has to call for the studio exactly once.
  const beside = await openEmpty();
  await vi.waitUntil(async () => !(await isOpen(beside.targetId)));
  expect(activate).not.toHaveBeenCalled();
  await window.hide();
  const { targetId } = await openEmpty();
  await vi.waitUntil(async () => !(await isOpen(targetId)));
  expect(activate).toHaveBeenCalledOnce();
  forget();
  await window.show();
});

test('a page of another local server is shown without a bridge, and stays on that server', async () => {
  const server = createServer((_, answer) =>
    answer.setHeader('Content-Type', 'text/html').end('<title>Preview</title>'),
  );
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const preview = app.windows.create({ width: 700, height: 500 });
  await preview.loadAddress(address);
  const look = async (expression: string) =>
    (await preview.page!.session.send('Runtime.evaluate', { expression, awaitPromise: true })).result.value;
  expect(await look(`document.title + typeof window.bridge`)).toBe('Previewundefined');
  // The wait gives the navigation its chance; the origin read next shows that it was turned down.
  await look(`location.href = 'http://${PAGE_HOST}/'; new Promise((resolve) => setTimeout(resolve, 200))`);
  expect(await look('location.origin')).toBe(address);
  await preview.close();
  expect(preview.isDestroyed()).toBe(true);
  server.close();
});

test('a window that the user closes can be kept, and its last words are heard once', async () => {
  await page(`addEventListener('pagehide', () => {
    bridge.request('save', 'short');
    bridge.request('save', 'long '.repeat(20_000));
  }, { once: true }); bridge.request('save', 'under way'); 0`);
  // Cancelling the close and hiding instead is how a program keeps a window. Calling `keep` later
  // removes the listener, so that other tests can close normally.
  const keep = window.on('close', (event) => {
    event.cancel();
    void window.hide();
  });
  const hidden = new Promise<void>((resolve) => {
    const stop = window.on('hide', () => {
      stop();
      resolve();
    });
  });
  await pressX(window);
  await hidden;
  expect([window.isDestroyed(), window.isVisible()]).toEqual([false, false]);
  expect(saved.sort((a, b) => a - b)).toEqual([5, 9, 100_000]);
  keep();
  // Brings the page back, which the setup before the next test needs as well.
  await window.focus();
  expect(await page('1 + 1')).toBe(2);
});

test('a window that closes saves a long text and a picture, though the worker that would post them is stopped', async () => {
  const tool = app.windows.create({ width: 300, height: 200 });
  await tool.loadRoute('/tool');
  const { session } = tool.page!;
  await session.send('Runtime.evaluate', {
    expression: `addEventListener('pagehide', () => {
      bridge.request('save', new Uint8Array(300_000));
      bridge.request('save', '镜头'.repeat(100_000));
    }, { once: true })`,
  });
  await session.send('ServiceWorker.enable');
  // Stopped just before the window closes, so the last words must arrive without its help.
  await session.send('ServiceWorker.stopAllWorkers');
  const ended = new Promise<void>((resolve) => tool.on('closed', resolve));
  await pressX(tool);
  await ended;
  // Not sorted: the picture was said first and must arrive first. The text counts 2 × 100,000
  // characters.
  expect(saved).toEqual([300_000, 200_000]);
});

test('a page that was asked to go and stays has the answers to what it said, and says it once', async () => {
  const tool = app.windows.create({ width: 300, height: 200 });
  await tool.loadRoute('/tool');
  const look = async (expression: string) =>
    (await tool.page!.session.send('Runtime.evaluate', { expression, awaitPromise: true })).result.value;
  // Clears `typed` once it is said, so the handler stays silent until something new is typed. The
  // lengths 1 and 5 at the end stand for `a` and `later`, with nothing repeated.
  await look(`window.typed = 'a'; addEventListener('pagehide', () => {
    if (typed) window.answered = bridge.request('save', typed).then(() => 'saved');
    typed = '';
  }); location.href = 'https://example.com/away'; 0`);
  await vi.waitFor(async () => expect(await look('window.answered')).toBe('saved'));
  expect(await look(`bridge.request('echo', 'on')`)).toBe('on');
  await look(`typed = 'later'; 0`);
  const ended = new Promise<void>((resolve) => tool.on('closed', resolve));
  await pressX(tool);
  await ended;
  expect(saved).toEqual([1, 5]);
});

test('a window that was closed while it hung goes, saves and comes back when the program is started again', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const keep = window.on('close', (event) => {
    event.cancel();
    void window.hide();
  });
  // The endless loop starts from a timeout, so that this evaluation can still answer before the
  // page hangs.
  await page(`window.old = true; addEventListener('pagehide', () => bridge.request('save', 'typed'), { once: true });
    setTimeout(() => { for (;;); }); 0`);
  const { page: hanging } = window;
  await pressX(window);
  // Only intervals are faked, so each try below lets 20 seconds of them pass while timeouts keep
  // to real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const shown = window.focus();
  await vi.waitFor(async () => {
    vi.advanceTimersByTime(20_000);
    expect(window.page).not.toBe(hanging);
  });
  vi.useRealTimers();
  await shown;
  // A fresh page has no `old` and so gives its hash; the former one would give true.
  await vi.waitFor(async () => expect(await page('window.old ?? location.hash')).toBe('#/cut'));
  keep();
  expect(saved).toEqual([5]);
  log.mockRestore();
});

test('a window that is wanted again while its closed page still has its say comes back', async () => {
  const keep = window.on('close', (event) => {
    event.cancel();
    void window.hide();
  });
  const { page: closed } = window;
  // Reports the page as gone by hand while it still exists, to hold the window in the moment
  // between closing and its last words. `show` is called in that moment, and only then is the page
  // really closed.
  window.pageGone(closed!.id);
  const shown = window.show();
  await app.browser!.closePage(closed!);
  await shown;
  keep();
  expect(window.isVisible()).toBe(true);

  // One that ends is gone at once: whoever wants it again makes a new one.
  const tool = app.windows.create({ width: 300, height: 200 });
  await tool.loadRoute('/tool');
  const { page: last } = tool;
  tool.pageGone(last!.id);
  // With no listener left to cancel the close, the window is destroyed before `pageGone` returns.
  expect(tool.isDestroyed()).toBe(true);
  await app.browser!.closePage(last!);
});

test('a window that the user closes while the program closes it ends once', async () => {
  const tool = app.windows.create({ width: 300, height: 200 });
  await tool.loadRoute('/tool');
  const [ended, forgotten] = [vi.fn(), vi.spyOn(app.windows, 'forget')];
  tool.on('closed', ended);
  const { page: last } = tool;
  const closed = tool.close();
  await Promise.resolve(); // the page is being asked for its last words
  tool.pageGone(last!.id);
  await app.browser!.closePage(last!);
  await closed;
  // Closing a window that has already ended must neither fail nor announce the end again.
  await tool.close();
  expect([ended, forgotten].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});

test('a window that the user makes too small grows back', async () => {
  const small = app.windows.create({ width: 700, height: 500, minWidth: 600 });
  await small.loadRoute('/small');
  // Moves the page's window past the limits of `small`, as a user dragging its edge would.
  await app.windows.placePage(small.page!, { width: 520 });
  const isWide = async () => {
    const { result } = await small.page!.session.send('Runtime.evaluate', { expression: 'outerWidth' });
    expect([result.value, small.getBounds().width]).toEqual([600, 600]);
  };
  await vi.waitFor(isWide);
  await small.destroy();
});

test('a window that the user closes while it is loading is closed, and nothing has failed', async () => {
  const hasty = app.windows.create({ width: 300, height: 200 });
  const loaded = hasty.loadRoute('/hasty');
  // Looks every millisecond, to press the X as soon as there is a page and while it is still
  // loading.
  await vi.waitFor(() => expect(hasty.page).toBeDefined(), { interval: 1 });
  await pressX(hasty);
  await loaded;
  await vi.waitFor(() => expect(hasty.isDestroyed()).toBe(true));
});

test('after a crash of the page or the browser the window comes back', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Kept as functions, so that each takes the page or browser of its own round: the first crash
  // has already replaced the page.
  const crashes = [() => window.page!.session.send('Page.crash'), () => app.browser!.kill()];
  for (const crash of crashes) {
    await page('window.old = true');
    // Not awaited, since what has crashed may never answer.
    Promise.resolve(crash()).catch(() => {});
    await vi.waitFor(async () => expect(await page('window.old ?? location.hash')).toBe('#/cut'));
  }
  // One report for each of the two crashes.
  expect(log).toHaveBeenCalledTimes(2);
  log.mockRestore();
});

/**
 * Starts a second program with its own home. `exit` is only a spy, so tests can read the code, and
 * the window is returned unloaded so that they can change the platform or quit first. The given
 * environment is spread last and wins.
 */
async function startOther(otherHome: string, environment: NodeJS.ProcessEnv = {}) {
  const exit = vi.fn();
  const other = new DesktopApp({
    ...appParts,
    environment: { ...appParts.environment, HOME: otherHome, ...environment },
    exit,
  });
  other.identify({ name: 'Studio', id: 'com.example.studio', version: '1.2.3' });
  await other.start({ folder, bridgeScript: '' });
  return { other, exit, last: other.windows.create({ width: 300, height: 200 }) };
}

test('on a Mac the keys that would open windows, tabs and settings of the browser do nothing', async () => {
  const { other, exit, last } = await startOther(join(home, 'mac-keys'));
  // Set after the start and taken back after loading, so only the loading of the page takes this
  // for a Mac.
  const platform = vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin');
  await last.loadRoute();
  platform.mockRestore();
  const { result } = await last.page!.session.send('Runtime.evaluate', {
    expression: `['n', 't', ',', 'c'].map((key) => document.body.dispatchEvent(
      new KeyboardEvent('keydown', { key, metaKey: true, bubbles: true, cancelable: true })))`,
    returnByValue: true,
  });
  expect(result.value).toEqual([false, false, false, true]);
  other.quit();
  await vi.waitFor(() => expect(exit).toHaveBeenCalledWith(0));
});

test('"Quit" in the menu of a Mac ends the program, not the browser alone', async () => {
  const { other, exit, last } = await startOther(join(home, 'mac'));
  await last.loadRoute();
  // In place when the browser closes. A killed browser is replaced in the crash test, whereas here
  // its end must end the program with code 0.
  const platform = vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin');
  const connection = await other.browser!.connection();
  connection.send('Browser.close').catch(() => {});
  await vi.waitFor(() => expect(exit).toHaveBeenCalledWith(0));
  platform.mockRestore();
});

test('a browser that hangs does not keep the program from quitting', async () => {
  const browser = join(home, 'hanging-browser');
  // A browser that starts but never speaks. `exec` puts `sleep` in the place of the shell, so
  // there is a single process to stop.
  writeFileSync(browser, '#!/bin/sh\nexec sleep 60', { mode: 0o755 });
  const { other, exit, last } = await startOther(join(home, 'hanging'), { TESSALOOM_BROWSER: browser });
  // Not awaited: the route is still loading when the program quits, and must then be rejected
  // rather than hang.
  const loaded = last.loadRoute();
  other.quit();
  await expect(loaded).rejects.toThrow('The program is quitting');
  await vi.waitFor(() => expect(exit).toHaveBeenCalledWith(0));
});

test('quitting can be held back once, and then leaves nothing behind', async () => {
  const otherHome = join(home, 'other');
  const { other, exit, last } = await startOther(otherHome);
  await last.loadRoute('/last');
  // Cancels every time it is asked, yet the second `quit` goes through, so holding back counts
  // only once.
  other.on('before-quit', (event) => event.cancel());
  other.quit();
  expect(last.isDestroyed()).toBe(false);
  other.quit();
  await vi.waitFor(() => expect(exit).toHaveBeenCalledWith(0));
  expect(last.isDestroyed()).toBe(true);
  // Polled, because processes of the browser may take a moment to vanish after `exit` is called.
  await expect.poll(() => processesWith(otherHome)).toEqual([]);
});
