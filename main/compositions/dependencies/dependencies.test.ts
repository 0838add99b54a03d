/*
 * Runs the dependency requests from a window to real child processes, with shell scripts in place
 * of the package managers. The scripts lie in a fresh folder at the front of the search path, so
 * they hide system programs of the same name.
 */
import { chmodSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openWindow, playRenderer } from '../fixtures';
import { registerDependencyHandlers } from './registerDependencyHandlers';

const path = process.env.PATH;
let programs: string;
let window: ReturnType<typeof openWindow>;
beforeEach(() => {
  programs = mkdtempSync(join(tmpdir(), 'programs-'));
  process.env.PATH = [programs, path].join(delimiter);
  // Leads the installer to its apt branch on whatever system the tests run; the Mac test overrides
  // it.
  vi.spyOn(process, 'platform', 'get').mockReturnValue('linux');
  window = openWindow();
  registerDependencyHandlers();
});
afterEach(() => {
  process.env.PATH = path;
  vi.restoreAllMocks();
});

/** A system program of this test's own. */
function play(name: string, script: string): void {
  writeFileSync(join(programs, name), `#!/bin/sh\n${script}\n`);
  chmodSync(join(programs, name), 0o755);
}

test('both programs are found, and which of them came along', async () => {
  playRenderer('');
  expect(await window.ask('dependency:check', undefined)).toEqual({
    success: true,
    data: {
      zeravurarus: { available: true, version: '1.2.3', bundled: true },
      ffmpeg: { available: true, bundled: false },
    },
  });
});

test('the package manager is followed step by step', async () => {
  // As root the commands run without sudo, so no script for it is needed.
  vi.spyOn(process, 'getuid').mockReturnValue(0);
  // The script also answers the '--version' probe and the update with success, and prints only on
  // install.
  play('apt-get', '[ "$1" = install ] && echo "Downloading ffmpeg"; exit 0');
  expect(await window.ask('dependency:install', { tool: 'ffmpeg' })).toEqual({
    success: true,
    data: { success: true },
  });
  // The greeting, the printed line and the successful end give one message each.
  expect(window.told.map(([, progress]) => (progress as { phase: string }).phase)).toEqual([
    'connecting',
    'downloading',
    'finishing',
  ]);
  // The probe still succeeds, but the failed update keeps the install from starting, and its code
  // 100 becomes the shell's.
  play('apt-get', '[ "$1" = update ] && exit 100; exit 0');
  expect(await window.ask('dependency:install', { tool: 'ffmpeg' })).toMatchObject({
    data: { success: false, error: '安装进程退出码: 100' },
  });
  // Stopped, while a child of it goes on.
  play('apt-get', '[ "$1" = --version ] || { kill $PPID; sleep 5; }');
  // The sleeping script holds the output open, so the answer has to come from the shell's exit and
  // not from the closing of its pipes.
  expect(await window.ask('dependency:install', { tool: 'ffmpeg' })).toMatchObject({
    data: { success: false, error: '安装进程退出码: SIGTERM' },
  });
});

test('a Mac without Homebrew is shown the page of FFmpeg', async () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin');
  play('brew', 'exit 127');
  expect(await window.ask('dependency:install', { tool: 'ffmpeg' })).toMatchObject({
    data: { success: false, error: expect.stringContaining('https://ffmpeg.org/download.html') },
  });
});

test('where a password would be needed the user learns what to type', async () => {
  vi.spyOn(process, 'getuid').mockReturnValue(1000);
  play('apt-get', 'exit 0');
  // Makes the probe for sudo without a password fail.
  play('sudo', 'exit 1');
  expect(await window.ask('dependency:install', { tool: 'ffmpeg' })).toMatchObject({
    data: {
      success: false,
      error: expect.stringContaining('sudo apt-get update && sudo apt-get install -y ffmpeg'),
    },
  });
  // Advice is given before anything is started, so no progress is reported.
  expect(window.told).toEqual([]);
});
