/*
 * Sends the settings and validation requests as a window would, and lets them run against local
 * doubles of the gateway, the hosted service and a file server. All tests share one set of doubles
 * and one home folder, so settings saved by one test are still there in the next. The session, by
 * contrast, is ended after each test.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { AppSettings } from '../../common/settings';
import { ask, dataOf } from '../../tests/askAsWindow';
import { type Doubles, startDoubles, tone } from '../../tests/doubles';
import { supabaseAuthService } from '../account';
import { registerSettingsHandlers, registerValidationHandlers, updateSettings } from '.';
import { PreflightValidationService } from './preflight/PreflightValidationService';

let doubles: Doubles;
const refreshObserver = vi.fn();
const validate = (payload: object) => ask('settings:validateApiKey', payload);

beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
  // Many tests provoke failures on purpose, and their log lines would drown the report.
  for (const method of ['warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  registerSettingsHandlers(refreshObserver);
  registerValidationHandlers();
});
beforeEach(() => {
  // Clears the count of calls, which the first test relies on, and any rejection that was set up
  // but not used.
  refreshObserver.mockReset();
});
afterEach(async () => {
  // Also runs for tests that did not sign in. A session left over would make the account's gateway
  // the one in use for the next test.
  await supabaseAuthService.logout();
  expect(doubles.leaks()).toEqual([]);
});
afterAll(() => doubles.stop());

const signIn = () => supabaseAuthService.login(doubles.hosted.user.email, doubles.hosted.user.password);

test('a window sees no key, and saving what it sees changes none', async () => {
  const shown: AppSettings = await dataOf(ask('settings:get'));
  expect(JSON.stringify(shown)).not.toContain(doubles.gateway.key);
  // With the shown record as base, the theme is the one difference.
  const saved = await dataOf(ask('settings:save', { settings: { ...shown, theme: 'dark' }, base: shown }));
  expect(saved).toEqual({ ...shown, theme: 'dark' });
  expect(refreshObserver).toHaveBeenCalledOnce();
  // The shown value is not the key, as checked above. That it still validates means that the save
  // did not write it over the stored key.
  expect(await validate({ apiKey: shown.newApi.apiKey })).toMatchObject({ data: { valid: true } });

  // The settings are already written when the refresh rejects, so the answer is an error while the
  // file below holds the new theme.
  refreshObserver.mockRejectedValueOnce(new Error('no model'));
  expect(await ask('settings:save', { settings: { theme: 'light' } as AppSettings })).toEqual({
    success: false,
    error: 'no model',
  });
  // Read from the disk, not through a request, to see what was really stored. The address shows
  // that saving one field left the others alone.
  const stored = await readFile(join(doubles.home, '.tessaloom', 'settings.json'), 'utf8');
  expect(JSON.parse(stored)).toMatchObject({ theme: 'light', newApi: { baseUrl: doubles.gateway.url } });
});

test('a window that saves the whole record changes only what it changed since it saw it', async () => {
  // Takes one optional setting out of the record, as a window does that clears it.
  const { inspirationAdFilter: _, ...shown }: AppSettings = await dataOf(ask('settings:get'));
  // Stands for a change made elsewhere after the window has read.
  await updateSettings((current) => ({ ...current, observabilityEnabled: true, activePersonaId: 'anna' }));
  // Sends no base. The record still counts as whole, so it is compared with what this window was
  // shown, and just the voice and the missing filter are taken as changes.
  const saved = await dataOf(ask('settings:save', { settings: { ...shown, defaultVoice: 'Ethan' } }));
  expect(saved).toMatchObject({ observabilityEnabled: true, activePersonaId: 'anna', defaultVoice: 'Ethan' });
  // A setting that was shown and is now absent counts as removed, not as untouched.
  expect(saved).not.toHaveProperty('inspirationAdFilter');
});

test('a refused save is explained in the language that was saved last', async () => {
  const save = (settings: Partial<AppSettings>) =>
    ask('settings:save', { settings: settings as AppSettings });
  // Each save of a language takes effect for the next error. The folder `films` is refused because
  // it is not a full path.
  await save({ language: 'en' });
  expect(await save({ projectDir: 'films' })).toMatchObject({ error: expect.stringMatching(/full path/) });
  await save({ language: 'zh' });
  expect(await save({ projectDir: 'films' })).toMatchObject({ error: expect.stringMatching(/完整路径/) });
});

test('the key in use is tested at its own address only, a typed key where the user says', async () => {
  await signIn();
  // Signed in, the credentials are those of the account, and the window gets a preview of the key.
  expect(await dataOf(ask('settings:getNewApiCredentials'))).toEqual({
    source: 'supabase',
    baseUrl: doubles.gateway.url,
    apiKey: 'sk-d****0001',
  });
  // The file server plays a foreign address. Its count of requests must not grow while keys that
  // were not typed are tested.
  const before = doubles.files.requests.length;
  // Three ways in which a window can send a key that it does not know: nothing, the preview and
  // the placeholder. Each is refused at the foreign address and accepted at the gateway, also when
  // `/v1` is appended there.
  for (const apiKey of ['', 'sk-d****0001', '__KEYCHAIN__']) {
    expect(await validate({ apiKey, baseUrl: doubles.files.url })).toMatchObject({ success: false });
    expect(await validate({ apiKey, baseUrl: `${doubles.gateway.url}/v1` })).toMatchObject({
      data: { valid: true },
    });
  }
  expect(doubles.files.requests).toHaveLength(before);
  // The placeholder stands for the user's own key, also while the account's is in use.
  expect(doubles.gateway.requests.at(-1)?.headers.authorization).toBe(`Bearer ${doubles.gateway.key}`);
  // Nothing there could have refused the key.
  expect(await validate({ apiKey: 'typed-key', baseUrl: doubles.files.url })).toMatchObject({
    error: expect.stringContaining('HTTP 404'),
  });
  // A key that the user typed does go to the address he gave.
  expect(doubles.files.requests.at(-1)!.headers.authorization).toBe('Bearer typed-key');
  // A page of HTML with a good status is no model list: the answer is that the key is not valid,
  // whereas the 404 above was an error.
  doubles.files.put('/v1/models', '<html>', 'text/html; charset=utf-8');
  expect(await validate({ apiKey: 'typed-key', baseUrl: doubles.files.url })).toMatchObject({
    data: { valid: false },
  });
});

test('a search server is tested by a search', async () => {
  doubles.files.put('/search', '{"results":[]}');
  // The double answers at `/search`, right below the host, though the address has a path of its
  // own: the test passes when that path is left out.
  const server = { service: 'searxng', apiKey: 'typed', baseUrl: `${doubles.files.url}/some/path` };
  expect(await validate(server)).toMatchObject({ data: { valid: true } });
  // A page instead of JSON means that no search server answers there.
  doubles.files.put('/search', '<html>');
  expect(await validate(server)).toMatchObject({ data: { valid: false } });
});

test('the usage of an account is kept for a minute, and forgotten with the sign-out', async () => {
  const usage = (days?: number) => ask('settings:getNewApiAccountUsage', { days });
  await signIn();
  // The two calls run one after the other, so the second can use what the first has fetched.
  expect([await usage(), await usage(30)]).toMatchObject([
    { data: { todayTokens: 20 } },
    { data: { todayTokens: 20 } },
  ]);
  // One request for both calls, with the default of 7 days: the call for 30 days was answered from
  // what was kept.
  expect(doubles.hosted.seen({ path: '/functions/v1/newapi-account' })).toMatchObject([
    { json: { days: 7 } },
  ]);
  await supabaseAuthService.logout();
  // The kept usage must not be shown once nobody is signed in, even within the minute.
  expect(await usage()).toEqual({ success: false, error: 'Must be logged in to fetch account usage' });

  await signIn();
  // The new session has to ask again. Had the old figures survived the sign-out, this incomplete
  // answer would go unnoticed.
  doubles.hosted.answer({ path: '/functions/v1/newapi-account' }, { json: { user: {} } });
  expect(await usage()).toMatchObject({ error: 'Invalid account usage response' });
  // The usage of the key comes from the gateway and does not depend on the broken account answer.
  expect(await ask('settings:getNewApiUsage')).toMatchObject({ data: { quota: { remaining: 900 } } });
});

test('a preflight tells what each service and the project lack', async () => {
  const projectDir = join(doubles.home, 'project');
  // Leaves out `temp`. With the blank topic and the absent `pipeline` below, this makes the three
  // errors expected, folders first.
  for (const folder of ['assets', 'exports']) await mkdir(join(projectDir, folder), { recursive: true });
  const record = { id: '1', slug: 's', topic: ' ', createdAt: 'now' };
  await writeFile(join(projectDir, 'project.json'), JSON.stringify(record));
  const testAudioPath = join(doubles.home, 'test.wav');
  await writeFile(testAudioPath, tone());

  const settings: AppSettings = await dataOf(ask('settings:get'));
  // Speech is answered with JSON and a good status, so that only the check of the content type can
  // find the fault.
  doubles.gateway.answer({ path: '/v1/audio/speech' }, { json: {} });
  const report = await ask('validation:run-preflight', { settings, testAudioPath, projectDir });
  expect(report).toMatchObject({
    data: {
      services: {
        tts: { valid: false, error: 'TTS validation returned unexpected content-type: application/json' },
        asr: { valid: true, latencyMs: expect.any(Number) },
        imageGen: { valid: true },
      },
      project: {
        structureValid: false,
        errors: [
          'Missing required directory: temp/',
          'project.json is missing required field: topic',
          'project.json is missing required field: pipeline',
        ],
      },
    },
  });

  // The settings carry no real key, just what the window was shown. For an address other than the
  // gateway's the request fails as a whole, instead of reporting on each service.
  const elsewhere = { ...settings, newApi: { ...settings.newApi, baseUrl: doubles.files.url } };
  expect(await ask('validation:run-preflight', { settings: elsewhere })).toMatchObject({ success: false });
});

test('a probe has its limit, and says what the gateway says', async () => {
  // A limit of 30 ms makes the hanging request end quickly.
  const preflight = new PreflightValidationService(30);
  const { url, key } = doubles.gateway;
  // For this model alone: on a busy machine the time is up before the request arrives, and the next one would hang.
  doubles.gateway.fail({ path: '/v1/audio/speech', body: { model: 'silent' } }, { hang: true });
  expect(await preflight.validateTts(key, url, 'silent')).toEqual({
    valid: false,
    error: 'TTS validation failed: request timed out after 30ms',
  });
  // Back to the default limit, so that a slow machine does not turn the next answers into
  // timeouts.
  const patient = new PreflightValidationService();
  // `msg` is the last of the places searched for a reason; its text replaces the general one with
  // the status.
  doubles.gateway.fail({ path: '/v1/models' }, { status: 403, json: { msg: 'blocked' } });
  expect(await patient.validateImageGen(key, url)).toMatchObject({ valid: false, error: 'blocked' });
  // A blank address ends the probe before a request is sent, so the 403 set up above plays no
  // part.
  expect(await patient.validateVideoGen(key, ' ')).toEqual({
    valid: false,
    error: 'New API base URL is not configured',
  });
  // Key and address are good and just the file is missing, which counts as skipped.
  expect(await patient.validateAsr(key, url, '/nowhere.wav')).toMatchObject({ skipped: true });
  // Key and audio are both missing here: the key is told, and nothing is marked as skipped.
  expect(await patient.validateAsr(' ', url, undefined)).toEqual({
    valid: false,
    error: 'New API key is not configured',
  });
});
