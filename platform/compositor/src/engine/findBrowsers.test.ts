/*
 * Lays out a made-up home folder with an empty file as the browser, which is enough because the
 * search only asks whether a path exists.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { findBrowsers } from './findBrowsers';

test('the program that the browser driver has fetched is found beside its notes', () => {
  const home = mkdtempSync(join(tmpdir(), 'home-'));
  const downloads = join(home, '.cache/puppeteer/chrome-headless-shell');
  const program = join(downloads, 'linux-1/chrome-headless-shell-linux64/chrome-headless-shell');
  mkdirSync(join(program, '..'), { recursive: true });
  writeFileSync(program, '');
  // A plain file among the version folders: the search must pass over it, not try to list it.
  writeFileSync(join(downloads, '.metadata'), '{}');
  vi.stubEnv('HOME', home);
  expect(findBrowsers()).toContain(program);
  vi.unstubAllEnvs();
});
