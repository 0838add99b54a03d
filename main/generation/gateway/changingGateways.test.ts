/*
 * Runs the task queue against three gateway doubles while accounts, keys and outages change in a
 * pseudo-random order. The disturb hook of each gateway acts as judge: it notes in a shared map
 * who ordered a film and collects every breach in a list. After 60 steps the outages end, and
 * failed films are ordered again until all are complete. Only then are the collected breaches
 * compared with an empty list.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import {
  type Answer,
  type Doubles,
  GatewayDouble,
  pollAnswer,
  type RecordedRequest,
  startDoubles,
} from '../../../tests/doubles';
import { secretStore, supabaseAuthService } from '../../account';
import { openMemoryDatabase } from '../../memory';
import { updateSettings } from '../../settings';
import { taskQueueService } from '../../tasks';
import { registerGenerationTasks } from '..';

let doubles: Doubles;
/** The first is that of all accounts, the others are the user's own. */
let gateways: GatewayDouble[];
let stop: () => Promise<void>;
beforeAll(async () => {
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  gateways = [0, 1, 2].map(() => new GatewayDouble(doubles.files));
  await Promise.all(gateways.map((gateway) => gateway.start()));
  registerGenerationTasks();
  stop = await taskQueueService.init(openMemoryDatabase(':memory:'));
});
afterAll(async () => {
  await stop();
  await Promise.all(gateways.map((gateway) => gateway.stop()));
  await doubles.stop();
});

const underWay = pollAnswer({ status: 'running' });
const keyIn = ({ headers }: RecordedRequest) => (headers.authorization ?? '').replace('Bearer ', '');

test('whoever signs in and out, and whichever gateway is down, each film is paid for once and fetched by its payer', async () => {
  // A fixed start gives the same series of numbers in each run, though the timing between steps
  // can still differ.
  let state = 1;
  const random = (below: number) => {
    // Math.imul multiplies in 32 bits and the shift makes the result unsigned, so the quotient
    // below stays from 0 up to but not including 1.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
  // Film to the key and gateway that ordered it. All gateways share the map, so a second order is
  // noticed at another gateway too.
  const payers = new Map<string, string>();
  const faults: string[] = [];
  const down = new Set<number>();
  for (const [at, gateway] of gateways.entries()) {
    // Each gateway knows all the keys, so a key sent to the wrong one is caught by the check below
    // and not by a mere refusal.
    for (const key of ['account-anna', 'account-ben', 'own-old', 'own-new']) gateway.addKey(key);
    gateway.disturb = (request): Answer | undefined => {
      const key = keyIn(request);
      // Gateway 0 may only see account keys, the other two only the user's own.
      if ((at === 0) !== key.startsWith('account')) faults.push(`${key} went to gateway ${at}`);
      // Comes before the payer is noted: an order turned away with this answer is not paid for and
      // may be placed again.
      if (down.has(at)) return { status: 503, json: { error: 'down' } };
      const payer = `${key} at gateway ${at}`;
      // A path that holds the id of a job is a question about that job. Otherwise the request is
      // an order, and its prompt names the film.
      const job = gateway.tasks.jobs.find(({ id }) => request.path.includes(id));
      const film = String((job?.body ?? (request.json as { prompt: string })).prompt);
      if (!job && payers.has(film)) faults.push(`${film} was ordered twice`);
      if (!job) payers.set(film, payer);
      // A question about a job hears "running" in 8 of 9 cases, which leaves time for accounts and
      // gateways to change under way.
      if (payers.get(film) === payer) return job && random(9) ? { json: underWay } : undefined;
      faults.push(`${film} of ${payers.get(film)} was asked for by ${payer}`);
      return { status: 404, json: {} };
    };
  }

  const { hosted } = doubles;
  hosted.gatewayUrl = gateways[0]!.url;
  const ben = hosted.addUser('ben@doubles.test', 'horse');
  Object.assign(hosted.user, { gatewayKey: 'account-anna' });
  ben.gatewayKey = 'account-ben';
  let isSilent = false;
  // While silent, only the request for the gateway credentials fails; signing in itself still
  // works.
  hosted.disturb = ({ path }) =>
    isSilent && path.endsWith('/newapi-credentials') ? { status: 500 } : undefined;
  const signIn = async (user?: typeof ben) => {
    await supabaseAuthService.logout();
    if (user) await supabaseAuthService.login(user.email, user.password);
  };
  const chooseOwn = (at: number, apiKey: string) =>
    updateSettings((settings) => ({ ...settings, newApi: { baseUrl: gateways[at]!.url, apiKey } }));
  await chooseOwn(1, 'own-old');

  const films = new Map<string, string>();
  const order = (film: string) => {
    const earlier = taskQueueService.getTaskById(films.get(film) ?? '');
    // A repeated order hands on what the earlier task had already paid. For a new film no task is
    // found and this stays undefined.
    const paid = earlier && taskQueueService.planRetry(earlier).paid;
    const args = { prompt: film, model: 'film-1', projectId: 'p', pollConfig: { pollIntervalMs: 5 } };
    films.set(film, taskQueueService.enqueue('generate-video', args, { paid }));
  };
  // Ordering is listed twice, which makes it two of six events, or about 20 films in 60 steps.
  const events = [
    (step: number) => order(`film ${step}`),
    (step: number) => order(`film ${step}`),
    () => signIn([undefined, hosted.user, ben][random(3)]),
    () => chooseOwn(1 + random(2), ['own-old', 'own-new'][random(2)]!),
    () => {
      const at = random(3);
      // Deleting reports whether the gateway was down, so this flips its state either way.
      if (!down.delete(at)) down.add(at);
    },
    () => {
      isSilent = !isSilent;
    },
  ];
  for (let step = 0; step < 60; step++) {
    const event = events[random(events.length)]!(step);
    // Sometimes the next thing happens meanwhile.
    if (random(2)) await event;
    await sleep(random(30));
  }

  down.clear();
  isSilent = false;
  const statusOf = (film: string) => taskQueueService.getTaskById(films.get(film)!)!.status;
  const left = () => [...films.keys()].filter((film) => statusOf(film) !== 'completed');
  // The two accounts take turns, since a film ordered with one account's key has to be fetched
  // with that same key.
  for (let round = 0; round < 100 && left().length > 0; round++) {
    await signIn(round % 2 ? ben : hosted.user);
    // As a user does who presses the button again.
    for (const film of left()) if (statusOf(film) === 'failed') order(film);
    await sleep(300);
  }
  // Guards the checks below, which would prove little if hardly any film had been ordered.
  expect(films.size).toBeGreaterThan(10);
  expect(left()).toEqual([]);
  expect(faults).toEqual([]);
  // Polled, because the stored entry may be removed only after the last film shows as completed.
  await expect.poll(() => secretStore.getKey('tessaloom-newapi', 'orders')).toBeNull();
});
