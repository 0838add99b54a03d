// Plain JavaScript: the set-up asks it too, before anything is installed.
import { accessSync, constants, readFileSync, realpathSync, statSync } from 'node:fs';
import { basename, delimiter, join, win32 } from 'node:path';
import { homeFolder } from '../../files/homeFolder.js';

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
  const found = listBrowserPlaces(environment).find((path) => isProgram(path) && !isSnap(path));
  if (found) return found;
  throw new Error(
    'No browser was found to show the windows. Install Chromium, Google Chrome or Microsoft Edge, ' +
      'or name another Chromium-based browser in TESSALOOM_BROWSER.',
  );
}

export function listBrowserPlaces(environment = process.env, platform = process.platform) {
  if (platform === 'darwin') {
    // Who may not change the first folder has programs in the second.
    const folders = ['/Applications', join(homeFolder(environment, platform), 'Applications')];
    return MAC_NAMES.flatMap((name) =>
      folders.map((folder) => `${folder}/${name}.app/Contents/MacOS/${name}`),
    );
  }
  if (platform === 'win32') {
    // Spelled as Windows does: a copy of the environment tells capitals apart.
    const { ProgramFiles, 'ProgramFiles(x86)': olderPrograms, LOCALAPPDATA } = environment;
    const folders = [ProgramFiles, olderPrograms, LOCALAPPDATA].filter(Boolean);
    return WINDOWS_PATHS.flatMap((path) => folders.map((folder) => win32.join(folder, path)));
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
