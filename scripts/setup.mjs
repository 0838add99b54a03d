// Readies a fresh machine: packages, a browser, FFmpeg and a Chinese font. Runs before anything is installed,
// so it uses nothing but Node.js. What is there already is skipped, so that every start can call it.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const stamp = join(root, 'node_modules', '.cache', 'installed-lock');

const BROWSER_PATHS = {
  darwin: [
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  ],
  win32: ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].flatMap((folder) => [
    join(process.env[folder] ?? 'C:\\', 'Google\\Chrome\\Application\\chrome.exe'),
    join(process.env[folder] ?? 'C:\\', 'Microsoft\\Edge\\Application\\msedge.exe'),
  ]),
};

const NEEDS = [
  {
    name: 'a Chromium-based browser',
    required: true,
    found: () =>
      Boolean(process.env.TESSALOOM_BROWSER) ||
      (BROWSER_PATHS[process.platform] ?? []).some(existsSync) ||
      [
        'chromium',
        'chromium-browser',
        'google-chrome',
        'google-chrome-stable',
        'microsoft-edge',
        'chrome',
      ].some(onPath),
    packages: {
      apt: ['chromium'],
      dnf: ['chromium'],
      pacman: ['chromium'],
      zypper: ['chromium'],
      brew: ['--cask', 'chromium'],
      winget: ['Google.Chrome'],
    },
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
  const missing = NEEDS.filter((need) => !need.found());
  if (missing.length > 0) installPrograms(missing);
  const blocking = missing.filter((need) => (everything || need.required) && !need.found());
  if (blocking.length > 0) fail(`Still missing: ${blocking.map((need) => need.name).join(', ')}.`);
}

function installPackages() {
  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return;
  console.log('Installing packages ...');
  const npm = process.env.npm_execpath
    ? [process.execPath, [process.env.npm_execpath]]
    : [process.platform === 'win32' ? 'npm.cmd' : 'npm', []];
  const result = run(npm[0], [...npm[1], 'ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
    shell: npm[0] === 'npm.cmd',
    // The set-up also runs inside `npm start` of a production shell, where the build tools would be left out.
    env: { ...process.env, NODE_ENV: 'development' },
  });
  if (result.status !== 0) fail('The packages could not be installed; npm says why above.');
  mkdirSync(dirname(stamp), { recursive: true });
  writeFileSync(stamp, lock);
}

function installPrograms(missing) {
  const manager = Object.entries(MANAGERS).find(([, { command }]) => onPath(command));
  const names = missing.map((need) => need.name).join(', ');
  if (!manager) {
    console.error(`Please install ${names}, then start again.`);
    return;
  }
  const [kind, { command, install, refresh, asUser }] = manager;
  const isRoot = process.getuid?.() === 0;
  // `sudo -n` never asks for a password: it works at once or not at all.
  const prefix = asUser || isRoot ? [] : ['sudo'];
  const allowed = asUser || isRoot || (onPath('sudo') && run('sudo', ['-n', 'true']).status === 0);
  const wanted = missing.map((need) => need.packages[kind] ?? []).filter((packages) => packages.length > 0);
  // Homebrew and winget take one program a call.
  const calls = asUser ? wanted : [wanted.flat()];
  if (!allowed) {
    const lines = calls.map((packages) => [...prefix, command, ...install, ...packages].join(' '));
    console.error(`Tessaloom needs ${names}. Please type: ${lines.join(' && ')}`);
    return;
  }
  console.log(`Installing ${names} ...`);
  const options = {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  };
  const call = (args) => {
    const line = [...prefix, command, ...args];
    return run(line[0], line.slice(1), options).status === 0;
  };
  if (refresh) call(refresh);
  for (const packages of calls) call([...install, ...packages]);
}

function onPath(program) {
  const endings = process.platform === 'win32' ? ['.exe', '.cmd', ''] : [''];
  return (process.env.PATH ?? '')
    .split(delimiter)
    .some((folder) => folder && endings.some((ending) => existsSync(join(folder, program + ending))));
}

function run(command, args, options = {}) {
  return spawnSync(command, args, { encoding: 'utf8', ...options });
}

function fail(message) {
  console.error(message);
  process.exit(1);
}
