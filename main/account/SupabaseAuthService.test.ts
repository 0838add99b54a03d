/*
 * Plays the life of an account session against a doubled backend: signing in and out, restarts,
 * renewals, refusals and outages. A restart is a second service instance, which shares nothing
 * with the first but the stored refresh token. Faults are queued on the backend before the call
 * that is to meet them, and a moved `Date` carries a session past its end or past the pause after
 * a slow failure. The secret store and the backend outlive the single test, so the clean-up signs
 * out and resets the session length.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type Doubles, gate, startDoubles } from '../../tests/doubles';
import { secretStore } from './SecretStore';
import { SupabaseAuthService } from './SupabaseAuthService';

let doubles: Doubles;
let service: SupabaseAuthService;

beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
});
beforeEach(() => {
  service = new SupabaseAuthService();
});
afterEach(async () => {
  vi.useRealTimers();
  doubles.hosted.sessionSeconds = 3600;
  await service.logout();
  expect(doubles.leaks()).toEqual([]);
});
afterAll(() => doubles.stop());

const signIn = () => service.login(doubles.hosted.user.email, doubles.hosted.user.password);
const storedToken = () => secretStore.getKey('tessaloom-supabase', 'refresh_token');
/**
 * The count runs on over the whole file, so tests compare it with a value taken just before.
 */
const refreshes = () =>
  doubles.hosted.seen({ path: '/auth/v1/token', query: { grant_type: 'refresh_token' } }).length;
/** A failure counts as slow on a busy machine too, and is followed by half a minute without a refresh. */
const endPause = () => vi.setSystemTime(Date.now() + 30_000);

test('a wrong password stores nothing, and a refusal is told in the language of the user', async () => {
  expect(await service.login('anna@doubles.test', 'wrong')).toEqual({ error: '邮箱或密码不正确' });
  // The sign-in page of a hotel's network.
  doubles.hosted.fail({ path: '/auth/v1/token' }, { status: 502, body: '<!DOCTYPE html><h1>Welcome</h1>' });
  const { error } = (await service.login('anna@doubles.test', 'wrong')) as { error: string };
  expect(error).toMatch(/^连接不上服务.*（HTTP 502）$/);
  expect(await storedToken()).toBeNull();
  const before = refreshes();
  // Without a stored token the attempt ends before the backend is asked.
  expect(await service.getCurrentSession()).toEqual({ loggedIn: false });
  expect(refreshes()).toBe(before);
});

test('a restart brings the session back with one refresh for all who ask, and stores the new token', async () => {
  await signIn();
  const first = await storedToken();
  const before = refreshes();
  const restarted = new SupabaseAuthService();
  // The three calls share one promise. A second refresh with the same token would fail, since its
  // first use spends it.
  const sessions = await Promise.all([
    restarted.getCurrentSession(),
    restarted.restoreSession(),
    restarted.getCurrentSession(),
  ]);
  expect(sessions[0]).toMatchObject({ loggedIn: true, user: { name: 'Anna', email: 'anna@doubles.test' } });
  expect(refreshes()).toBe(before + 1);
  expect(await storedToken()).not.toBe(first);
  // A third instance can only start from the token that the second one stored, which shows that
  // the new one is valid.
  expect((await new SupabaseAuthService().getCurrentSession()).loggedIn).toBe(true);
});

test('a start without the backend keeps the stored token for later', async () => {
  await signIn();
  const restarted = new SupabaseAuthService();
  vi.useFakeTimers({ toFake: ['Date'] });
  // None of these counts as a refusal: a broken connection has no status, 503 is not among the
  // refusing ones, and the 403 carries no code of the backend's own. Hence the token survives all
  // three.
  for (const fault of [{ reset: true }, { status: 503 }, { status: 403, body: 'a page of some proxy' }]) {
    doubles.hosted.fail({ path: '/auth/v1/token' }, fault);
    expect(await restarted.getCurrentSession()).toEqual({ loggedIn: false });
    endPause();
  }
  expect((await restarted.getCurrentSession()).loggedIn).toBe(true);
});

test('a backend that lets everybody wait for nothing is left alone for half a minute', async () => {
  await signIn();
  const restarted = new SupabaseAuthService();
  vi.useFakeTimers({ toFake: ['Date'] });
  // 1050 ms lie just above the limit of 1000 ms that makes a failure slow. The service measures
  // with `performance.now`, which stays real because only `Date` is faked.
  doubles.hosted.fail({ path: '/auth/v1/token' }, { delay: 1050, status: 504 });
  expect(await restarted.getCurrentSession()).toEqual({ loggedIn: false });
  const before = refreshes();
  expect(await restarted.getCurrentSession()).toEqual({ loggedIn: false });
  expect(refreshes()).toBe(before);
  // The pause ends exactly at its last millisecond: 30 000 ms later the time is no longer below
  // `pausedUntil`, so the next call asks again.
  endPause();
  expect((await restarted.getCurrentSession()).loggedIn).toBe(true);
});

test('a renewed session counts also when the disk does not take it, and is stored once there is room', async () => {
  await signIn();
  const spent = await storedToken();
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // Only the first write fails, and that is the refresh token's; the user's details are stored as
  // usual. The spent token therefore stays on disk until the retry.
  vi.spyOn(secretStore, 'storeKey').mockRejectedValueOnce(new Error('disk full'));
  expect((await new SupabaseAuthService().getCurrentSession()).loggedIn).toBe(true);
  expect(warn).toHaveBeenCalledOnce();
  expect(await storedToken()).toBe(spent);
  // The retry is due after 10 000 ms. Nobody awaits its write, so the test then polls with real
  // timers until the new token has arrived.
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  await expect.poll(storedToken).not.toBe(spent);
  vi.restoreAllMocks();
});

test('a token that the backend refuses is deleted', async () => {
  await signIn();
  // The stored token is now refused with a code. A restored session has no access token to fall
  // back on, so the refusal deletes token and user details at once.
  doubles.hosted.revokeSessions();
  const restarted = new SupabaseAuthService();
  expect(await restarted.getCurrentSession()).toEqual({ loggedIn: false });
  expect(await storedToken()).toBeNull();
  expect(await secretStore.getKey('tessaloom-supabase', 'user_info')).toBeNull();
});

test('a session near its end is renewed; when that fails, the old one lasts until it expires', async () => {
  // 200 seconds are less than the margin of 300, so the session is due for renewal from its first
  // moment and each request for it tries a refresh.
  doubles.hosted.sessionSeconds = 200;
  await signIn();
  const spent = await storedToken();
  const renewed = await service.getCurrentSession();
  expect(await storedToken()).not.toBe(spent);

  // Two failures, one for each of the next two calls. In the first the session is still valid and
  // serves on; in the second, 201 seconds later, it has expired and the backend's message comes
  // through. A 500 is no refusal, so the third call can still renew it.
  doubles.hosted.fail({ path: '/auth/v1/token' }, { status: 500, json: { msg: 'out of order' }, times: 2 });
  expect((await service.getCurrentSession()).accessToken).toBe(renewed.accessToken);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 201_000 });
  expect(await service.getCurrentSession()).toEqual({ loggedIn: false, error: 'out of order' });
  endPause();
  expect((await service.getCurrentSession()).loggedIn).toBe(true);
});

test('a session whose renewal is refused lasts until it expires, and is deleted then', async () => {
  doubles.hosted.sessionSeconds = 100;
  await signIn();
  const spent = await storedToken();
  doubles.hosted.revokeSessions();
  // The refresh is refused, but the access token has time left, so `clearOnFailure` is false and
  // nothing is deleted. After 101 of its 100 seconds the same refusal clears the store.
  expect((await service.getCurrentSession()).loggedIn).toBe(true);
  expect(await storedToken()).toBe(spent);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 101_000 });
  expect(await service.getCurrentSession()).toEqual({ loggedIn: false, error: expect.any(String) });
  expect(await storedToken()).toBeNull();
});

test('an access token that the backend refuses is renewed once; with its session ended the user is signed out', async () => {
  await signIn();
  const refused = { status: 401, json: { message: 'JWT expired' } };
  const ask = () => service.getClient().read('ai_models');
  doubles.hosted.fail({ path: '/rest/v1/ai_models' }, refused);
  const before = refreshes();
  // The client hands the refused token to the service, gets a new one through a refresh and
  // repeats the call, so the caller sees no error.
  expect(await ask()).toMatchObject({ error: null });
  expect(refreshes()).toBe(before + 1);

  doubles.hosted.fail({ path: '/rest/v1/ai_models' }, refused);
  doubles.hosted.fail(
    { path: '/auth/v1/token' },
    { status: 400, json: { error_code: 'session_not_found', msg: 'Session ended' } },
  );
  // The refresh is refused too, so there is no token to repeat the call with: the caller gets the
  // first 401, and the session is forgotten.
  expect((await ask()).error).toMatchObject({ status: 401 });
  expect(await service.getCurrentSession()).toMatchObject({ loggedIn: false });
});

test('signing out wins over a refresh that is under way', async () => {
  await signIn();
  const restarted = new SupabaseAuthService();
  doubles.hosted.answer(
    { path: '/auth/v1/token' },
    { delay: 50, json: { access_token: 'late', refresh_token: 'late', user: { id: '1' } } },
  );
  const before = refreshes();
  const restoring = restarted.getCurrentSession();
  // The request must have left before the sign-out. Otherwise the restore would stop before
  // asking, and the late answer, which carries a complete session, would never be put to the test.
  await doubles.hosted.waitFor({ query: { grant_type: 'refresh_token' } }, before + 1);
  await restarted.logout();
  expect(await restoring).toEqual({ loggedIn: false });
  expect(await storedToken()).toBeNull();
});

test('a sign-in wins over a refresh that is under way', async () => {
  doubles.hosted.sessionSeconds = 200;
  await signIn();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 201_000 });
  const before = refreshes();
  const { opened, open } = gate();
  doubles.hosted.fail({ query: { grant_type: 'refresh_token' } }, { delay: opened, status: 500 });
  const asked = service.getCurrentSession();
  await doubles.hosted.waitFor({ query: { grant_type: 'refresh_token' } }, before + 1);
  // The new session has to lie outside the renewal margin, or the waiting call would try to
  // refresh it as well.
  doubles.hosted.sessionSeconds = 3600;
  await signIn();
  open();
  // The failed refresh belongs to an earlier era and is dropped. The call then finds another
  // session in place of its own and answers with that one.
  expect(await asked).toMatchObject({ loggedIn: true });
});

test('a sign-in waits for the sign-out before it, which ends all sessions of the user', async () => {
  await signIn();
  const { opened, open } = gate();
  // The sessions are ended only when the gate opens. A sign-in that had not waited would already
  // have its session by then and lose it.
  const delay = opened.then(() => doubles.hosted.revokeSessions());
  doubles.hosted.answer({ path: '/auth/v1/logout' }, { delay, status: 204 });
  const changes = [service.logout(), signIn()];
  // Gives a hasty sign-in the time to arrive.
  await service.getClient().read('home_banners');
  open();
  await Promise.all(changes);
  // The first service would answer from memory. A new instance must use the stored token, which
  // fails if the sign-out has ended that session.
  expect((await new SupabaseAuthService().getCurrentSession()).loggedIn).toBe(true);
});

test('a new password needs the old one, and the session goes on', async () => {
  const { user } = doubles.hosted;
  await signIn();
  expect(await service.changePassword('wrong', 'new')).toEqual({ error: '当前密码不正确' });
  expect(user.password).toBe('correct horse');
  expect(await service.changePassword('correct horse', 'new')).toEqual({
    message: 'Password updated successfully',
  });
  expect(user.password).toBe('new');
  // Other tests sign in with this same user object, so the old password has to return.
  user.password = 'correct horse';
  expect((await service.getCurrentSession()).loggedIn).toBe(true);
});
