/*
 * Tests the search for a browser in two ways. One test builds a real folder tree, puts it on PATH
 * and expects the search to get past every unfit candidate. The other reads no disk for browsers:
 * it hands over an environment and a platform and looks for one path among the places listed.
 */
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, test } from 'vitest';
import { findBrowser, listBrowserPlaces } from './findBrowser';

test.runIf(process.platform === 'linux')('browsers that cannot show our windows are passed over', () => {
  const root = mkdtempSync(join(tmpdir(), 'browsers-'));
  // The usable folder comes last, so the test passes only if each one before it is refused.
  const folders = ['folder', 'snap', 'snapByScript', 'usable'].map((name) => join(root, name));
  const [folder, snap, snapByScript, usable] = folders.map((path) => join(path, 'chromium')) as string[];
  for (const path of folders) mkdirSync(path);
  const program = (path: string, script: string) =>
    writeFileSync(path, `#!/bin/sh\n${script}`, { mode: 0o755 });
  // A folder usually carries the execute bit, so a check of that bit alone would take it for a
  // program.
  mkdirSync(folder!);
  program(join(root, 'snap', 'snap'), '');
  // The link's target is relative to the link's own folder, so it leads to the program named snap
  // written above.
  symlinkSync('snap', snap!);
  program(snapByScript!, 'exec /snap/bin/chromium "$@"');
  // This one is a short script too: being a script is no ground for refusal, only the snap path
  // inside is.
  program(usable!, 'exec /usr/lib/chromium/chromium "$@"');
  expect(findBrowser({ PATH: folders.join(delimiter) })).toBe(usable);
});

test.each([
  ['darwin', { HOME: '/Users/li' }, '/Users/li/Applications/Google Chrome.app/Contents/MacOS/Google Chrome'],
  ['darwin', {}, '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge'],
  [
    'win32',
    { ProgramFiles: 'C:\\Program Files', LOCALAPPDATA: 'C:\\Users\\li\\AppData\\Local' },
    'C:\\Users\\li\\AppData\\Local\\Google\\Chrome\\Application\\chrome.exe',
  ],
  [
    'win32',
    { 'ProgramFiles(x86)': 'C:\\Program Files (x86)' },
    'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe',
  ],
] as const)('on %s with %o a browser may be %s', (platform, environment, place) => {
  expect(listBrowserPlaces(environment, platform)).toContain(place);
});
