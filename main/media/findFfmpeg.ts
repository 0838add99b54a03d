import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { dirname, isAbsolute, join, sep } from 'node:path';
import { promisify } from 'node:util';
import { succeeds } from '../../common/errors';
import { toSlashes } from '../../common/paths';
import { app } from '../../platform/desktop';

type Tool = 'ffmpeg' | 'ffprobe';

export interface FfmpegPrograms {
  ffmpeg: string;
  ffprobe: string;
}

/** The machine as far as the search is concerned. */
export interface Machine {
  platform: NodeJS.Platform;
  arch: string;
  /** Holds the program's own copy, where there is one. */
  resources: string;
  workingFolder: string;
  exists(path: string): boolean;
}

const run = promisify(execFile);
const PROBE_MS = 5000;

let working: FfmpegPrograms | undefined;
let search: Promise<FfmpegPrograms> | undefined;

/**
 * The programs to run, once they have answered. What was found stays for the life of the process; after a
 * failure the next call looks again, since the user may have installed FFmpeg meanwhile.
 */
export function findFfmpeg(): Promise<FfmpegPrograms> {
  if (working) return Promise.resolve(working);
  search ??= searchPrograms().finally(() => {
    search = undefined;
  });
  return search;
}

async function searchPrograms(): Promise<FfmpegPrograms> {
  const [ffmpeg, ffprobe] = [await findWorking('ffmpeg'), await findWorking('ffprobe')];
  working = { ffmpeg, ffprobe };
  return working;
}

async function findWorking(tool: Tool): Promise<string> {
  for (const path of listFfmpegCandidates(tool)) if (await answers(path)) return path;
  throw new Error(`FFmpeg verification failed: No working ${tool} binary found`);
}

/** Where the program may be, the likeliest place first. */
export function listFfmpegCandidates(tool: Tool, machine: Machine = thisMachine()): string[] {
  const { platform, arch, resources, workingFolder, exists } = machine;
  const name = platform === 'win32' ? `${tool}.exe` : tool;
  const own = [
    join(resources, 'ffmpeg', 'bin', name),
    join(workingFolder, 'vendor', 'ffmpeg', `${platform}-${arch}`, 'bin', name),
  ];
  return [...new Set([...own.filter(exists), ...systemPlaces(platform, name), name])];
}

/** The folders among them, for other programs that look for FFmpeg in their search path. */
export function listFfmpegFolders(): string[] {
  return listFfmpegCandidates('ffmpeg').filter(isAbsolute).map(dirname);
}

function systemPlaces(platform: NodeJS.Platform, name: string): string[] {
  switch (platform) {
    case 'darwin':
      return [`/opt/homebrew/bin/${name}`, `/usr/local/bin/${name}`];
    case 'win32':
      return [join(process.env.ProgramFiles ?? 'C:\\Program Files', 'ffmpeg', 'bin', name)];
    default:
      return [`/usr/bin/${name}`, `/usr/local/bin/${name}`];
  }
}

function thisMachine(): Machine {
  const { platform, arch } = process;
  return {
    platform,
    arch,
    resources: app.folder('resources'),
    workingFolder: process.cwd(),
    exists: existsSync,
  };
}

async function answers(path: string): Promise<boolean> {
  if (path.includes(sep) && !existsSync(path)) return false;
  return succeeds(run(path, ['-version'], { timeout: PROBE_MS, windowsHide: true }));
}

/** Whether a program is a copy that came with ours. */
export function isAppFfmpegPath(path: string): boolean {
  return /\/(resources|vendor)\/ffmpeg\//i.test(toSlashes(path));
}
