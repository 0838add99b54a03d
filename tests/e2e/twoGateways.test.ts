/*
 * Follows two film orders across two gateways, one belonging to the account and one to the user,
 * through a sign-out, a kill and a restart. `doubles` and `hosted` outlive each studio, so their
 * jobs and requests can be compared across starts. `start` replaces both `studio` and `window`,
 * and the helpers read the current `window` on each call. The steps form one story: every stage
 * relies on the jobs and files left by the one before.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { type Doubles, GatewayDouble, pollAnswer, startDoubles } from '../doubles';
import { addProjects } from './addProjects';
import { startStudio } from './startStudio';

/** That of the page. */
declare const appBridge: AppBridge;

let doubles: Doubles;
/** That of the account; the stand-ins' own one plays the user's. */
let hosted: GatewayDouble;
let studio: TestProgram;
let window: TestWindow;
const start = async () => {
  studio = await startStudio(doubles);
  window = await studio.window();
};
beforeAll(async () => {
  doubles = await startDoubles();
  hosted = new GatewayDouble(doubles.files);
  await hosted.start();
  // Emptied first, so that the account's key is the only one this gateway is given here.
  hosted.keys.clear();
  hosted.addKey(doubles.hosted.gatewayKey);
  doubles.hosted.gatewayUrl = hosted.url;
  await start();
});
afterAll(async () => {
  await studio.quit();
  await hosted.stop();
  await doubles.stop();
});

/**
 * Maps each node to its error, or to its status if it has none, as in `{ sea: 'running' }`. An
 * answer without success counts as an empty queue, so that polling goes on instead of throwing.
 */
const tasks = async () => {
  const answer = await window.evaluate(() => appBridge.mediaTask.getQueue());
  const known = answer.success ? answer.tasks : [];
  return Object.fromEntries(known.map(({ nodeId, status, error }) => [nodeId, error ?? status]));
};
const until = (expected: object) => expect.poll(tasks).toMatchObject(expected);

async function signIn(): Promise<void> {
  const { email, password } = doubles.hosted.user;
  await window.click('.status-bar__account--sign-in');
  await window.type('input[type="email"]', email);
  await window.type('input[type="password"]', password);
  await window.click('.sign-in [type="submit"]');
  await window.waitFor('button ::-p-text(退出登录)');
  await window.click('[aria-label="返回"]');
}

async function signOut(): Promise<void> {
  await window.click('.status-bar__account');
  await window.click('button ::-p-text(退出登录)');
  await window.waitFor('.sign-in');
  await window.click('[aria-label="返回"]');
}

/**
 * The node's name doubles as the prompt, which is how the script for the prompt `sea` finds the
 * order of the node `sea`. Success here means only that the order was taken; the film is awaited
 * through `until`.
 */
const order = async (projectId: string, nodeId: string) => {
  const wish = { projectId, nodeId, prompt: nodeId, model: 'film-1', duration: 5, width: 64, height: 64 };
  const answer = await window.evaluate((ask) => appBridge.video.generate(ask), wish);
  expect(answer).toMatchObject({ success: true });
};

test('a film stays with the account that pays for it, and the studio opens while no service answers', async () => {
  const [projectId = ''] = await addProjects(window, 'Harbour');
  await signIn();
  hosted.tasks.script({ prompt: 'sea' }, pollAnswer({ status: 'running' }));
  await order(projectId, 'sea');
  // The last dot asks for at least one character after the slash, so a request for a particular
  // job matches and the order itself does not. Signing out must wait for it: by then the studio
  // knows the job's id.
  const path = /^\/v1\/video\/generations\/./;
  await hosted.waitFor({ path });

  await signOut();
  await order(projectId, 'hill');
  await until({ sea: expect.stringContaining('请登录该账号'), hill: 'completed' });
  await window.click('.status-bar__tasks');
  await window.waitFor('.task-row ::-p-text(请登录该账号)');
  // SIGKILL leaves no time for tidying up, so the next start knows of the job only what had
  // already been stored.
  studio.process.kill('SIGKILL');
  await studio.waitForExit();

  await start();
  await signIn();
  const [job] = hosted.tasks.jobs;
  const url = `${hosted.url}/v1/videos/${job!.id}`;
  job!.answers.push({ json: pollAnswer({ status: 'success', url }) });
  await until({ sea: 'completed' });
  // One job at each gateway: the restart took up the old order of the sea instead of placing a
  // second one.
  expect([hosted, doubles.gateway].map(({ tasks }) => tasks.jobs.length)).toEqual([1, 1]);
  expect(doubles.leaks()).toEqual([]);

  await studio.quit();
  doubles.hosted.disturb = () => ({ hang: true });
  // Counted before the start, so that only requests of this last run are looked at below.
  const before = doubles.hosted.requests.length;
  await start();
  await window.waitFor('.project-card ::-p-text(Harbour)');
  // Nobody has waited until a request to the silent service was given up.
  expect(doubles.hosted.requests.slice(before).filter(({ hungUp }) => hungUp)).toEqual([]);
});
