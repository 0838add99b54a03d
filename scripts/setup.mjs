// Readies a fresh machine: packages, a browser, FFmpeg and a Chinese font. Runs before anything is installed,
// so it uses nothing but Node.js. What is there already is skipped, so that every start can call it.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, lstatSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { basename, delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findBrowser } from '../platform/desktop/browser/findBrowser.js';
import { refreshSearchPath } from '../platform/desktop/refreshSearchPath.js';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));
const stamp = join(root, 'node_modules', '.cache', 'installed-lock');
/** The programs that an earlier start has tried to install, a line each. */
const tried = join(root, 'node_modules', '.cache', 'tried-programs');

const NEEDS = [
  {
    name: 'a Chromium-based browser',
    required: true,
    found: hasBrowser,
    packages: {
      apt: ['chromium'],
      dnf: ['chromium'],
      pacman: ['chromium'],
      zypper: ['chromium'],
      // macOS refuses to open Chromium itself, which nobody has signed.
      brew: ['--cask', 'google-chrome'],
      winget: ['Google.Chrome'],
    },
    // For a system whose package manager has none that will do, as on Ubuntu.
    fromMaker: { apt: 'https://dl.google.com/linux/direct/google-chrome-stable_current_amd64.deb' },
    page: 'https://www.google.com/chrome/',
    // Draws films several times as fast. Some systems do not have it, and nothing depends on it.
    extras: { apt: ['chromium-headless-shell'] },
  },
  {
    name: 'FFmpeg',
    found: () => onPath('ffmpeg') && onPath('ffprobe'),
    packages: {
      apt: ['ffmpeg'],
      dnf: ['ffmpeg-free'],
      pacman: ['ffmpeg'],
      zypper: ['ffmpeg'],
      brew: ['ffmpeg'],
      winget: ['Gyan.FFmpeg'],
    },
    page: 'https://ffmpeg.org/download.html',
  },
  {
    name: 'a Chinese font',
    // macOS and Windows bring one.
    found: () =>
      process.platform !== 'linux' ||
      (onPath('fc-list') && run('fc-list', [':lang=zh', 'file']).stdout.trim() !== ''),
    packages: {
      apt: ['fonts-noto-cjk', 'fontconfig'],
      dnf: ['google-noto-sans-cjk-fonts', 'fontconfig'],
      pacman: ['noto-fonts-cjk', 'fontconfig'],
      zypper: ['google-noto-sans-cjk-fonts', 'fontconfig'],
    },
    // A system without the one has no emoji either.
    extras: {
      apt: ['fonts-noto-color-emoji'],
      dnf: ['google-noto-color-emoji-fonts'],
      pacman: ['noto-fonts-emoji'],
      zypper: ['noto-coloremoji-fonts'],
    },
  },
];

const MANAGERS = {
  apt: { command: 'apt-get', install: ['install', '-y'], refresh: ['update'] },
  dnf: { command: 'dnf', install: ['install', '-y'] },
  pacman: { command: 'pacman', install: ['-S', '--noconfirm'] },
  zypper: { command: 'zypper', install: ['--non-interactive', 'install'] },
  brew: { command: 'brew', install: ['install'], asUser: true },
  winget: {
    command: 'winget',
    install: ['install', '--accept-package-agreements', '--accept-source-agreements', '-e', '--id'],
    asUser: true,
  },
};

export function setUp({ everything = false } = {}) {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19)) {
    fail(`Tessaloom needs Node.js 20.19 or later; this is ${process.version}.`);
  }
  installPackages();
  buildDriver();
  installPrograms((need) => everything || need.required);
}

function installPackages() {
  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return;
  if (hasInstalledByHand()) {
    keep(stamp, lock);
    return;
  }
  console.log('Installing packages ...');
  // `ci` begins by deleting every package, which is more than a changed lock file asks for.
  runNpm(...(existsSync(stamp) ? ['install', '--no-save'] : ['ci']), '--no-audit', '--no-fund');
  keep(stamp, lock);
}

/** The one package that is built for a single version of Node.js. `npm ci --ignore-scripts` leaves it out. */
function buildDriver() {
  if (!existsSync(join(root, 'node_modules/better-sqlite3'))) return;
  try {
    const Database = createRequire(join(root, 'package.json'))('better-sqlite3');
    new Database(':memory:').close();
  } catch {
    console.log(`Installing the database driver for Node.js ${process.version} ...`);
    runNpm('rebuild', 'better-sqlite3');
  }
}

function runNpm(...command) {
  const npm = process.env.npm_execpath
    ? [process.execPath, [process.env.npm_execpath]]
    : [process.platform === 'win32' ? 'npm.cmd' : 'npm', []];
  const install = () =>
    run(npm[0], [...npm[1], ...command, '--loglevel=error'], {
      cwd: root,
      stdio: ['inherit', 'inherit', 'pipe'],
      maxBuffer: 100 * 1024 * 1024,
      shell: npm[0] === 'npm.cmd',
      // The set-up also runs inside `npm start` of a production shell, where the build tools would be left out.
      env: { ...nodeHeaders(), ...process.env, NODE_ENV: 'development' },
    });
  let result = install();
  // Windows replaces no files in use, and what a program has started may outlive it for a moment.
  for (let tries = 1; tries < 5 && result.status !== 0 && /\bE(BUSY|PERM)\b/.test(result.stderr); tries++) {
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1000);
    result = install();
  }
  if (result.status !== 0) fail(explainInstallation(result.stderr ?? String(result.error)));
}

/** Whether somebody has typed `npm ci`: npm notes what it has installed, in the words of the lock file. */
function hasInstalledByHand() {
  const read = (file) => JSON.parse(readFileSync(join(root, file), 'utf8')).packages;
  let installed;
  try {
    installed = read('node_modules/.package-lock.json');
  } catch {
    // Not there, or cut short.
    return false;
  }
  const isThere = ([path, { version, integrity, optional }]) =>
    path === '' ||
    (installed[path]
      ? installed[path].version === version && installed[path].integrity === integrity
      : optional);
  // Those for other systems are missing everywhere; whoever leaves out all optional ones lacks those for this one, too.
  return (
    Object.entries(read('package-lock.json')).every(isThere) &&
    Object.values(installed).some((entry) => entry.os)
  );
}

function keep(file, text) {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
}

/** Where a package's binary is out of reach and cannot be compiled either, npm fills a page without naming the cause. */
function explainInstallation(errors) {
  const isCompiler = /gyp ERR|prebuild-install/.test(errors) && errors.includes('better-sqlite3');
  if (!isCompiler) return `${errors}\nThe packages could not be installed; npm says why above.`;
  const log = join(tmpdir(), 'tessaloom-installation.log');
  writeFileSync(log, errors);
  const tools = {
    darwin: 'the command line tools of Xcode (type: xcode-select --install)',
    win32: 'Python 3 and the "Desktop development with C++" of the Visual Studio Build Tools',
  };
  return [
    'The database driver "better-sqlite3" could not be installed: its binary could not be downloaded, and there is nothing to compile it with.',
    `Either install ${tools[process.platform] ?? 'Python 3, make and a C++ compiler (on Debian: apt-get install python3 build-essential)'},`,
    'or set npm_config_better_sqlite3_binary_host_mirror to the address of a mirror that has the binary. Then start again.',
    `All that npm said: ${log}`,
  ].join('\n');
}

/** A package that has to be compiled here needs the headers of Node.js. Where they came with it, nothing is downloaded. */
function nodeHeaders() {
  const folder = dirname(dirname(process.execPath));
  return existsSync(join(folder, 'include/node/node.h')) ? { npm_config_nodedir: folder } : {};
}

function installPrograms(isNeeded) {
  const missing = findMissing();
  if (missing.length === 0) return;
  const [kind, manager] = Object.entries(MANAGERS).find(([, { command }]) => onPath(command)) ?? [];
  const isOwn = manager?.asUser || process.getuid?.() === 0;
  // `sudo -n` never asks for a password: it works at once or not at all.
  const isAllowed = manager && (isOwn || (onPath('sudo') && run('sudo', ['-n', 'true']).status === 0));
  const asRoot = (args) => [...(isOwn ? [] : ['sudo']), manager.command, ...args];
  const install = (packages) => asRoot([...manager.install, ...packages]);

  // What the program can do without is tried once: a system that does not have it would hold up every start.
  const known = existsSync(tried) ? readFileSync(tried, 'utf8').split('\n') : [];
  const wanted = missing.filter((need) => isNeeded(need) || !known.includes(need.name));
  if (isAllowed && wanted.length > 0) {
    console.log(`Installing ${namesOf(wanted)} ...`);
    writeFileSync(tried, [...new Set([...known, ...wanted.map((need) => need.name)])].join('\n'));
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
    const stdio = ['ignore', 'inherit', 'inherit'];
    const start = ([program, ...args], options) => run(program, args, { env, ...options });
    if (manager.refresh) start(asRoot(manager.refresh), { stdio });
    // One by one: what a system does not offer must not keep it from the rest.
    for (const { packages, extras } of wanted) {
      if (packages[kind]) start(install(packages[kind]), { stdio });
      if (extras?.[kind]) start(install(extras[kind]));
    }
  }
  const left = findMissing();
  if (left.length === 0) return;
  const lines = left.flatMap(({ packages, fromMaker, page }) => {
    if (!kind) return page ? [page] : [];
    const names = packages[kind];
    const address = fromMaker?.[kind];
    if (address && !isOffered(names[0])) {
      return [`wget ${address}`, install([`./${basename(address)}`]).join(' ')];
    }
    return names ? [install(names).join(' ')] : [];
  });
  const way = {
    command: `Please type: ${lines.join(' && ')}`,
    pages: `Please install it from ${lines.join(' and ')}, then start again.`,
    none: 'Please install it, then start again.',
  }[lines.length === 0 ? 'none' : kind ? 'command' : 'pages'];
  console.error(`Tessaloom needs ${namesOf(left)}. ${way}`);
  if (left.some(isNeeded)) process.exit(1);
}

function findMissing() {
  if (NEEDS.every((need) => need.found())) return [];
  refreshSearchPath();
  return NEEDS.filter((need) => !need.found());
}

const isOffered = (name) => /Candidate: \d/.test(run('apt-cache', ['policy', name]).stdout ?? '');

const namesOf = (needs) => needs.map((need) => need.name).join(', ');

function hasBrowser() {
  // One that is named but cannot be started is for the program to complain about.
  if (process.env.TESSALOOM_BROWSER) return true;
  try {
    return Boolean(findBrowser());
  } catch {
    return false;
  }
}

function onPath(program) {
  const endings = process.platform === 'win32' ? ['.exe', '.cmd', ''] : [''];
  return (process.env.PATH ?? '')
    .split(delimiter)
    .some((folder) => folder && endings.some((ending) => isThere(join(folder, program + ending))));
}

/** Windows has links to programs of its store, winget among them, that can be started but not followed. */
function isThere(file) {
  try {
    return existsSync(file) || (process.platform === 'win32' && lstatSync(file).isSymbolicLink());
  } catch {
    return false;
  }
}

function run(command, args, options = {}) {
  return spawnSync(command, args, { encoding: 'utf8', ...options });
}

function fail(message) {
  console.error(message);
  process.exit(1);
}
