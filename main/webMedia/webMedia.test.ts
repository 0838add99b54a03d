/*
 * Runs the real handlers and the protocol against test doubles of the web servers, the gateway and
 * the account. The tests share these doubles and one stored list of hosts, so their order counts:
 * the first expects just its own two hosts in the file, and the last relies on one of them being
 * allowed.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { webMediaPageUrl } from '../../common/webMedia';
import { schemes } from '../../platform/desktop';
import { ask, dataOf } from '../../tests/askAsWindow';
import { clip, type Doubles, startDoubles } from '../../tests/doubles';
import { supabaseAuthService } from '../account';
import { followAccountStorage, registerWebMediaHandlers, registerWebMediaProtocol } from '.';

let doubles: Doubles;
beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
  registerWebMediaHandlers();
  registerWebMediaProtocol();
});
afterAll(() => doubles.stop());

async function load(address: string, headers: Record<string, string> = {}) {
  const url = webMediaPageUrl(new URL(address)).replace('/~webmedia/', 'webmedia://');
  const { signal } = new AbortController();
  const answer = await schemes.answer('webmedia', { url, method: 'GET', headers, signal });
  // A medium comes as a stream, a refusal as a string or without a body; all become text to
  // compare.
  const body =
    answer.body instanceof ReadableStream ? await text(answer.body as never) : String(answer.body ?? '');
  return { ...answer, body };
}
const allow = (...addresses: string[]) => ask('webMedia:allow', addresses);

test('only allowed hosts are asked, at every hop; one press allows those on the way', async () => {
  doubles.secureFiles.put('/film.mp4', clip);
  doubles.files.answer(
    { path: '/lead' },
    { status: 302, headers: { location: 'https://media.doubles.test/film.mp4' } },
  );
  const lead = 'http://files.doubles.test/lead';
  expect(await load(lead)).toMatchObject({ status: 403 });
  // The host is checked before the request goes out, so the server has heard nothing.
  expect(doubles.files.requests).toEqual([]);
  await allow(lead);
  // Allowing has asked for this path too, to learn where it leads, so the redirect is set up again
  // for the load.
  doubles.files.answer(
    { path: '/lead' },
    { status: 302, headers: { location: 'https://media.doubles.test/film.mp4' } },
  );
  // Both ends of a range count, so 4-7 is four bytes: the "ftyp" that follows the four size bytes
  // of an MP4. The cookie is sent to show that it goes no further.
  const { status, headers, body } = await load(lead, { range: 'bytes=4-7', cookie: 'mine' });
  expect({ status, body }).toEqual({ status: 206, body: 'ftyp' });
  expect(headers).toMatchObject({ 'content-range': `bytes 4-7/${clip.length}`, 'content-type': 'video/mp4' });
  expect(doubles.secureFiles.requests.at(-1)!.headers).not.toHaveProperty('cookie');

  const stored = JSON.parse(readFileSync(join(doubles.home, '.tessaloom/web-media-hosts.json'), 'utf8'));
  expect(stored.allowed).toEqual(['files.doubles.test', 'media.doubles.test']);
});

test('no press leads into the own network, but to the services that the user has set up', async () => {
  const secret = doubles.files.put('/secret.png', 'secret');
  // This does put the host on the list, so the 403 below comes from the check for a public
  // address.
  await allow(secret);
  expect(await load(secret)).toMatchObject({ status: 403 });
  // The first hop is allowed and answers; the refusal comes at the second, since walk decides on
  // publicOnly anew for each.
  doubles.files.answer({ path: '/inwards' }, { status: 302, headers: { location: secret } });
  expect(await load('http://files.doubles.test/inwards')).toMatchObject({ status: 403 });
  // Nobody allows this host: it counts among the user's own services, which may lie in a private
  // network.
  doubles.gateway.answer({ path: '/made.png' }, { headers: { 'content-type': 'image/png' }, body: 'made' });
  expect(await load(`${doubles.gateway.url}/made.png`)).toMatchObject({ status: 200, body: 'made' });
});

test('the storage of an account is known from its sign-in on', async () => {
  const stop = followAccountStorage();
  const { email, password } = doubles.hosted.user;
  await supabaseAuthService.login(email, password);
  const hosts = () => dataOf(ask('webMedia:listHosts'));
  // Signing in does not wait for learnStorageHost, hence the polling.
  await expect.poll(hosts).toContainEqual(expect.stringContaining(doubles.storage.host));
  await supabaseAuthService.logout();
  stop();
  // Without a session learnStorageHost returns early, so the stored host outlasts the sign-out.
  expect(await hosts()).toContainEqual(expect.stringContaining(doubles.storage.host));
});

test('a page is no medium', async () => {
  doubles.files.put('/page.html', '<script>alert(1)</script>');
  // The host is allowed since the first test, so the type alone decides: 415, not 403.
  expect(await load('http://files.doubles.test/page.html')).toMatchObject({ status: 415 });
});
