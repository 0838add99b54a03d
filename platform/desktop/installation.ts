import { dirname, join } from 'node:path';

// An installed program is a folder that holds:
//   start.mjs        what the user starts (startInstalled.mjs)
//   installed.json   { "version": "1.9.3" }, the version that it opens
//   1.9.3/           this version whole, with its packages and resources
// What is in use is never changed: a new version is put beside it, and the next start opens that one. So an update
// needs no files to be free, and there is no moment without a version that starts.

/** Both lie beside the folder of the running version. */
export const installedFile = (programFolder: string) => join(dirname(programFolder), 'installed.json');
export const installedStarter = (programFolder: string) => join(dirname(programFolder), 'start.mjs');
