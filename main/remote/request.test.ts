/*
 * Tries `request` against small servers on this machine, and against a mocked fetch where a server
 * could not show the case. A test gives `serve` a handler and gets back the address to call; the
 * servers stay open until all tests are done. Names such as gateway.example reach a local server
 * through the `hosts` of the service settings. Those settings are shared, so they are emptied
 * after each test.
 */
import { getEventListeners } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { serviceConfig } from '../service-config';
import { NoAnswer, request } from '.';

const servers: ReturnType<typeof createServer>[] = [];
afterAll(() => servers.forEach((server) => void server.close()));
afterEach(() => {
  serviceConfig().hosts = {};
});

async function serve(answer: (request: IncomingMessage, response: ServerResponse) => void): Promise<string> {
  // Port 0 lets the system choose a free one, which can be read only once the server listens.
  const server = createServer(answer).listen(0, '127.0.0.1');
  servers.push(server);
  await new Promise((listening) => server.once('listening', listening));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

test('a secret goes only to the origin it belongs to, redirects included', async () => {
  // A missing header is answered as the text "undefined", which the comparison below expects
  // twice.
  const foreign = await serve((asked, response) => response.end(String(asked.headers.authorization)));
  const home = await serve((asked, response) => {
    if (asked.url === '/away') response.writeHead(302, { location: `${foreign}/v1/videos/1` }).end();
    else if (asked.url === '/near') response.writeHead(302, { location: '/here' }).end();
    else response.end(asked.headers.authorization);
  });
  // The origin is given with a path, yet the key also goes to /near and /here: only scheme, host
  // and port count.
  const auth = { value: 'Bearer key', origin: `${home}/v1` };
  const answers = [`${home}/near`, `${home}/away`, `${foreign}/v1/videos/1`].map(async (address) =>
    (await request(address, { auth })).text(),
  );
  expect(await Promise.all(answers)).toEqual(['Bearer key', 'undefined', 'undefined']);
});

// The first redirect changes only http to https on the same host, so method and key survive a 301.
// The second leads to another host: the POST becomes a GET and the key stays behind.
test('an order that is sent on to https arrives there, with its key', async () => {
  const fetch = vi.spyOn(globalThis, 'fetch');
  const led = (location: string) => new Response(null, { status: 301, headers: { location } });
  fetch.mockResolvedValueOnce(led('https://gateway.example/v1/models'));
  fetch.mockResolvedValueOnce(led('https://other.example/v1/models'));
  fetch.mockResolvedValueOnce(new Response('taken'));
  const auth = { value: 'Bearer key', origin: 'http://gateway.example/v1' };
  await request('http://gateway.example/v1/models', { method: 'POST', body: 'order', auth });
  const sent = fetch.mock.calls.map(([, init]) => [
    init?.method,
    new Headers(init?.headers).has('authorization'),
  ]);
  fetch.mockRestore();
  expect(sent).toEqual([
    ['POST', true],
    ['POST', true],
    ['GET', false],
  ]);
});

test('a key that cannot be sent is not repeated in the failure', async () => {
  // A header cannot hold a line break. The whole message is compared below, so neither half of the
  // key can be in it.
  const auth = { value: 'Bearer sk-first\nsk-second', origin: 'http://gateway.example' };
  const failure = await request('http://gateway.example', { auth }).catch((error) => error.message);
  expect(failure).toBe('The key holds characters that no key can have');
});

test('a posted form becomes a plain read after 303, and stays a post after 307', async () => {
  const server = await serve(async (asked, response) => {
    // The path names the status: /303 answers with 303 and leads to /end, which tells the method
    // and body that arrived.
    if (asked.url !== '/end')
      return response.writeHead(Number(asked.url!.slice(1)), { location: '/end' }).end();
    let body = '';
    for await (const piece of asked) body += piece;
    response.end(`${asked.method} ${body}`);
  });
  const post = async (status: number) =>
    (await request(`${server}/${status}`, { method: 'POST', body: 'text' })).text();
  // Nothing follows the space because the body was dropped along with the POST.
  expect(await post(303)).toBe('GET ');
  expect(await post(307)).toBe('POST text');
});

test('limits for headers, whole body and size', async () => {
  const server = await serve((asked, response) => {
    // /silent never sends headers, /slow sends ten bytes and stays open, /whole ends after them,
    // and /broken loses its connection.
    if (asked.url === '/silent') return;
    response.write('0123456789');
    if (asked.url === '/whole') response.end();
    if (asked.url === '/broken') setImmediate(() => response.destroy());
  });
  await expect(request(`${server}/silent`, { headersWithin: 30 })).rejects.toThrow(
    'request timed out after 30ms',
  );
  // On a busy machine the time may be up before the headers are there.
  const slow = request(`${server}/slow`, { headersWithin: 5000, within: 60 });
  await expect(slow.then((answer) => answer.text())).rejects.toThrow('request timed out after 60ms');
  // The limit itself is still allowed: ten bytes fail at 9 and pass at 10. The request succeeds
  // either way; it is the reading of the body that fails.
  const large = await request(`${server}/whole`, { maxBytes: 9 });
  await expect(large.text()).rejects.toThrow('larger than 9 bytes');
  expect(await (await request(`${server}/whole`, { maxBytes: 10 })).text()).toBe('0123456789');
  const broken = await request(`${server}/broken`);
  await expect(broken.text()).rejects.toThrow('The connection broke off');
});

test('an answer that came while the computer slept is there on waking', async () => {
  const server = await serve((_, response) => {
    response.end('good morning');
    // This blocks the whole thread for 1.5 seconds, server and client alike, as sleep would. On
    // waking both limits of 300 ms are long over while the answer is already waiting, and the
    // answer must win.
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1500);
  });
  const answer = await request(server, { headersWithin: 300, within: 300 });
  expect(await answer.text()).toBe('good morning');
});

test('a request that has ended leaves nothing with the signal of its caller', async () => {
  const fetch = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response('done'));
  await (await request('http://gateway.example', { signal: new AbortController().signal })).text();
  // This is the signal that fetch was given. A listener left on it would outlive the request, and
  // they would pile up with a signal that is used for many.
  expect(getEventListeners(fetch.mock.lastCall![1]!.signal!, 'abort')).toEqual([]);
  fetch.mockRestore();
});

test('an answer of any status is an answer', async () => {
  // The Response constructor accepts only 200 to 599, so an answer with 999 cannot simply be
  // rebuilt with its own status.
  const server = await serve((_, response) => response.writeHead(999, 'Go away').end('robot'));
  const answer = await request(server);
  expect([answer.status, answer.statusText, answer.ok, await answer.text()]).toEqual([
    999,
    'Go away',
    false,
    'robot',
  ]);
});

test('a call whose caller gives up ends with the reason given', async () => {
  const server = await serve(() => undefined);
  const caller = new AbortController();
  const call = request(server, { signal: caller.signal });
  caller.abort();
  await expect(call).rejects.toMatchObject({ name: 'AbortError' });
});

test('a service that is not set up or not there fails without a token in the text', async () => {
  await expect(request('')).rejects.toThrow(NoAnswer);
  const gone = await serve(() => undefined);
  // Taken off the list because it is closed here. Its port then has no listener, which gives the
  // refused connection.
  const server = servers.pop()!;
  await new Promise((closed) => server.close(closed));
  const failure = await request(`${gone}/bot123:secret/getMe`).catch((error) => error);
  expect(failure).toBeInstanceOf(NoAnswer);
  // The pattern covers the message from start to end, so the path with the token cannot be in it.
  expect(failure.message).toMatch(/^Cannot reach 127\.0\.0\.1:\d+: ECONNREFUSED$/);
});

test('addresses named by a page are refused when they lead inside, also by name and by redirect', async () => {
  const inner = await serve((_, response) => response.end('inner'));
  const port = new URL(inner).port;
  const page = await serve((_, response) => response.writeHead(302, { location: inner }).end());
  serviceConfig().hosts = { 'pages.example': new URL(page).host };

  // With no redirects allowed, the 302 itself is the answer and not a failure.
  expect(await (await request('http://pages.example/a', { redirects: 0 })).status).toBe(302);
  for (const address of [
    inner,
    `http://localhost:${port}`,
    `http://[::1]:${port}`,
    'http://pages.example/a',
  ]) {
    await expect(request(address, { publicOnly: true }), address).rejects.toThrow('not allowed');
  }
});

test('a gateway leads inside only when it is at home itself', async () => {
  const inner = await serve((asked, response) => response.end(`inner ${asked.method}`));
  const gateway = await serve((_, response) => response.writeHead(307, { location: inner }).end());
  serviceConfig().hosts = { 'gateway.example': new URL(gateway).host };

  const order = { method: 'POST', body: 'order' };
  // This gateway is given by its local address, so it may lead to another local one, and 307 keeps
  // the POST. Under the name gateway.example the same server may not.
  expect(await (await request(gateway, { ...order, ledBy: gateway })).text()).toBe('inner POST');
  const ledBy = 'http://gateway.example';
  await expect(request(ledBy, { ...order, ledBy })).rejects.toThrow('not allowed');
  // The rule also holds for an address called directly, without a redirect.
  await expect(request(inner, { ledBy })).rejects.toThrow('not allowed');
  await expect(request('file:///etc/passwd', { ledBy: gateway })).rejects.toThrow('Only web addresses');
  // A data address carries its content in itself and leads nowhere, so it is allowed even where a
  // local address is not.
  expect(await (await request('data:text/plain,made', { ledBy })).text()).toBe('made');
});

test('a silence ends a request, however much has come before', async () => {
  const server = await serve(async (asked, response) => {
    if (asked.url === '/silent') return;
    // Five pieces 100 ms apart take about 500 ms, more than the 300 allowed, but no single gap is
    // that long. /stuck sends the same pieces and then never ends, so its last silence runs out.
    for (let piece = 0; piece < 5; piece++) {
      response.write('.');
      await new Promise((next) => setTimeout(next, 100));
    }
    if (asked.url === '/slow') response.end();
  });
  expect(await (await request(`${server}/slow`, { silentFor: 300 })).text()).toBe('.....');
  await expect(request(`${server}/silent`, { silentFor: 30 })).rejects.toThrow('nothing came for 30ms');
  const stuck = await request(`${server}/stuck`, { silentFor: 300 });
  await expect(stuck.text()).rejects.toMatchObject({ name: 'TimeoutError' });
});

test('a failure of the wrapped fetch is told as it is', async () => {
  // This error has no cause to name, so its own message must stand after the host.
  const fetching = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('fetch failed'));
  await expect(request('http://gateway.example')).rejects.toThrow(
    'Cannot reach gateway.example: fetch failed',
  );
  fetching.mockRestore();
});

test('a body that never ends keeps nobody waiting, also when fetch overlooks the signal', async () => {
  // Its `pull` never settles and the mocked fetch ignores the signal, so only the limit of
  // `request` itself can end the reading.
  const silent = new ReadableStream({ pull: () => new Promise(() => undefined) });
  const fetch = vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(new Response(silent));
  const response = await request('http://gateway.example', { within: 20 });
  await expect(response.text()).rejects.toThrow('timed out');
  fetch.mockRestore();
});
