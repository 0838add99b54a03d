/*
 * Finds the program file of a browser by trying candidate paths in order. A browser named in the
 * environment is final: it is returned or the search throws, with no fallback to another.
 * Otherwise the fixed places of macOS and Windows come first, then names looked up along PATH, and
 * the first path that passes the check wins.
 */
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

/**
 * Best name first. Platforms without an entry get no lookup along PATH.
 */
const NAMES: Partial<Record<NodeJS.Platform, string[]>> = {
  linux: [
    'chromium',
    'google-chrome-stable',
    'google-chrome',
    'chromium-browser',
    'microsoft-edge-stable',
    'microsoft-edge',
  ],
};

function usualPlaces(environment: NodeJS.ProcessEnv): string[] {
  if (process.platform === 'darwin') {
    return ['Google Chrome', 'Chromium', 'Microsoft Edge'].map(
      (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
    );
  }
  if (process.platform === 'win32') {
    const folders = [environment.PROGRAMFILES, environment['PROGRAMFILES(X86)'], environment.LOCALAPPDATA];
    const programs = [
      'Google\\Chrome\\Application\\chrome.exe',
      'Chromium\\Application\\chrome.exe',
      'Microsoft\\Edge\\Application\\msedge.exe',
    ];
    // An unset variable adds no path. Two folders that are set give six candidates, both folders
    // for one program before the next program.
    return programs.flatMap((program) =>
      folders.flatMap((folder) => (folder ? [join(folder, program)] : [])),
    );
  }
  return [];
}

/** The Chromium-based browser that shows the windows: the one TESSALOOM_BROWSER names, else an installed one. */
export function findBrowser(environment: NodeJS.ProcessEnv = process.env): string {
  const named = environment.TESSALOOM_BROWSER;
  if (named) {
    if (isProgram(named)) return named;
    throw new Error(`TESSALOOM_BROWSER names "${named}", which is not a program that can be started.`);
  }
  // Empty parts of PATH are dropped, since joining one would give a path relative to the current
  // folder.
  const folders = [...(environment.PATH ?? '').split(delimiter).filter(Boolean), '/usr/bin', '/snap/bin'];
  // The name outranks the folder: chromium in the last folder is tried before google-chrome-stable
  // in the first.
  const onPath = (NAMES[process.platform] ?? []).flatMap((name) =>
    folders.map((folder) => join(folder, name)),
  );
  const found = [...usualPlaces(environment), ...onPath].find(isProgram);
  if (found) return found;
  throw new Error(
    'No browser was found to show the windows. Install Chromium, Google Chrome or Microsoft Edge, ' +
      'or name another Chromium-based browser in TESSALOOM_BROWSER.',
  );
}

function isProgram(path: string): boolean {
  try {
    // Throws when the path is missing or may not be executed; on Windows it only tells whether the
    // path exists.
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
