/*
 * Goes through the settings in the window: the projects folder, the hosted account, and a gateway
 * of the user's own. The program runs against doubles of the hosted service and the gateway, and
 * `start` can be called again after quitting to see what outlasts a restart on the same home
 * folder. The last test ends by quitting for good and searching all files of that folder for the
 * keys, so a test placed after it would have to start the program first.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { type Doubles, startDoubles } from '../doubles';
import { addProjects } from './addProjects';
import { startStudio } from './startStudio';

let doubles: Doubles;
let studio: TestProgram;
let main: TestWindow;

/**
 * Gives `studio` and `main` new values, so selectors used after a restart act on the new window.
 */
async function start() {
  studio = await startStudio(doubles);
  main = await studio.window();
}

beforeAll(async () => {
  doubles = await startDoubles();
  // A newcomer who has seen the first steps, and has no gateway yet.
  const settings = { language: 'zh', onboardingCompleted: true };
  // Written before `start`, so that the first window already finds it.
  writeFileSync(join(doubles.home, '.tessaloom/settings.json'), JSON.stringify(settings));
  // What both models share. The spread comes first in each, so the second can set its own
  // `sort_order` of 2 over the 1 given here.
  const model = { type: 'chat', tags: [], description: null, sort_order: 1, enabled: true };
  doubles.hosted.table('ai_models').set([
    { ...model, model_id: 'chat-1', display_name: 'First Chat' },
    { ...model, model_id: 'chat-2', display_name: 'Second Chat', sort_order: 2 },
  ]);
  await start();
});
afterAll(async () => {
  // The last test has quit the program already, so `quit` has to bear a second call.
  await studio.quit();
  await doubles.stop();
});

const account = '.status-bar__account';
const field = (label: string) => `input[aria-label="${label}"]`;
/**
 * Reads the live property, because the `value` attribute in the markup does not follow what is
 * typed.
 */
const contentOf = (selector: string) =>
  main.page.$eval(selector, (input) => (input as unknown as { value: string }).value);

/** The files below a folder that hold a text, however they write it down. */
function filesWith(text: string, folder: string): string[] {
  // `parentPath` is the folder of the entry itself, which may lie deep below `folder`, so joining
  // it with the name gives the full path.
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((file) => {
      const content = readFileSync(file);
      // A browser's storage may keep strings with two bytes to a character: "sk" is then 73 00 6b
      // 00, which a search for the plain text would miss.
      return content.includes(text) || content.includes(Buffer.from(text, 'utf16le'));
    });
}

test('another projects folder shows its own projects, and the open one that stays behind is closed', async () => {
  await addProjects(main, 'Harbour');
  await main.click('.project-card ::-p-text(Harbour)');
  await main.waitFor('.top-bar__project ::-p-text(Harbour)');
  await main.click('[aria-label="设置"]');
  // A folder without projects. Harbour stays in the former one and so has to vanish, although it
  // is open.
  await main.page.locator('[placeholder^="默认: ~"]').fill(join(doubles.home, 'films'));
  await main.click('::-p-text(保存设置)');
  await main.waitFor('.settings-panel__save ::-p-text(已保存)');
  await main.page.keyboard.press('Escape');
  // Shown where there is no project yet, which proves both that the new folder is in use and that
  // Harbour was closed.
  await main.waitFor('.first-project');
});

test('the account shows what it has used, and is left again', async () => {
  await main.click(account);
  await main.type('input[type="email"]', doubles.hosted.user.email);
  await main.type('input[type="password"]', 'not the password');
  await main.page.keyboard.press('Enter');
  await main.waitFor('[role="alert"] ::-p-text(邮箱或密码不正确)');

  // After the refusal only the password is filled in again, so the address must still stand in the
  // form.
  await main.page.locator('input[type="password"]').fill(doubles.hosted.user.password);
  await main.page.keyboard.press('Enter');
  await main.waitFor('.usage-ring ::-p-text(25%)');
  expect(await main.text('.usage-summary__figures')).toContain('750');
  await main.click('.gateway-credential .key-check');
  await main.waitFor('.key-check ::-p-text(验证成功)');

  await main.click('::-p-text(退出登录)');
  await main.waitFor('.sign-in');
  await main.page.keyboard.press('Escape');
  await main.waitFor(`${account} ::-p-text(登录)`);
});

test('an own gateway is checked, and is there after a restart with its key out of sight', async () => {
  const { url, key } = doubles.gateway;
  // It has models of its own.
  doubles.gateway.models = ['chat-1', 'own-chat'].map((id) => ({ id, owned_by: 'doubles' }));
  await main.click('[aria-label="设置"]');
  await main.page.locator('[name="newApi-address"]').fill(url);
  // A wrong key first, so that the later success is known to come from the right key and not from
  // a check that accepts anything.
  await main.type(field('模型网关 API Key'), 'sk-not-the-key-0000');
  await main.click('.key-check');
  await main.waitFor('.key-check ::-p-text(验证失败)');
  // Three clicks select the whole content, so typing the real key replaces the wrong one.
  await main.page.click(field('模型网关 API Key'), { count: 3 });
  await main.page.keyboard.type(key);
  await main.click('.key-check');
  await main.waitFor('.key-check ::-p-text(验证成功)');
  await main.click(field('对话模型'));
  // The hosted table has no model of this name, so its being offered shows that the list came from
  // the user's gateway.
  await main.click('[role="option"] ::-p-text(own-chat)');
  await main.click('::-p-text(保存设置)');
  await main.waitFor('.settings-panel__save ::-p-text(已保存)');

  await studio.quit();
  await start();
  await main.click('[aria-label="设置"]');
  await main.waitFor('[name="newApi-address"]');
  expect(await contentOf('[name="newApi-address"]')).toBe(url);
  expect(await contentOf(field('对话模型'))).toBe('own-chat');
  // The address and the model come back after the restart, but the page is not given the stored
  // key to show.
  expect(await contentOf(field('模型网关 API Key'))).toBe('');
  // Counted before the press, so only the requests of this check are looked at.
  const checks = doubles.gateway.requests.length;
  await main.click('.key-check');
  await main.waitFor('.key-check ::-p-text(验证成功)');
  const sent = doubles.gateway.requests.slice(checks).map(({ headers }) => headers.authorization);
  // Compared as sets, since the number of requests does not matter. No request at all would fail
  // too, and so would one with another key or none.
  expect(new Set(sent)).toEqual(new Set([`Bearer ${key}`]));

  expect(await main.evaluate('JSON.stringify(localStorage)')).not.toContain(key);
  // Quit first, so that the search sees what the program leaves behind and not files it is still
  // writing.
  await studio.quit();
  // Shows that the search does find saved settings. Without this, the empty results for the keys
  // below would prove nothing.
  expect(filesWith('own-chat', doubles.home)).not.toEqual([]);
  expect(filesWith(key, doubles.home)).toEqual([]);
  expect(filesWith(doubles.hosted.gatewayKey, doubles.home)).toEqual([]);
  expect(doubles.leaks()).toEqual([]);
});
