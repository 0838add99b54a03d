/*
 * Checks which proxy `proxyFor` picks from the environment, and that `fetch`, agents for other
 * libraries, `openPublic` and the variables for started programs follow that choice. Tests that
 * send requests run a proxy double on this machine, often with a mirror behind it, and compare the
 * answer with what the proxy was asked. They share an environment that is cleared before each
 * test, and a table of names in place of DNS.
 */
import { createServer, type IncomingMessage } from 'node:http';
import { get } from 'node:https';
import type { AddressInfo } from 'node:net';
import { Agent } from 'undici';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { certificate } from '../../../tests/doubles/certificate';
import { startProxy } from '../../../tests/doubles/proxy';
import { hideSecrets } from '../../secrets';
import { networkVariables, openPublic, proxyAgentFor, proxyFor } from '..';
import { ProxyDispatcher } from './ProxyDispatcher';

/**
 * Host to addresses for the mocked look-up. Entries outlive the test that sets them; a host
 * without one fails to resolve.
 */
const names = new Map<string, string[]>();
// Vitest lifts this call above the imports, so the factory may touch `names` only inside `lookup`,
// which runs later.
vi.mock('node:dns/promises', () => ({
  lookup: async (host: string) => {
    const addresses = names.get(host);
    if (!addresses) throw new Error('ENOTFOUND');
    return addresses.map((address) => ({ address, family: address.includes(':') ? 6 : 4 }));
  },
}));

// Both spellings are read, so both are unset: a proxy configured where the tests run would
// otherwise change their results.
beforeEach(() => {
  for (const name of ['http_proxy', 'https_proxy', 'no_proxy']) {
    for (const written of [name, name.toUpperCase()]) vi.stubEnv(written, undefined);
  }
});
afterEach(() => vi.unstubAllEnvs());

const OFFICE = 'http://proxy.office:8080';

// Undefined as the last column means the direct way. A SOCKS value yields no proxy, so HTTP_PROXY,
// next in order, counts. `side.example` does not cover `outside.example`, since a name above must
// end at a dot. `outside.example:443` does: https without a port counts as 443, and the entry is
// compared again with `:443` cut off. Nobody listens at port 2, so that proxy is passed over.
test.each<[string, Record<string, string>, string, string | undefined]>([
  ['no variable', {}, 'https://outside.example', undefined],
  [
    'the one for its scheme',
    { HTTP_PROXY: 'http://a', HTTPS_PROXY: OFFICE },
    'https://outside.example',
    OFFICE,
  ],
  ['the other one in its place', { HTTP_PROXY: OFFICE }, 'https://outside.example', OFFICE],
  ['none for plain addresses', { HTTPS_PROXY: OFFICE }, 'http://outside.example', undefined],
  ['small letters first', { https_proxy: OFFICE, HTTPS_PROXY: 'http://a' }, 'wss://outside.example', OFFICE],
  ['an address without its scheme', { HTTPS_PROXY: 'proxy.office:8080' }, 'https://outside.example', OFFICE],
  ['SOCKS', { HTTPS_PROXY: 'socks5://127.0.0.1:1', HTTP_PROXY: OFFICE }, 'https://outside.example', OFFICE],
  ['nonsense', { HTTPS_PROXY: 'http://:%zz:@' }, 'https://outside.example', undefined],
  ['a name above', { HTTPS_PROXY: OFFICE, NO_PROXY: 'a.b, .example' }, 'https://outside.example', undefined],
  ['another name', { HTTPS_PROXY: OFFICE, NO_PROXY: 'side.example' }, 'https://outside.example', OFFICE],
  [
    'its port',
    { HTTPS_PROXY: OFFICE, no_proxy: 'outside.example:443' },
    'https://outside.example',
    undefined,
  ],
  ['everything', { HTTPS_PROXY: OFFICE, NO_PROXY: '*' }, 'https://outside.example', undefined],
  ['a number at home', { HTTP_PROXY: OFFICE }, 'http://192.168.1.5:3000', undefined],
  ['a name that only a home has', { HTTP_PROXY: OFFICE }, 'http://nas.lan:3000', undefined],
  ['a name for an inner address', { HTTP_PROXY: OFFICE }, 'http://inner.example', undefined],
  ['a made-up address', { HTTP_PROXY: OFFICE }, 'http://vpn.example', OFFICE],
  ['a closed program', { HTTPS_PROXY: 'http://127.0.0.1:2' }, 'https://outside.example', undefined],
])('the way of an address: %s', async (_, variables, address, proxy) => {
  vi.spyOn(console, 'warn').mockReturnValue();
  names.set('inner.example', ['10.1.2.3', 'fd00::1']).set('vpn.example', ['198.18.0.9', 'fc00::9']);
  for (const [name, value] of Object.entries(variables)) vi.stubEnv(name, value);
  expect((await proxyFor(address))?.address).toBe(proxy);
});

/**
 * When a dispatcher fails, `fetch` rejects with the dispatcher's error as `cause`, which is where
 * the tests look for codes.
 */
const ask = (address: string) =>
  fetch(address, { dispatcher: new ProxyDispatcher(new Agent()) } as RequestInit);

/** Answers with the host and path that it was asked for. */
async function startMirror() {
  const mirror = createServer((asked, response) => response.end(`${asked.headers.host}${asked.url}`));
  await new Promise<void>((ready) => mirror.listen(0, '127.0.0.1', ready));
  return { url: `http://127.0.0.1:${(mirror.address() as AddressInfo).port}`, stop: () => mirror.close() };
}

test('a proxy on this machine is used while its program is there', async () => {
  const mirror = await startMirror();
  const proxy = await startProxy({ hosts: { 'outside.example': mirror.url } });
  vi.stubEnv('HTTP_PROXY', proxy.host);
  expect(await (await ask('http://outside.example/page')).text()).toBe('outside.example/page');
  expect(proxy.asked).toEqual(['GET http://outside.example/page']);
  proxy.stop();
  mirror.stop();
  // `isListening` remembers only silence, not success, so it tries again, finds nobody, and the
  // request goes directly to a name that does not resolve.
  await expect(ask('http://outside.example/page')).rejects.toMatchObject({ cause: { code: 'ENOTFOUND' } });
});

test.each([
  [407, 'PROXY_LOGIN', 'The proxy in HTTPS_PROXY refused the name or password (HTTP 407)'],
  [403, 'PROXY_ADDRESS', 'The proxy in HTTPS_PROXY refused the address (HTTP 403)'],
  [502, 'PROXY_FAILED', 'The proxy in HTTPS_PROXY refused the address (HTTP 502)'],
])('what a proxy refuses with %i says so, and names its variable', async (refusal, code, message) => {
  const proxy = await startProxy({ refusal });
  vi.stubEnv('HTTPS_PROXY', proxy.host);
  await expect(ask('https://outside.example')).rejects.toMatchObject({ cause: { code, message } });
  // The refusal comes at CONNECT, before any TLS with the host, and is not followed by a second
  // try.
  expect(proxy.asked).toEqual(['CONNECT outside.example:443']);
  proxy.stop();
});

test('the login goes to the proxy as it was meant, and into no text', async () => {
  const password = '100%sure!';
  const proxy = await startProxy({ login: `me:${password}` });
  const codeFor = async (written: string, address: string) => {
    for (const variable of ['HTTP_PROXY', 'HTTPS_PROXY'])
      vi.stubEnv(variable, `http://${written}@${proxy.host}`);
    const response = await ask(address).catch(({ cause }) => cause);
    return response.code ?? response.status;
  };
  // `%su` is no valid escape, so `decode` keeps the password as written, while `%25` below decodes
  // to the same `100%sure!`. Both logins pass; the 502 that follows is an error after CONNECT, but
  // an ordinary response over plain http.
  expect(await codeFor(`me:${password}`, 'https://outside.example')).toBe('PROXY_FAILED');
  expect(await codeFor('me:100%25sure!', 'http://outside.example')).toBe(502);
  expect(await codeFor('me:wrong', 'https://outside.example')).toBe('PROXY_LOGIN');
  expect(await codeFor('me:wrong', 'http://outside.example')).toBe('PROXY_LOGIN');
  proxy.stop();
  const header = Buffer.from(`me:${password}`).toString('base64');
  // Holds only after the requests above, because reading the variables is what remembers both
  // texts. The password has nine characters, one more than the minimum.
  expect(hideSecrets(`${password} and ${header}`)).toBe('*** and ***');
});

test('a library with connections of its own goes the same way', async () => {
  const mirror = await startMirror();
  const proxy = await startProxy({ hosts: { 'outside.doubles.test': mirror.url }, login: 'a:b' });
  const url = 'https://outside.doubles.test/page';
  expect(await proxyAgentFor(url)).toBeUndefined();
  vi.stubEnv('HTTPS_PROXY', `a:b@${proxy.host}`);
  const agent = await proxyAgentFor(url);
  // The mirror speaks plain HTTP, so TLS ends at the proxy double, and `get` must be told to trust
  // its certificate.
  const answer = await new Promise<IncomingMessage>((resolve, reject) =>
    get(url, { agent, ca: certificate.cert }, resolve).on('error', reject),
  );
  expect((await answer.toArray()).join('')).toBe('outside.doubles.test/page');
  proxy.stop();
  mirror.stop();
});

test.each(['http', 'https'])('a film’s picture at an %s address comes through the proxy', async (scheme) => {
  const mirror = await startMirror();
  const proxy = await startProxy({ hosts: { 'outside.doubles.test': mirror.url }, login: 'a:b' });
  for (const variable of ['HTTP_PROXY', 'HTTPS_PROXY']) vi.stubEnv(variable, `a:b@${proxy.host}`);
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0');
  const answer = await openPublic(`${scheme}://outside.doubles.test/page?a=1#b`);
  expect((await answer.toArray()).join('')).toBe('outside.doubles.test/page?a=1');
  await expect(openPublic(`${scheme}://nas.lan/page`)).rejects.toThrow('not allowed');
  // Still one: the home name was refused before the proxy heard of it.
  expect(proxy.asked).toHaveLength(1);
  proxy.stop();
  mirror.stop();
});

test('a tool server learns of the office, and keeps what the user has set for it', () => {
  vi.stubEnv('NODE_EXTRA_CA_CERTS', '/office.pem');
  vi.stubEnv('HTTPS_PROXY', 'http://127.0.0.1:7890');
  // A proxy on this machine is not passed on, and without another one NO_PROXY is left out too.
  expect(networkVariables()).toEqual({ NODE_EXTRA_CA_CERTS: '/office.pem' });
  vi.stubEnv('HTTPS_PROXY', OFFICE);
  vi.stubEnv('HTTP_PROXY', OFFICE);
  vi.stubEnv('NO_PROXY', 'wiki.office,localhost');
  const exempt = 'wiki.office,localhost,127.0.0.1,::1';
  // Names are compared in small letters, so the user's `https_proxy` keeps out `HTTPS_PROXY`.
  // `localhost` is in both lists but appears once.
  expect(networkVariables({ https_proxy: 'http://mine' })).toEqual({
    NODE_EXTRA_CA_CERTS: '/office.pem',
    HTTP_PROXY: OFFICE,
    NO_PROXY: exempt,
    no_proxy: exempt,
  });
});
