/*
 * Runs cloud storage and its credentials against local doubles of the account service and the
 * store. An upload needs a signed-in user, whose session gets short-lived credentials, with which
 * objects are then written, read and signed. All tests share one set of doubles and one credential
 * manager, so those that count requests or expect a failure first drop the credentials held. Time
 * is moved by faking Date alone, which leaves real timers and connections running.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { clip, type Doubles, startDoubles } from '../../tests/doubles';
import { probeMedia, writeWithFfmpeg } from '../media';
import { request } from '../remote';
import { OssService, supabaseAuthService } from '.';
import { stsCredentialManager } from './StsCredentialManager';

let doubles: Doubles;
const path = '/functions/v1/oss-sts';
/**
 * The count runs on through all tests, so they compare it with an earlier value.
 */
const calls = () => doubles.hosted.seen({ path }).length;

beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
});
// One test signs out, and those after it need the user again.
beforeEach(async () => {
  await supabaseAuthService.login(doubles.hosted.user.email, doubles.hosted.user.password);
});
afterAll(async () => {
  await supabaseAuthService.logout();
  expect(doubles.leaks()).toEqual([]);
  await doubles.stop();
});

test('a film is stored under a key of its own, and its signed address works until it expires', async () => {
  const film = join(doubles.home, 'A film.MOV');
  await writeFile(film, 'film');
  const address = await new OssService().uploadVideo(film);
  // The objects keep the order of their arrival, so the last one is the film just stored.
  const [key, object] = [...doubles.storage.objects].at(-1)!;
  // Nothing of the name "A film" is left in the key but its ending, in lower case.
  expect(key).toMatch(/^tessaloom\/motion-replicate\/videos\/\d{13}-[\da-f-]{36}\.mov$/);
  expect(object.type).toBe('video/quicktime');
  expect(await (await request(address)).text()).toBe('film');
  expect(await new OssService().readObjectText(key)).toBe('film');

  const cover = await request(await new OssService().signCoverThumbnailUrl(key, 'video'));
  expect(cover.headers.get('content-type')).toBe('image/jpeg');
  expect(await new OssService().signCoverThumbnailUrl(key, 'image')).not.toContain('snapshot');

  // One hour and one second ahead, the address must have expired.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_601_000 });
  const late = await request(address);
  vi.useRealTimers();
  expect(late.status).toBe(403);
});

test.each([
  ['trip.mkv', 'uploadVideo', /\.mp4$/, 'video/mp4', 'h264,aac'],
  ['trip.avi', 'uploadVideo', /\.mp4$/, 'video/mp4', 'h264,aac'],
  ['anna.ogg', 'uploadFile', /\.mp3$/, 'audio/mpeg', 'mp3'],
] as const)('%s is brought into a form that models can read', async (name, upload, key, type, codecs) => {
  const file = join(doubles.home, name);
  await writeFile(join(doubles.home, 'clip.mp4'), clip);
  // The sample is first turned into the format under test; for .ogg, -vn leaves out the picture so
  // that only sound remains.
  await writeWithFfmpeg(
    ['-i', join(doubles.home, 'clip.mp4'), ...(name.endsWith('ogg') ? ['-vn'] : [])],
    file,
  );
  await new OssService()[upload](file);
  const [stored, object] = [...doubles.storage.objects].at(-1)!;
  expect([stored, object.type]).toEqual([expect.stringMatching(key), type]);
  const copy = join(doubles.home, `stored-${name}.bin`);
  await writeFile(copy, object.bytes);
  const { streams } = await probeMedia(copy);
  // The whole list is compared, so an extra or missing stream fails too.
  expect(streams.map(({ codec_name }) => codec_name).join()).toBe(codecs);
});

test('an upload that breaks off is tried again', async () => {
  const file = join(doubles.home, 'a.json');
  await writeFile(file, '{}');
  doubles.storage.fail({ method: 'PUT' }, { reset: true });
  await new OssService().putObject(file, 'chat-history/a.json');
  expect(doubles.storage.objects.get('chat-history/a.json')).toMatchObject({ type: 'application/json' });
});

test('credentials are fetched once for all who ask, and renewed when five minutes are left', async () => {
  stsCredentialManager.invalidate();
  const before = calls();
  // With six minutes to live, the credentials are still above the limit of five, so three requests
  // cost one call. Two minutes later four are left, and the next request renews them. Half their
  // time has not passed by then, so the limit alone causes it.
  doubles.storage.credentialMinutes = 6;
  await Promise.all([stsCredentialManager.getCredentials(), stsCredentialManager.getCredentials()]);
  await stsCredentialManager.getCredentials();
  expect(calls()).toBe(before + 1);
  doubles.storage.credentialMinutes = 60;
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * 60_000 });
  await stsCredentialManager.getCredentials();
  vi.useRealTimers();
  expect(calls()).toBe(before + 2);
});

test('credentials are renewed after half of their time; until then the old ones do while the service is out of order', async () => {
  stsCredentialManager.invalidate();
  doubles.storage.credentialMinutes = 60;
  const first = await stsCredentialManager.getCredentials();
  // Each call counts its minutes from the real present, not from the call before. An error becomes
  // the answer, which then is not the first credentials.
  const after = async (minutes: number) => {
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + minutes * 60_000 });
    const before = calls();
    const answer = await stsCredentialManager.getCredentials().catch((error) => error);
    const isFirst = answer === first;
    vi.useRealTimers();
    return [isFirst, calls() - before];
  };
  expect(await after(29)).toEqual([true, 0]);
  // The two failures serve the first try at 31 minutes and the first at 56.
  doubles.hosted.fail({ path }, { status: 500, json: { error: 'out of order' }, times: 2 });
  expect(await after(31)).toEqual([true, 1]);
  // Right after a failed renewal the old credentials are given without another call.
  expect(await after(31)).toEqual([true, 0]);
  // Too late for them.
  expect(await after(56)).toEqual([false, 1]);
  // The failures are used up, so this call brings new credentials, which are not the first ones
  // either.
  expect(await after(56)).toEqual([false, 1]);
});

test('signed out nothing is asked for, and a type that models cannot read is refused', async () => {
  await expect(new OssService().uploadImage('/tmp/a.gif')).rejects.toThrow(
    'Unsupported file extension: .gif',
  );
  await supabaseAuthService.logout();
  const before = calls();
  // The same file now fails for want of a user, so signing in is checked before the type.
  await expect(new OssService().uploadImage('/tmp/a.gif')).rejects.toThrow('Sign in to enable cloud storage');
  expect(calls()).toBe(before);
  expect(await OssService.testConnection()).toEqual({
    success: false,
    message: 'Sign in to enable cloud storage',
  });
});

// An error field in a JSON answer is quoted alone; otherwise the status and the body are.
test.each([
  [{ status: 500, json: { error: 'no bucket' } }, 'no bucket'],
  [{ status: 502, body: 'gone' }, 'HTTP 502: gone'],
])('a failure of the credentials reads %o → %s', async (answer, detail) => {
  // Credentials still held would answer without any request, and the failure would not show.
  stsCredentialManager.invalidate();
  doubles.hosted.fail({ path }, answer);
  await expect(stsCredentialManager.getCredentials()).rejects.toThrow(`storage credentials: ${detail}`);
});
