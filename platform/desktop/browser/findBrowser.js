// Plain JavaScript: the set-up asks it too, before anything is installed.
import { accessSync, constants, readFileSync, realpathSync, statSync } from 'node:fs';
import { basename, delimiter, join } from 'node:path';

const LINUX_NAMES = [
  'chromium',
  'google-chrome-stable',
  'google-chrome',
  'chromium-browser',
  'microsoft-edge-stable',
  'microsoft-edge',
];
const MAC_NAMES = ['Google Chrome', 'Chromium', 'Microsoft Edge'];
const WINDOWS_PATHS = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Chromium\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
];

export function findBrowser(environment = process.env) {
  const named = environment.TESSALOOM_BROWSER;
  if (named) {
    if (isProgram(named)) return named;
    throw new Error(`TESSALOOM_BROWSER names "${named}", which is not a program that can be started.`);
  }
  const found = usualPlaces(environment).find((path) => isProgram(path) && !isSnap(path));
  if (found) return found;
  throw new Error(
    'No browser was found to show the windows. Install Chromium, Google Chrome or Microsoft Edge, ' +
      'or name another Chromium-based browser in TESSALOOM_BROWSER.',
  );
}

function usualPlaces(environment) {
  if (process.platform === 'darwin') {
    return MAC_NAMES.map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`);
  }
  if (process.platform === 'win32') {
    const folders = [environment.PROGRAMFILES, environment['PROGRAMFILES(X86)'], environment.LOCALAPPDATA];
    return WINDOWS_PATHS.flatMap((path) => folders.filter(Boolean).map((folder) => join(folder, path)));
  }
  const folders = [...(environment.PATH ?? '').split(delimiter).filter(Boolean), '/usr/bin'];
  return LINUX_NAMES.flatMap((name) => folders.map((folder) => join(folder, name)));
}

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/** A snap may not write to hidden folders, and the windows' profile lies in one. Ubuntu has Chromium only as a snap. */
function isSnap(path) {
  const program = realpathSync(path);
  const isScript = statSync(program).size < 10_000;
  return basename(program) === 'snap' || (isScript && readFileSync(program, 'utf8').includes('/snap/bin/'));
}
