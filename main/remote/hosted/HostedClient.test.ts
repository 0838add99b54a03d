/*
 * Tries the client of the hosted backend, and the saving of files, against local doubles that are
 * started once for all tests. Two clients share them: one has no token and sees what a signed-out
 * user sees, the other carries the token of the sign-in made before the first test. Tests fill
 * tables or order a failure at the doubles, then look at what the client answers. After the last
 * test the doubles must report no leaks before they are stopped.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type Doubles, gate, startDoubles } from '../../../tests/doubles';
import { explainFailure } from '../../requests';
import { HostedClient, hostedFailure, request, saveBody } from '..';

let doubles: Doubles;
let account: HostedClient;
/**
 * It can be made before the doubles run, because the client looks up the address of the backend at
 * each call.
 */
const visitor = new HostedClient();

beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
  const { email, password } = doubles.hosted.user;
  const { data } = await visitor.signIn(email, password);
  account = new HostedClient(() => data!.access_token);
});
afterAll(async () => {
  expect(doubles.leaks()).toEqual([]);
  await doubles.stop();
});

test('values hold their place in a query, whatever letters they have', async () => {
  // Comma, bracket, quote and backslash have a meaning inside a list or group, "&" and "=" in the
  // address, and the dot parts column, operator and value.
  const odd = 'a,b)"\\ & c=d.e';
  const rows = [
    { id: 1, name: odd },
    { id: 2, name: 'plain' },
    { id: 3, name: null },
  ];
  doubles.hosted.table('sfx_categories').set(rows);
  const ids = async (query: object) =>
    (await visitor.read<{ id: number }>('sfx_categories', query)).data!.map(({ id }) => id);
  expect(await ids({ where: [['name', 'eq', odd]] })).toEqual([1]);
  expect(await ids({ where: [['name', 'in', [odd, 'x']]] })).toEqual([1]);
  expect(
    await ids({
      anyOf: [
        [
          ['name', 'is', null],
          ['name', 'eq', odd],
        ],
      ],
      order: ['id.desc'],
    }),
  ).toEqual([3, 1]);
});

test('a table of any length is read whole', async () => {
  // All rows share one sort_order, so only the id tells them apart; without it in the order, pages
  // could repeat or skip rows.
  const ids = Array.from({ length: 2300 }, (_, id) => id);
  doubles.hosted.table('sfx_categories').set(ids.map((id) => ({ id, name: 'a', sort_order: 1 })));
  const query = { select: 'id', order: ['sort_order', 'id'] };
  const { data } = await visitor.readAll<{ id: number }>('sfx_categories', query);
  expect(data?.map(({ id }) => id)).toEqual(ids);
  // The failure hits a later page. The rows read until then are dropped, so no caller takes a part
  // for the whole.
  doubles.hosted.fail({ path: '/rest/v1/sfx_categories', query: { offset: '1000' } }, { status: 500 });
  expect(await visitor.readAll('sfx_categories', query)).toMatchObject({
    data: null,
    error: { status: 500 },
  });
});

test('a long list is asked for in runs', async () => {
  // With at most 100 values to a request, 250 make runs of 100, 100 and 50: the three requests
  // counted below. The other condition goes along with each run.
  const hashes = Array.from({ length: 250 }, (_, index) => `hash-${index}`);
  doubles.hosted.table('chat_uploads').set(hashes.map((content_hash) => ({ user_id: 'u', content_hash })));
  const { data } = await account.read('chat_uploads', {
    select: 'content_hash',
    where: [
      ['user_id', 'eq', 'u'],
      ['content_hash', 'in', hashes],
    ],
  });
  expect(data).toHaveLength(250);
  expect(doubles.hosted.seen({ path: '/rest/v1/chat_uploads', query: { user_id: 'eq.u' } })).toHaveLength(3);
});

test('private tables are closed to visitors, for reading and writing', async () => {
  const upload = { user_id: 'u', file_name: 'a', oss_key: 'k', content_hash: 'new', file_size: 1 };
  expect(await account.insert('chat_uploads', upload)).toEqual({ data: null, error: null, count: null });
  // Reading hides the rows and reports no error, while writing is refused with one.
  expect((await visitor.read('chat_uploads')).data).toEqual([]);
  expect((await visitor.insert('chat_uploads', upload)).error).toMatchObject({ status: 401, code: '42501' });
  expect(
    (await account.readOne('chat_uploads', { where: [['content_hash', 'eq', 'none']] })).error?.code,
  ).toBe('PGRST116');
});

test('a read never throws: no answer is an error without a status', async () => {
  doubles.hosted.fail({ path: '/rest/v1/voices' }, { reset: true });
  const { data, error } = await visitor.read('voices');
  expect([data, error?.status, error?.message]).toEqual([
    null,
    undefined,
    expect.stringContaining('Cannot reach'),
  ]);
});

// The first two differ in where the cause comes from: a reset brings its own, a 503 gets one in
// `hostedFailure`. The last two are valid JSON, but rows must be a list of plain objects.
test.each([
  [{ reset: true }, '连接不上服务'],
  [{ status: 503 }, '服务暂时出了故障'],
  [{ body: '<html>' }, '服务的回答无法识别'],
  [{ json: { status: 'maintenance' } }, '服务的回答无法识别'],
  [{ json: [null] }, '服务的回答无法识别'],
])('after %j whoever throws it tells the user "%s"', async (answer, words) => {
  doubles.hosted.fail({ path: '/rest/v1/voices' }, answer);
  const { error } = await visitor.read('voices');
  expect(explainFailure(hostedFailure(error!))).toContain(words);
});

test('in a version without the backend whoever throws it says so', async () => {
  vi.stubEnv('TESSALOOM_SERVICES_FILE', '');
  const { error } = await visitor.read('voices');
  expect(explainFailure(hostedFailure(error!, 'Failed to read'))).toBe('这要用到账号服务，这个版本没有');
  vi.unstubAllEnvs();
});

test('a file appears only when all of it has arrived', async () => {
  const folder = join(doubles.home, 'downloads');
  const address = doubles.files.put('/big.zip', 'x'.repeat(100_000));
  const heard: (number | undefined)[][] = [];
  await saveBody(await request(address), join(folder, 'whole.zip'), (...progress) => heard.push(progress));
  expect(heard.at(-1)).toEqual([100_000, 100_000]);
  doubles.files.fail({ path: '/big.zip' }, { body: 'x'.repeat(100_000), cutAfter: 50_000 });
  await expect(saveBody(await request(address), join(folder, 'cut.zip'))).rejects.toThrow();

  // The computer slept, and the connection is dead without knowing it.
  const heardHalf = gate();
  doubles.files.answer({ path: '/big.zip' }, { body: halfAndSilence() });
  const response = await request(address);
  // Faked only now, so that the request above ran on real time. Other timing functions stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // The expectation is attached before the clock moves, so the rejection never stands without a
  // handler.
  const stalled = expect(saveBody(response, join(folder, 'half.zip'), heardHalf.open)).rejects.toMatchObject({
    name: 'TimeoutError',
  });
  // The first half must have been heard before time is moved on; otherwise the silence would not
  // be one in the middle of the file.
  await heardHalf.opened;
  await vi.advanceTimersByTimeAsync(60_000);
  await stalled;
  vi.useRealTimers();
  // Neither the cut nor the stalled download leaves anything behind, not even under another name.
  expect(readdirSync(folder)).toEqual(['whole.zip']);
  expect(readFileSync(join(folder, 'whole.zip'))).toHaveLength(100_000);
});

async function* halfAndSilence() {
  yield 'x'.repeat(50_000);
  await new Promise(() => undefined);
}
