import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join, sep } from 'node:path';
import { promisify } from 'node:util';
import { messageOf, succeeds } from '../../common/errors';
import { toSlashes } from '../../common/paths';
import { app } from '../../platform/desktop';

type Tool = 'ffmpeg' | 'ffprobe';

const run = promisify(execFile);
const PROBE_MS = 5000;

/** What answered stays in use as long as it is there. */
const working = new Map<Tool, string>();

/** Where a program may be, the likeliest place first. */
export function listFfmpegCandidates(
  tool: Tool,
  platform: NodeJS.Platform = process.platform,
  arch: string = process.arch,
  exists: (path: string) => boolean = existsSync,
  resourcesPath = app.folder('resources'),
  projectRoot = process.cwd(),
): string[] {
  const name = platform === 'win32' ? `${tool}.exe` : tool;
  const own = [
    join(resourcesPath, 'ffmpeg', 'bin', name),
    join(projectRoot, 'vendor', 'ffmpeg', `${platform}-${arch}`, 'bin', name),
  ];
  return [...new Set([...own.filter(exists), ...systemPlaces(platform, name), name])];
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

/** Whether a program is a copy that came with ours. */
export function isAppFfmpegPath(path: string): boolean {
  return /\/(resources|vendor)\/ffmpeg\//i.test(toSlashes(path));
}

/** A bare name is looked up by the system. */
const mayBeThere = (path: string) => !path.includes(sep) || existsSync(path);

export async function probeFfmpegProgram(path: string): Promise<boolean> {
  if (!mayBeThere(path)) return false;
  return succeeds(run(path, ['-version'], { timeout: PROBE_MS, windowsHide: true }));
}

/**
 * The program to run, once it has answered. After a failure the next call looks again, since the user may have
 * installed FFmpeg meanwhile.
 */
export async function resolveWorkingFfmpegProgram(tool: Tool): Promise<string> {
  const known = working.get(tool);
  if (known && mayBeThere(known)) return known;
  for (const path of listFfmpegCandidates(tool)) {
    if (!(await probeFfmpegProgram(path))) continue;
    working.set(tool, path);
    return path;
  }
  throw new Error(`FFmpeg verification failed: No working ${tool} binary found`);
}

/** The program as far as it is known, without trying it. */
export const getFfmpegPath = () => working.get('ffmpeg') ?? firstFfmpegCandidate('ffmpeg');
export const getFfprobePath = () => working.get('ffprobe') ?? firstFfmpegCandidate('ffprobe');

function firstFfmpegCandidate(tool: Tool): string {
  return listFfmpegCandidates(tool)[0] ?? tool;
}

export interface FfmpegVerification {
  available: boolean;
  ffmpegPath: string;
  ffprobePath: string;
  /** Only when one of them is not available. */
  error?: string;
}

let verification: Promise<FfmpegVerification> | undefined;

/** Looks for both programs. Never fails. Whoever asks meanwhile shares the search. */
export function verifyFfmpegBinaries(): Promise<FfmpegVerification> {
  verification ??= verify().finally(() => {
    verification = undefined;
  });
  return verification;
}

async function verify(): Promise<FfmpegVerification> {
  const paths = () => ({ ffmpegPath: getFfmpegPath(), ffprobePath: getFfprobePath() });
  try {
    await resolveWorkingFfmpegProgram('ffmpeg');
    await resolveWorkingFfmpegProgram('ffprobe');
    return { available: true, ...paths() };
  } catch (error) {
    return { available: false, ...paths(), error: messageOf(error) };
  }
}

/** Both programs; fails with the reason when one of them is missing. */
export async function ensureAvailable(): Promise<FfmpegVerification> {
  const found = await verifyFfmpegBinaries();
  if (!found.available) throw new Error(found.error);
  return found;
}
