import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { TestProgram } from '../../platform/desktop/testing';
import { programFile, startStudio } from './startStudio';

const home = mkdtempSync(join(tmpdir(), 'studio-'));
let studio: TestProgram;
afterAll(async () => {
  await studio.quit();
  rmSync(home, { recursive: true, force: true });
});

const startAgain = (...args: string[]) =>
  execFileSync(process.execPath, [programFile, ...args], { env: { ...process.env, HOME: home } });

test('a closed window comes back with the next start, and the program ends when asked to', async () => {
  studio = await startStudio({ home });
  await (await studio.window()).close();
  await expect.poll(() => studio.routes()).toEqual([]);
  await expect.poll(() => existsSync(join(home, '.config/Tessaloom/window-state.json'))).toBe(true);

  startAgain();
  await (await studio.window()).waitFor('.project-list-recent');
  startAgain('--quit');
  expect(await studio.waitForExit()).toBe(0);
});
