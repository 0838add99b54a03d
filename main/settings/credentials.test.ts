/*
 * Checks whose gateway address and key are in use, the account's or those of the settings, and how
 * long an answer of the account holds. The cache, the last failure and the known source are module
 * state that survives a test, so each test begins with the double's gateway in the settings and
 * ends signed out. Time is moved by hand to cross the cache and retry limits, and the number of
 * requests shows whether the account was really asked. Two tables at the end of the single cases
 * cover error texts and address forms.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type Doubles, startDoubles } from '../../tests/doubles';
import { secretStore, supabaseAuthService } from '../account';
import { formatEdgeFunctionError } from '../remote';
import {
  isAccountSilent,
  knownGatewaySource,
  normalizeNewApiBaseUrl,
  ownGatewayStandsIn,
  renewNewApiCredentials,
  resolveNewApiCredentials,
  updateSettings,
} from '.';
import { resetNewApiCredentials } from './credentials';

let doubles: Doubles;
beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
  vi.spyOn(console, 'warn').mockReturnValue();
});
beforeEach(async () => {
  // Only Date is faked. Real timers must go on running, or delayed answers and requests to the
  // doubles would hang.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() });
  const { url: baseUrl, key: apiKey } = doubles.gateway;
  // Replaces newApi as a whole, so nothing that an earlier test put there remains.
  await updateSettings((settings) => ({ ...settings, newApi: { baseUrl, apiKey } }));
});
afterEach(async () => {
  vi.useRealTimers();
  await supabaseAuthService.logout();
  expect(doubles.leaks()).toEqual([]);
});
afterAll(() => doubles.stop());

const path = '/functions/v1/newapi-credentials';
const signIn = () => supabaseAuthService.login(doubles.hosted.user.email, doubles.hosted.user.password);
/**
 * The count runs on through the whole file, which is why tests compare it with a value taken
 * before.
 */
const calls = () => doubles.hosted.seen({ path }).length;
/**
 * The address of the settings is normalized and gains /v1; the account's address is used as it
 * comes.
 */
const local = () => ({ source: 'local', baseUrl: `${doubles.gateway.url}/v1`, apiKey: doubles.gateway.key });

test('signed out, the key of the settings counts and the account is never asked', async () => {
  const before = calls();
  expect(await resolveNewApiCredentials()).toEqual(local());
  expect(calls()).toBe(before);
});

test('the account gives the key: once for all who ask, and again after five minutes', async () => {
  await signIn();
  const { gateway, hosted } = doubles;
  const accountId = hosted.user.id;
  const account = { source: 'supabase', baseUrl: gateway.url, apiKey: hosted.gatewayKey, accountId };
  const before = calls();
  // Both calls get the same pending promise, so they cost one request together.
  expect(await Promise.all([resolveNewApiCredentials(), resolveNewApiCredentials()])).toEqual([
    account,
    account,
  ]);
  // 299 seconds are still below the 300 that a key is kept; the 2 seconds added further down make
  // 301, and the account is asked again.
  vi.setSystemTime(Date.now() + 299_000);
  await resolveNewApiCredentials();
  expect(calls()).toBe(before + 1);
  vi.setSystemTime(Date.now() + 2000);
  await resolveNewApiCredentials();
  expect(calls()).toBe(before + 2);
});

test('after a failure the settings stand in, and the account is asked again after 30 seconds', async () => {
  await signIn();
  doubles.hosted.fail({ path }, { status: 500, json: { error: 'no key left' } });
  const before = calls();
  expect(await resolveNewApiCredentials()).toEqual(local());
  // Within the backoff no request goes out, yet the remembered failure still marks the account as
  // silent.
  expect(await resolveNewApiCredentials()).toEqual(local());
  expect(ownGatewayStandsIn()).toBe(true);
  expect(calls()).toBe(before + 1);
  // The backoff compares with less than, so at exactly 30 seconds the account is asked again.
  vi.setSystemTime(Date.now() + 30_000);
  expect((await resolveNewApiCredentials()).source).toBe('supabase');
});

test('a key without an address belongs to the gateway of the program, not to that of the settings', async () => {
  await updateSettings((settings) => ({
    ...settings,
    newApi: { ...settings.newApi, baseUrl: 'https://own.example' },
  }));
  await signIn();
  // The answer has no baseUrl. Were the address of the settings used instead, the account's key
  // would go to a foreign gateway.
  doubles.hosted.answer({ path }, { json: { apiKey: doubles.hosted.gatewayKey } });
  expect(await resolveNewApiCredentials()).toMatchObject({
    source: 'supabase',
    baseUrl: doubles.gateway.url,
  });
});

test('a key asked for before the sign-out is neither answered nor kept after it', async () => {
  await signIn();
  doubles.hosted.answer({ path }, { delay: 50, json: { apiKey: 'late', baseUrl: '' } });
  const before = calls();
  const resolving = resolveNewApiCredentials();
  // The request has to be under way before the sign-out; otherwise the session might be read only
  // afterwards, and no late answer would arise.
  await doubles.hosted.waitFor({ path }, before + 1);
  await supabaseAuthService.logout();
  // The sign-out raises the era, so the late answer is thrown away and the resolution starts over,
  // now signed out.
  expect(await resolving).toEqual(local());
  expect(await resolveNewApiCredentials()).toEqual(local());
});

test('the next account does not get the key of the one before, not even while its sign-in is not stored', async () => {
  await signIn();
  await resolveNewApiCredentials();
  vi.spyOn(console, 'warn').mockReturnValueOnce();
  // The sign-in goes through although its key cannot be stored, and the cached gateway key must be
  // dropped in that case too.
  vi.spyOn(secretStore, 'storeKey').mockRejectedValueOnce(new Error('disk full'));
  await signIn();
  const before = calls();
  await resolveNewApiCredentials();
  // One more request proves that the cache was emptied; a kept key would have answered without
  // any.
  expect(calls()).toBe(before + 1);
});

test('a reset replaces the key, for signed-in users only', async () => {
  await expect(resetNewApiCredentials()).rejects.toThrow('Must be logged into Supabase');
  await signIn();
  const { apiKey } = await resolveNewApiCredentials();
  // The lock runs the two resets one after the other, and the second makes the key of the first
  // worthless. Only the second result is therefore looked at.
  const [, fresh] = await Promise.all([resetNewApiCredentials(), resetNewApiCredentials()]);
  expect(fresh.apiKey).not.toBe(apiKey);
  expect(fresh.apiKey).toBe(doubles.hosted.gatewayKey);
  // The reset puts its key into the cache, in place of the one resolved before.
  expect(await resolveNewApiCredentials()).toEqual(fresh);
});

test('without any key, address and key are empty', async () => {
  await updateSettings((settings) => ({ ...settings, newApi: { baseUrl: 'https://a.example' } }));
  // The address is dropped along with the missing key, though the settings name one. This needs
  // NEW_API_KEY to be unset and the key store to have no gateway key.
  expect(await resolveNewApiCredentials()).toEqual({ source: 'local', baseUrl: '', apiKey: '' });
});

// The error field of a JSON answer is preferred, then the whole JSON, then the plain text. The
// relay header replaces the status in the text.
test.each([
  [{ status: 400, json: { error: 'bad' } }, 'HTTP 400: bad'],
  [{ status: 500, json: { reason: 1 } }, 'HTTP 500: {"reason":1}'],
  [{ status: 502, body: 'gone' }, 'HTTP 502: gone'],
  [{ status: 500, headers: { 'x-relay-error': 'true' }, body: 'no worker' }, 'Relay error: no worker'],
])('%o reads as %s', async (answer, text) => {
  doubles.hosted.answer({ path: '/functions/v1/any' }, answer);
  const error = await supabaseAuthService
    .getClient()
    .invoke('any')
    .catch((failure) => failure);
  expect(formatEdgeFunctionError(error)).toBe(text);
});

// Slashes at the end and known endpoint paths are cut off, and /v1 is added only where it is
// missing; a path such as /api stays in front of it.
test.each([
  ['https://a.example/v1/', 'https://a.example/v1'],
  [' https://a.example/api// ', 'https://a.example/api/v1'],
  ['https://a.example/v1/images/generations', 'https://a.example/v1'],
  ['https://a.example/v1/chat/completions/', 'https://a.example/v1'],
])('%s is used as %s', (url, normalized) => {
  expect(normalizeNewApiBaseUrl(url)).toBe(normalized);
});

test('without another gateway the last key of the account stays in use, until it is refused or somebody signs out', async () => {
  await updateSettings((settings) => ({ ...settings, newApi: { baseUrl: '' } }));
  await signIn();
  const account = await resolveNewApiCredentials();
  const fail = (times = 1) => doubles.hosted.fail({ path }, { status: 503, times });
  // Each hour exceeds both the 5 minutes of the cache and the 30 seconds of backoff, so the
  // account is asked and fails in both rounds. The old key is used again without its age being
  // renewed.
  for (let hours = 1; hours < 3; hours++) {
    vi.setSystemTime(Date.now() + 3_600_000);
    fail();
    expect(await resolveNewApiCredentials()).toEqual(account);
    expect([isAccountSilent(), ownGatewayStandsIn(), knownGatewaySource()]).toEqual([
      true,
      false,
      'supabase',
    ]);
  }
  vi.setSystemTime(Date.now() + 30_000);
  fail();
  // The refused key equals the cached one, so the cache is cleared first. The failing request then
  // leaves nothing to fall back on.
  expect((await renewNewApiCredentials(account.apiKey)).apiKey).toBe('');
  // The account is silent, but without a key of its own the user's gateway does not stand in.
  expect([isAccountSilent(), ownGatewayStandsIn()]).toEqual([true, false]);
  await supabaseAuthService.logout();
  expect([(await resolveNewApiCredentials()).apiKey, isAccountSilent()]).toEqual(['', false]);
});
