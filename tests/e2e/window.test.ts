/*
 * Starts, closes, reopens and breaks the studio as a user's machine would, and looks at exit
 * codes, windows and files. The first three tests share one `home` and must run in order: the
 * cache damaged in the third was filled by the runs before it. `studio` holds the latest program,
 * which is the one quit at the end. The last test has a folder of its own and runs the program
 * without a window.
 */
import { execFileSync, spawnSync } from 'node:child_process';

import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';

import { tmpdir } from 'node:os';
import { basename, delimiter, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { homeVariables, type TestProgram } from '../../platform/desktop/testing';
import { programFile, startStudio } from './startStudio';

const home = mkdtempSync(join(tmpdir(), 'studio-'));
let studio: TestProgram;
afterAll(() => studio.quit());

/**
 * Runs a second program on the same home and waits for its end. It throws on an exit code other
 * than 0, so a second start that failed would fail the test.
 */
const startAgain = (...args: string[]) =>
  execFileSync(process.execPath, [programFile, ...args], { env: { ...process.env, ...homeVariables(home) } });

test('a start broken off by the user is no failure', async () => {
  // The browser is there by now, and the services are still on their way.
  studio = await startStudio({ home });
  // The array is filled from left to right: the output is read after the program has ended, when
  // it can say no more.
  expect([await studio.quit(), studio.output]).toEqual([0, expect.not.stringContaining('could not start')]);
});

test('a closed window comes back by the icon and with the next start, and the program ends when asked to', async () => {
  studio = await startStudio({ home });
  // Whoever read its output is gone, and it still has things to say.
  studio.process.stderr!.destroy();
  const close = async () => {
    await (await studio.window()).close();
    // Without this wait, the window asked for next might still be the one that is closing.
    await expect.poll(() => studio.routes()).toEqual([]);
  };
  await close();
  await studio.clickIcon();
  await (await studio.window()).waitFor('.project-list-recent');
  await close();
  const files = () => readdirSync(home, { recursive: true, encoding: 'utf8' }).map((path) => basename(path));
  await expect.poll(files).toContain('window-state.json');

  startAgain();
  await (await studio.window()).waitFor('.project-list-recent');
  startAgain('--quit');
  expect(await studio.waitForExit()).toBe(0);
});

test('a cache that was damaged, as by a power cut, keeps no window from coming', async () => {
  const cached = readdirSync(home, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && /Cache_Data/.test(entry.parentPath))
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((file) => statSync(file).size > 20_000);
  // With no such file the loop would damage nothing, and the test would pass without proving
  // anything.
  expect(cached).not.toEqual([]);
  for (const file of cached) writeFileSync(file, readFileSync(file).fill(0, 10_000, 14_000));
  studio = await startStudio({ home });
  await (await studio.window()).waitFor('.project-list-recent');
});

test.runIf(process.platform === 'linux')('who starts it from a menu is told why it does not come', () => {
  const folder = mkdtempSync(join(tmpdir(), 'studio-'));
  // A folder stands where the database file belongs, so it cannot be opened, whatever rights the
  // user has.
  mkdirSync(join(folder, '.tessaloom/memory.db'), { recursive: true });
  writeFileSync(join(folder, '.tessaloom/settings.json'), JSON.stringify({ language: 'en' }));
  const notice = join(folder, 'notice');
  // Found before the system's own program, since `folder` comes first in `PATH`. It writes its
  // arguments to `notice` instead of showing them.
  writeFileSync(join(folder, 'notify-send'), `#!/bin/sh\necho "$@" > '${notice}'\n`, { mode: 0o755 });
  const env = {
    ...process.env,
    HOME: folder,
    PATH: [folder, process.env.PATH].join(delimiter),
    TESSALOOM_HEADLESS: '1',
  };
  expect(spawnSync(process.execPath, [programFile], { env }).status).toBe(1);
  expect(readFileSync(notice, 'utf8')).toContain('No access to .tessaloom/memory.db');
  rmSync(folder, { recursive: true });
});
