import { existsSync, readdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import { assetsFolder } from '../assets';

/** Those that can draw frames on command come first. */
const NAMES = [
  'chromium-headless-shell',
  'chrome-headless-shell',
  'headless_shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
  'microsoft-edge',
  'msedge',
];

/** The Chromium-based browsers of this machine, the best one first. `ZERAVURARUS_BROWSER` settles the choice. */
export function findBrowsers(environment: NodeJS.ProcessEnv = process.env): string[] {
  if (environment.ZERAVURARUS_BROWSER) return [environment.ZERAVURARUS_BROWSER];
  const suffix = process.platform === 'win32' ? '.exe' : '';
  const folders = [
    join(assetsFolder(), '..', 'browser'),
    ...(environment.PATH ?? '').split(delimiter).filter(Boolean),
    ...usualFolders(environment),
    ...driverDownloads(),
  ];
  const found = NAMES.flatMap((name) => folders.map((folder) => join(folder, name + suffix)));
  return [...new Set([...found, ...applications()])].filter((file) => existsSync(file));
}

function usualFolders(environment: NodeJS.ProcessEnv): string[] {
  if (process.platform === 'win32') {
    return [environment.ProgramFiles, environment['ProgramFiles(x86)'], environment.LOCALAPPDATA]
      .filter((folder) => folder !== undefined)
      .flatMap((folder) => [
        join(folder, 'Google', 'Chrome', 'Application'),
        join(folder, 'Chromium', 'Application'),
        join(folder, 'Microsoft', 'Edge', 'Application'),
      ]);
  }
  return ['/usr/bin', '/usr/local/bin', '/snap/bin'];
}

/** Where the browser driver's own installer puts the program that draws on command. */
function driverDownloads(): string[] {
  return foldersIn(join(homedir(), '.cache', 'puppeteer', 'chrome-headless-shell')).flatMap(foldersIn);
}

function foldersIn(folder: string): string[] {
  if (!existsSync(folder)) return [];
  const entries = readdirSync(folder, { withFileTypes: true });
  return entries.filter((entry) => entry.isDirectory()).map(({ name }) => join(folder, name));
}

function applications(): string[] {
  if (process.platform !== 'darwin') return [];
  return ['Google Chrome', 'Chromium', 'Microsoft Edge'].map(
    (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
  );
}
