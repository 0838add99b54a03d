import { existsSync, readdirSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { listBrowserPlaces } from '../../../desktop/browser/findBrowser.js';
import { homeFolder } from '../../../files/homeFolder.js';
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
    // On Windows any user of the machine could make such folders.
    ...(process.platform === 'win32' ? [] : ['/usr/bin', '/usr/local/bin', '/snap/bin']),
    ...driverDownloads(),
  ];
  const found = NAMES.flatMap((name) => folders.map((folder) => join(folder, name + suffix)));
  return [...new Set([...found, ...listBrowserPlaces(environment)])].filter((file) => existsSync(file));
}

/** Where the browser driver's own installer puts the program that draws on command. */
function driverDownloads(): string[] {
  return foldersIn(join(homeFolder(), '.cache', 'puppeteer', 'chrome-headless-shell')).flatMap(foldersIn);
}

function foldersIn(folder: string): string[] {
  if (!existsSync(folder)) return [];
  const entries = readdirSync(folder, { withFileTypes: true });
  return entries.filter((entry) => entry.isDirectory()).map(({ name }) => join(folder, name));
}
