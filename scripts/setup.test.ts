/*
 * Runs the setup script in child Node processes on a machine that is played in a temporary folder,
 * and checks exit status and output. `newMachine` lays out the folder with a played `npm`, shell
 * scripts as programs and, if asked, a record of installed packages. It returns a function that
 * starts setup; calling it again uses the same folder, so a second start meets what the first one
 * left behind.
 */
import { spawnSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';

/**
 * Copied under the same relative paths, so that imports between them resolve. A further local
 * module that setup imports has to be listed here too, or the child cannot load it.
 */
const PARTS = [
  'scripts/setup.mjs',
  'platform/desktop/browser/findBrowser.js',
  'platform/desktop/refreshSearchPath.js',
  'platform/files/homeFolder.js',
  'package-lock.json',
];

/** A machine with a browser and nothing else; `npm` and the programs on its search path are played. */
function newMachine(
  npm: string,
  programs: Record<string, string>,
  installed?: (packages: Packages) => Packages,
) {
  const root = mkdtempSync(join(tmpdir(), 'setup-'));
  for (const part of PARTS) cpSync(join(import.meta.dirname, '..', part), join(root, part));
  // Makes Node read the copied `.js` files as ES modules; the played npm can still use `require`,
  // because it ends in `.cjs`.
  writeFileSync(join(root, 'package.json'), '{ "type": "module" }');
  writeFileSync(join(root, 'npm.cjs'), npm);
  if (installed) {
    const { packages } = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8'));
    mkdirSync(join(root, 'node_modules'));
    // npm keeps its own record of what is installed in `node_modules/.package-lock.json`;
    // `installed` decides how that differs from the lock file.
    const note = JSON.stringify({ packages: installed(packages) });
    writeFileSync(join(root, 'node_modules', '.package-lock.json'), note);
  }
  const PATH = join(root, 'programs');
  mkdirSync(PATH);
  for (const [name, script] of Object.entries(programs)) {
    // The shell is named by its full path because PATH holds this folder alone. An empty script is
    // a program that exists and succeeds.
    writeFileSync(join(PATH, name), `#!/bin/sh\n${script}`, { mode: 0o755 });
  }
  // Replaces the whole environment, so programs of the real machine are not found through PATH.
  const env = { PATH, TMPDIR: root, npm_execpath: join(root, 'npm.cjs'), TESSALOOM_BROWSER: 'browser' };
  const start = ['--input-type=module', '-e', `(await import('./scripts/setup.mjs')).setUp()`];
  return () => spawnSync(process.execPath, start, { cwd: root, env, encoding: 'utf8' });
}

test.runIf(process.platform === 'linux')(
  'a database driver that can be neither fetched nor compiled is explained in a few lines',
  () => {
    const npm = `console.error('npm error gyp ERR! find Python\\n'.repeat(200) + 'node_modules/better-sqlite3'); process.exitCode = 1`;
    const { status, stderr } = newMachine(npm, {})();
    expect(status).toBe(1);
    expect(stderr).toContain('python3 build-essential');
    expect(stderr).toContain('npm_config_better_sqlite3_binary_host_mirror');
    expect(stderr.trim().split('\n').length).toBeLessThan(6);
  },
);

test.runIf(process.platform === 'linux')(
  'FFmpeg is installed in plain sight, and tried once; later starts only name the command',
  () => {
    // `sudo -n` succeeds and runs nothing; any other `sudo` runs the command after it. `apt-get`
    // then fails with 100, yet setup must still end with 0.
    const start = newMachine('', {
      sudo: '[ "$1" = -n ] || exec "$@"',
      'apt-get': 'echo "asked to $*"; echo "E: Unable to locate package" >&2; exit 100',
    });
    const first = start();
    expect(first.stdout).toContain('asked to install -y ffmpeg');
    expect(first.stderr).toContain('E: Unable to locate package');
    const second = start();
    expect(second.stdout).not.toContain('asked to');
    expect(second.stderr).toMatch(/Please type: .*apt-get install -y ffmpeg/);
    expect([first.status, second.status]).toEqual([0, 0]);
  },
);

test.runIf(process.platform === 'linux')(
  'without a package manager the page is named from which a program comes',
  () => {
    expect(newMachine('', {})().stderr).toContain('https://ffmpeg.org/download.html');
  },
);

test.runIf(process.platform === 'linux').each([
  ['as the lock file asks', (packages: Packages) => packages, false],
  ['for production alone', (packages: Packages) => omit(packages, 'dev'), true],
  ['without the parts for this system', (packages: Packages) => omit(packages, 'optional'), true],
  [
    'before an update',
    (packages: Packages) => ({ ...packages, 'node_modules/zod': { version: '4.0.0' } }),
    true,
  ],
])('packages that were installed by hand, %s', (_, installed, isInstalledAnew) => {
  // The media programs and a font are present, so output can come from the packages alone.
  const start = newMachine('', { ffmpeg: '', ffprobe: '', 'fc-list': 'echo font' }, installed);
  expect(start().stdout.includes('Installing packages')).toBe(isInstalledAnew);
  expect(start().stdout).toBe('');
});

test.runIf(process.platform === 'linux')(
  'after a change of Node.js the database driver is built anew',
  () => {
    // A plain install leaves a driver that throws when loaded; only `rebuild` leaves one that
    // works, after which the second start is silent.
    const npm = `const { mkdirSync, writeFileSync } = require('node:fs');
const driver = process.argv.includes('rebuild') ? 'module.exports = class { close() {} };' : 'throw new Error();';
mkdirSync('node_modules/better-sqlite3', { recursive: true });
writeFileSync('node_modules/better-sqlite3/index.js', driver);`;
    const start = newMachine(npm, { ffmpeg: '', ffprobe: '', 'fc-list': 'echo font' });
    expect(start().stdout).toContain('Installing the database driver');
    expect(start().stdout).toBe('');
  },
);

type Packages = Record<string, { version: string; dev?: true; optional?: true }>;

function omit(packages: Packages, kind: 'dev' | 'optional'): Packages {
  return Object.fromEntries(Object.entries(packages).filter(([, entry]) => !entry[kind]));
}
