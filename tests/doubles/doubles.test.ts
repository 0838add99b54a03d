import { afterAll, beforeAll, expect, test } from 'vitest';
import { HostedClient, request } from '../../main/remote';
import { serviceConfig } from '../../main/service-config';
import { type Doubles, pollAnswer, startDoubles } from '.';

let doubles: Doubles;
beforeAll(async () => {
  doubles = await startDoubles();
  // The tests below give HostedClient and serviceConfig no addresses, so these must lead to the
  // doubles before the first test runs.
  doubles.useHere();
});
afterAll(() => doubles.stop());

test('scripted answers come first and in order, then the service’s own', async () => {
  const { gateway } = doubles;
  const ask = () =>
    request(`${gateway.url}/v1/models`, { auth: { value: `Bearer ${gateway.key}`, origin: gateway.url } });
  // Matches because ask sends a Bearer header. It covers two requests, the 500 scripted next
  // covers one, and the fourth request gets the double's own 200.
  gateway.fail({ path: '/v1/models', headers: { authorization: /^Bearer / } }, { status: 429, times: 2 });
  gateway.answer({ path: '/v1/models' }, { status: 500 });
  // The awaits inside the array run one after the other, so the statuses stand in the order of the
  // requests.
  expect([(await ask()).status, (await ask()).status, (await ask()).status, (await ask()).status]).toEqual([
    429, 429, 500, 200,
  ]);
});

test('what tests do by calls can be done by hand', async () => {
  const post = (address: string, args: object) =>
    request(address, { method: 'POST', body: JSON.stringify(args) });
  const rows = [{ id: 'b1', title: 'Hello', sort_order: 1 }];
  // The same path exists only where a double offers that control: the hosted service takes the
  // rows, while the files double answers 404 below.
  await post(`${doubles.hosted.url}/__double/table`, { name: 'home_banners', rows });
  expect((await new HostedClient().read('home_banners')).data).toMatchObject(rows);
  expect((await post(`${doubles.files.url}/__double/table`, {})).status).toBe(404);
});

test('a body can break off, and files come in ranges', async () => {
  const address = doubles.files.put('/a.txt', '0123456789');
  // Four of the ten bytes arrive before the line breaks. Reading the text must then reject and not
  // pass off '0123' as the whole file. The script serves one request, so the next one gets the
  // real file.
  doubles.files.fail({ path: '/a.txt' }, { body: '0123456789', cutAfter: 4 });
  await expect((await request(address)).text()).rejects.toThrow();
  // Both ends of a range count, so 3-5 is three bytes out of ten.
  const part = await request(address, { headers: { Range: 'bytes=3-5' } });
  expect([part.status, await part.text(), part.headers.get('content-range')]).toEqual([
    206,
    '345',
    'bytes 3-5/10',
  ]);
});

test('a secret where it does not belong is found', async () => {
  // Its stop rejects at the end of this test; with the shared set that would happen in afterAll.
  const stray = await startDoubles();
  // The gateway's key goes to the files double, where it has no business, and the leak names both
  // of them and the request.
  await request(stray.files.url, { headers: { 'x-key': `Bearer ${stray.gateway.key}` } });
  expect(stray.leaks()).toEqual(['gateway key went to files: GET /']);
  // A request that no route knows is remembered, and it comes to light only when the set is
  // stopped.
  await request(`${stray.search.url}/unheard-of`);
  await expect(stray.stop()).rejects.toThrow('The search stand-in does not know: GET /unheard-of');
});

test('names stand for other hosts, also with their own certificate', async () => {
  doubles.files.put('/page.html', 'public');
  doubles.secureFiles.put('/film.mp4', 'film');
  const read = async (address: string) => (await request(address, { publicOnly: true })).text();
  expect(await read('http://files.doubles.test/page.html')).toBe('public');
  // Goes over https, so the name must also be one that the doubles' certificate covers: a single
  // word below doubles.test.
  expect(await read('https://media.doubles.test/film.mp4')).toBe('film');
});

test('stock media, search and page reader answer where the service settings say', async () => {
  const { photosBaseUrl, gifsBaseUrl, searchBaseUrl, pageReaderBaseUrl } = serviceConfig();
  const json = async (address: string, headers = {}) => (await request(address, { headers })).json();
  // Of 45 photos the first two pages of 20 take 40, so page 3 holds five and begins with id 41.
  // The pattern below checks just the length and the first entry.
  const photos = await json(`${photosBaseUrl}search?query=cat&page=3&per_page=20`, {
    Authorization: doubles.photos.key,
  });
  expect(photos).toMatchObject({ total_results: 45, photos: { length: 5, 0: { id: 41 } } });
  expect((await request(photos.photos[0].src.original)).headers.get('content-type')).toBe('image/png');
  // Of 60 gifs, 50 are skipped, so 10 are left although 25 are asked for.
  const gifs = await json(`${gifsBaseUrl}gifs/trending?offset=50&limit=25&api_key=${doubles.gifs.key}`);
  expect(gifs).toMatchObject({ data: { length: 10 }, pagination: { total_count: 60 } });
  expect(await json(`${searchBaseUrl}/search?q=tea&format=json`)).toMatchObject({
    results: [{ title: 'About tea' }],
  });
  doubles.pages.put('https://example.com/a?b=1', 'Tea', 'Leaves.');
  const page = await request(`${pageReaderBaseUrl}https://example.com/a?b=1`);
  // The s flag lets the dot run across line breaks, so further lines may stand between the title
  // and the text.
  expect(await page.text()).toMatch(/^Title: Tea\n\n.*Leaves\.$/s);
});

test('accounts have sessions of their own, which can end before their time', async () => {
  doubles.hosted.addUser('ben@doubles.test', 'battery staple');
  const { data } = await new HostedClient().signIn('ben@doubles.test', 'battery staple');
  // The token is handed over as a function, so the client asks for it and does not sign in itself.
  const ben = new HostedClient(() => data!.access_token);
  expect(await ben.invoke('newapi-account', { days: 7 })).toMatchObject({ user: { username: 'ben' } });
  // Ends the access token only. The refresh token still works afterwards, but just once: its
  // second use gives an error.
  doubles.hosted.expireSessions();
  expect((await ben.read('voices')).error?.status).toBe(401);
  expect((await ben.refresh(data!.refresh_token!)).data?.user?.email).toBe('ben@doubles.test');
  expect((await ben.refresh(data!.refresh_token!)).error).not.toBeNull();
});

test('the storage knows its bucket in the path as well as in the host name', async () => {
  const { securityToken: stsToken, endpoint, ...keys } = doubles.storage.issueCredentials();
  const headers = { authorization: `OSS ${keys.accessKeyId}:signature`, 'x-oss-security-token': stsToken };
  // Here the bucket is the first part of the path. It must not become part of the object's name,
  // which is 'folder/a.txt' alone.
  await request(`${endpoint}/${keys.bucket}/folder/a.txt`, { method: 'PUT', headers, body: 'a' });
  expect(doubles.storage.objects.get('folder/a.txt')?.bytes.toString()).toBe('a');
});

test('a task answer takes the shape asked for', () => {
  // One layer wraps the answer in data, and each dot in a field's name goes one object deeper.
  const shape = { layer: 1, statusField: 'output.task_status', urlField: 'output.video_url' } as const;
  expect(pollAnswer({ status: 'SUCCEEDED', url: 'u', ...shape })).toEqual({
    data: { output: { task_status: 'SUCCEEDED', video_url: 'u' } },
  });
  // Without a layer nothing is wrapped, and [] after a name makes a list with one entry. A status
  // that is not given does not appear.
  expect(pollAnswer({ url: 'u', urlField: 'results[].fileUrl' })).toEqual({ results: [{ fileUrl: 'u' }] });
});
