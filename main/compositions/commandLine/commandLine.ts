import { type ChildProcess, type StdioOptions, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, dirname, isAbsolute, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { app } from '../../../platform/desktop';
import { getFfmpegPath, isAppFfmpegPath } from '../../media';

// The program that lints, previews and renders compositions is a command line of its own; this starts it.

type RunMode = 'production' | 'development';

const ENTRY = join('platform', 'compositor', 'dist', 'cli.js');
const FORCE_MS = 5000;
/** On Windows these would be folders that any user of the machine can make, with any program in them. */
const PACKAGE_FOLDERS =
  process.platform === 'win32'
    ? []
    : ['/opt/homebrew/bin', '/usr/local/bin', '/opt/homebrew/sbin', '/usr/local/sbin'];

/** The program's entry script among the built files, or unpacked beside them. Throws with both places. */
export function findZeravurarusCliPath(appPath: string, exists: (path: string) => boolean): string {
  const places = [join(appPath, ENTRY), join(`${appPath}.unpacked`, ENTRY)];
  const found = places.find(exists);
  if (!found) throw new Error(`ZeravUrarus CLI not found. Searched: ${places.join(', ')}`);
  return found;
}

export function resolveZeravurarusCliPath(): string {
  return findZeravurarusCliPath(app.folder('build'), existsSync);
}

export function buildZeravurarusCliEnv(
  environment: NodeJS.ProcessEnv = process.env,
  appPath = app.folder('build'),
): NodeJS.ProcessEnv {
  return {
    ...environment,
    NODE_PATH: join(app.folder('program'), 'node_modules'),
    ZERAVURARUS_CLI: findZeravurarusCliPath(appPath, existsSync),
    PATH: joinSearchPath(environment.PATH),
  };
}

/** The user's own search path and, behind it, where else FFmpeg and package managers are: a desktop may not know them. */
export function joinSearchPath(inherited = process.env.PATH): string {
  const folders = [
    inherited,
    join(app.folder('resources'), 'ffmpeg', 'bin'),
    ...PACKAGE_FOLDERS,
    folderOfOwnFfmpeg(),
  ];
  return [...new Set(folders)].filter(Boolean).join(delimiter);
}

/** The renderer knows nothing but its search path, and must find the FFmpeg that the rest of the program has found. */
function folderOfOwnFfmpeg(): string | undefined {
  const ffmpeg = getFfmpegPath();
  const isElsewhere = isAppFfmpegPath(ffmpeg) || process.platform === 'win32';
  return isElsewhere && isAbsolute(ffmpeg) ? dirname(ffmpeg) : undefined;
}

/** Starts a command in a workspace folder. */
export function spawnZeravurarusCli(
  cwd: string,
  args: string[],
  runMode: RunMode = 'development',
  stdio: StdioOptions = ['ignore', 'pipe', 'pipe'],
): ChildProcess {
  const env = buildZeravurarusCliEnv({ ...process.env, NODE_ENV: runMode });
  // The system would say that our own program is missing.
  if (!existsSync(cwd)) throw new Error(`There is no folder ${cwd}`);
  return spawn(process.execPath, [env.ZERAVURARUS_CLI!, ...args], { cwd, env, stdio, windowsHide: true });
}

/** Tells a command to end. One that is too busy to hear it, with a huge page for instance, is ended by force. */
export function stopZeravurarusCli(child: ChildProcess): void {
  child.kill();
  const force = setTimeout(() => child.kill('SIGKILL'), FORCE_MS).unref();
  child.once('exit', () => clearTimeout(force));
}

export interface ZeravurarusCliRunResult {
  /** 1 when a signal ended the program. */
  exitCode: number;
  stdout: string;
  stderr: string;
}

export class ZeravurarusCliTimeout extends Error {
  override readonly name = 'ZeravurarusCliTimeout';
}

/** Runs a command to its end. A failed command is an answer too; only one that cannot run or takes too long throws. */
export async function runZeravurarusCli(
  cwd: string,
  args: string[],
  timeoutMs = 120_000,
  runMode: RunMode = 'production',
  signal?: AbortSignal,
): Promise<ZeravurarusCliRunResult> {
  signal?.throwIfAborted();
  const child = spawnZeravurarusCli(cwd, args, runMode);
  const output = Promise.all([text(child.stdout!), text(child.stderr!)]);
  let timer: NodeJS.Timeout | undefined;
  let abort: () => void = () => undefined;
  try {
    const exitCode = await new Promise<number>((resolve, reject) => {
      const stop = (reason: unknown) => {
        stopZeravurarusCli(child);
        reject(reason);
      };
      const timeout = `ZeravUrarus CLI timed out after ${timeoutMs}ms: ${args.join(' ')}`;
      timer = setTimeout(() => stop(new ZeravurarusCliTimeout(timeout)), timeoutMs);
      abort = () => stop(signal!.reason);
      signal?.addEventListener('abort', abort);
      child.once('error', reject);
      child.once('close', (code) => resolve(code ?? 1));
    });
    const [stdout, stderr] = await output;
    return { exitCode, stdout, stderr };
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', abort);
    output.catch(() => undefined);
  }
}
