/*
 * Drives the real task queue, over an in-memory database, against two gateway doubles, to show
 * that a film stays with the gateway that took its order while accounts, keys and settings change.
 * Each test scripts a job as running, changes who is signed in or what the settings say, then
 * checks task states and the requests each double recorded. Queue, doubles and settings are shared
 * by all the tests, so prompts differ from test to test and serve to find a job again.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { TaskType } from '../../../common/tasks';
import {
  type Doubles,
  GatewayDouble,
  type GatewayJob,
  pollAnswer,
  startDoubles,
} from '../../../tests/doubles';
import { secretStore, supabaseAuthService } from '../../account';
import { openMemoryDatabase } from '../../memory';
import { updateSettings } from '../../settings';
import { taskQueueService } from '../../tasks';
import { registerGenerationTasks } from '..';

// Two gateways: that of the account, and the user's own, which the settings name.
let doubles: Doubles;
let hosted: GatewayDouble;
let own: GatewayDouble;
let stop: () => Promise<void>;
beforeAll(async () => {
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  own = doubles.gateway;
  hosted = new GatewayDouble(doubles.files);
  await hosted.start();
  // Leaves the account's key as the only one in this set, so the two gateways do not share their
  // keys.
  hosted.keys.clear();
  hosted.addKey(doubles.hosted.gatewayKey);
  doubles.hosted.gatewayUrl = hosted.url;
  registerGenerationTasks();
  // Comes after the handlers are registered and the hosted address is set.
  stop = await taskQueueService.init(openMemoryDatabase(':memory:'));
});
afterAll(async () => {
  await stop();
  await hosted.stop();
  await doubles.stop();
});
beforeEach(() => supabaseAuthService.logout());

const signIn = ({ email, password } = doubles.hosted.user) => supabaseAuthService.login(email, password);
const order = (prompt: string, type: TaskType = 'generate-video') => {
  const args = { prompt, model: 'film-1', size: '64x64', projectId: 'p', nodeId: prompt };
  return taskQueueService.enqueue(type, { ...args, pollConfig: { pollIntervalMs: 5 } });
};
const taskOf = (id: string) => taskQueueService.getTaskById(id)!;
const completed = (...ids: string[]) =>
  vi.waitFor(() => expect(ids.map((id) => taskOf(id).status)).toEqual(ids.map(() => 'completed')));
/**
 * Waits until the job has been polled at least once, so the order is placed before a test changes
 * anything. A second job with the same prompt, an order paid twice, fails here.
 */
const jobOf = ({ tasks }: GatewayDouble, prompt: string) =>
  vi.waitFor(() => {
    const [job, ...others] = tasks.jobs.filter(({ body }) => body.prompt === prompt);
    expect(others).toEqual([]);
    expect(job?.polls).toBeGreaterThan(0);
    return job!;
  });
const underWay = pollAnswer({ status: 'running' });
/** The film lies behind the gateway's key. */
const finish = ({ url }: GatewayDouble, { id, answers }: GatewayJob) =>
  answers.push({ json: pollAnswer({ status: 'success', url: `${url}/v1/videos/${id}` }) });

test('films of an account wait for it while it is signed out, and keep nobody else from working', async () => {
  await signIn();
  const prompts = ['one', 'two', 'three'];
  for (const prompt of prompts) hosted.tasks.script({ prompt }, underWay);
  const films = prompts.map((prompt) => order(prompt));
  const jobs = await Promise.all(prompts.map((prompt) => jobOf(hosted, prompt)));

  await supabaseAuthService.logout();
  await vi.waitFor(() =>
    expect(films.map((id) => taskOf(id).error)).toEqual(films.map(() => expect.stringMatching('登录该账号'))),
  );
  // All three slots would be taken by films that nobody can ask for.
  await completed(order('by the own gateway'));
  // Another account is no help: the films carry the id of the account that ordered them, and Ben's
  // differs.
  await signIn(doubles.hosted.addUser('ben@doubles.test', 'horse'));
  await vi.waitFor(() => expect(taskOf(films[0]!).error).toMatch('登录该账号'));

  // Whoever cancels one of them does not want to wait for it when he orders it again.
  const given = films.pop()!;
  await taskQueueService.cancel(given);
  expect(taskQueueService.planRetry(taskOf(given))).toEqual({});
  // The answers only lie ready at the gateway now; the films fetch them once their own account is
  // back.
  for (const job of jobs) finish(hosted, job);
  await supabaseAuthService.logout();
  await signIn();
  await completed(...films);
  expect(taskOf(films[0]!).error).toBeUndefined();
  expect(own.seen({ method: 'GET', path: new RegExp(jobs[0]!.id) })).toEqual([]);
});

test('a film that is cancelled while its key is refused is not paid for again', async () => {
  own.tasks.script({ prompt: 'refused' }, underWay);
  const film = order('refused');
  const job = await jobOf(own, 'refused');
  // The second opening passes over the kept key and finds the same one in the settings, so the
  // work is not repeated and the refusal becomes a lock, not a failure.
  own.answer({ path: new RegExp(job.id) }, { status: 401, times: Number.POSITIVE_INFINITY });
  await vi.waitFor(() => expect(taskOf(film).error).toMatch(/./));
  await taskQueueService.cancel(film);
  const { paid } = taskQueueService.planRetry(taskOf(film));
  // Unlike the film of a signed-out account, this one keeps its job for a retry, which can ask for
  // it again without a new order.
  expect(paid).toMatchObject({ externalTaskId: job.id });
});

test('what still waits for its turn goes to no gateway that may take its model for another one', async () => {
  await signIn();
  const atWork = ['five', 'six', 'seven'];
  for (const prompt of atWork) hosted.tasks.script({ prompt }, underWay);
  const films = atWork.map((prompt) => order(prompt));
  await Promise.all(atWork.map((prompt) => jobOf(hosted, prompt)));
  const waiting = [order('eight'), order('nine', 'generate-image')];
  // The note must be there before the logout: an order without it would pass `requireGatewayOf` at
  // any gateway.
  await vi.waitFor(() => expect(waiting.map((id) => taskOf(id).args.modelOf)).not.toContain(undefined));

  // Those at work give their slots away.
  await supabaseAuthService.logout();
  await vi.waitFor(() => expect(waiting.map((id) => taskOf(id).status)).toEqual(['failed', 'failed']));
  expect(taskOf(waiting[0]!).error).toMatch('所选模型属于');
  expect(own.requests.filter(({ body }) => /eight|nine/.test(String(body)))).toEqual([]);

  await Promise.all(films.map((id) => taskQueueService.cancel(id)));
  await signIn();
  // The old arguments still name the account in `modelOf`, which matches again now that it is
  // signed in.
  await completed(taskQueueService.enqueue('generate-video', taskOf(waiting[0]!).args));
});

test('what has failed for want of a gateway can be tried again at the first that is set up', async () => {
  const setOwnKey = (key: string) =>
    updateSettings((settings) => ({ ...settings, newApi: { ...settings.newApi, apiKey: key } }));
  // Signed out and without a key there is no gateway, so `modelOf` is not noted and the account's
  // gateway may take the retry below.
  await setOwnKey('');
  const early = [order('ten'), order('eleven', 'generate-image')];
  await vi.waitFor(() => expect(early.map((id) => taskOf(id).status)).toEqual(['failed', 'failed']));
  await setOwnKey(own.key);

  await signIn();
  await completed(...early.map((id) => taskQueueService.enqueue(taskOf(id).type, taskOf(id).args)));
});

test('what the own gateway has taken is fetched there with its old key, which then goes', async () => {
  const replaceOwn = (baseUrl: string, apiKey: string) =>
    updateSettings((settings) => ({ ...settings, newApi: { ...settings.newApi, baseUrl, apiKey } }));
  const keptKeys = () => secretStore.getKey('tessaloom-newapi', 'orders');
  own.tasks.script({ prompt: 'four' }, underWay);
  const film = order('four');
  const job = await jobOf(own, 'four');
  expect(JSON.stringify(taskOf(film))).not.toContain(own.key);

  own.addKey('sk-newer');
  await replaceOwn(own.url, 'sk-newer');
  // The settings now name neither the old address nor the old key, so only the kept key can open
  // the job.
  await replaceOwn(hosted.url, doubles.hosted.gatewayKey);
  await signIn();
  const before = job.polls;
  // Two more polls, as one may have been on its way when the settings changed.
  await vi.waitFor(() => expect(job.polls).toBeGreaterThan(before + 1));
  await completed(order('by the other gateway'));
  finish(own, job);
  await completed(film);
  // The own gateway knows the newer key too and would have accepted it, so only its record of
  // requests shows which was used.
  expect(own.seen({ headers: { authorization: 'Bearer sk-newer' } })).toEqual([]);
  await vi.waitFor(async () => expect(await keptKeys()).toBeNull());
  expect(JSON.stringify(hosted.requests.map(({ headers }) => headers))).not.toContain(own.key);
});
