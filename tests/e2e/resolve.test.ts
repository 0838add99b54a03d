/*
 * Installs the DaVinci Resolve tool server from the settings page, with a double in place of
 * Resolve, and then adds a server by hand that cannot start. Both tests quit the program and call
 * `start` again, which gives `studio` and `main` new values while the home folder stays, so
 * whatever is still there was stored on disk. The second test begins on the server page where the
 * first one ends.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { type Doubles, startDoubles } from '../doubles';
import { ResolveDouble } from '../doubles/resolve/ResolveDouble';
import { startStudio } from './startStudio';

let doubles: Doubles;
let resolve: ResolveDouble;
let studio: TestProgram;
let main: TestWindow;

beforeAll(async () => {
  doubles = await startDoubles();
  resolve = new ResolveDouble();
  await start();
});
afterAll(async () => {
  await studio.quit();
  await doubles.stop();
});

/**
 * Ends on the page of tool servers, where both tests expect to be. The variables of `resolve` are
 * spread last and win over those of `doubles` with the same name.
 */
async function start() {
  studio = await startStudio({ home: doubles.home, env: { ...doubles.env, ...resolve.env } });
  main = await studio.window();
  await main.click('[aria-label="设置"]');
  await main.click('.centred-page__nav ::-p-text(MCP 服务器)');
}

const row = 'article[aria-label="DaVinci Resolve MCP"]';

test('DaVinci Resolve takes one press, one consent and the switch, and is there again after a restart', async () => {
  await main.click(`${row} button ::-p-text(安装)`);
  await main.click('[role="dialog"] ::-p-text(我已了解)');
  await main.waitFor(`${row} ::-p-text(已配置)`);
  // Resolve is closed before the switch is pressed, so the page has to ask for it first. Once it
  // opens, the server must get to running with no further press.
  resolve.change({ isOpen: false });
  await main.click(`${row} [role="switch"]`);
  await main.waitFor(`${row} ::-p-text(请确认 Studio 已打开)`);
  resolve.change({ isOpen: true });
  await main.waitFor(`${row} ::-p-text(运行中)`);
  await main.click(`${row} ::-p-text(诊断)`);
  await main.waitFor(`${row} ::-p-text(Resolve 探测: 通过)`);

  // The call goes to the page as source text. `JSON.stringify` turns names and arguments into a
  // literal, so quotes in them cannot break the expression.
  const call = (tool: string, args: object) =>
    main.evaluate(
      `appBridge.mcp.callTool(${JSON.stringify({ serverName: 'davinci-resolve', toolName: tool, args })})`,
    );
  expect(await call('project_manager', { action: 'create_project', name: 'Fog' })).toMatchObject({
    success: true,
  });
  // Asks the double itself, since a reply of success alone would not show that the call had
  // reached it.
  expect(resolve.state.current).toBe('Fog');

  await studio.quit();
  await start();
  // Nothing was pressed after the restart, so the switch must have been remembered.
  await main.waitFor(`${row} ::-p-text(运行中)`);
  await main.click(`${row} [role="switch"]`);
  await main.waitFor(`${row} ::-p-text(已配置)`);
  // Switching off only stops the server: its installed environment stays on disk.
  expect(existsSync(join(doubles.home, '.tessaloom/integrations/davinci-resolve-mcp/venv'))).toBe(true);
});

test('a tool server of the user says why it does not start, and stays away once it is removed', async () => {
  await main.click('::-p-text(添加 MCP 服务器)');
  await main.type('.add-server-form input', 'davinci-resolve');
  await main.waitFor('[role="alert"] ::-p-text(已有同名服务器)');
  // `fill` replaces the refused name instead of adding to it.
  await main.page.locator('.add-server-form input').fill('footage');
  // The command is the Node that runs this test, so it surely exists, and the failure comes from
  // the missing script, in Node's own words.
  await main.page.locator('[placeholder^="npx"]').fill(process.execPath);
  await main.page.locator('[placeholder^="用空格分隔"]').fill('/no/such/footage.js');
  await main.page.keyboard.press('Enter');
  const own = 'article[aria-label="footage"]';
  await main.waitFor(`${own} .server__words ::-p-text(Cannot find module)`);
  await main.click(`${own} [role="switch"]`);
  await main.page.waitForSelector(`${own} .server__words`, { hidden: true });

  await main.click('[aria-label="移除 footage"]');
  await main.page.waitForSelector(own, { hidden: true });
  await studio.quit();
  await start();
  // The list must be there before it is searched, or the next expectation would pass on a page
  // that is still empty.
  await main.waitFor(row);
  expect(await main.text('.server-list')).not.toContain('footage');
});
