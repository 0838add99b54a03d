import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { dirname, extname, join } from 'node:path';
import { makeFolder, renameWhenFree } from '../../platform/files';
import { guardInputs, lacksRoom, shortenRefusal } from '../../platform/media';
import { resolveWorkingFfmpegProgram } from './ffmpegPrograms';

// The only file that starts ffmpeg and ffprobe.

export interface FfmpegOptions {
  /** No limit when absent. */
  timeoutMs?: number;
  signal?: AbortSignal;
}

export interface FfmpegOutput {
  stdout: Buffer;
  stderr: string;
}

const MAX_OUTPUT = 100 * 1024 * 1024;
/** The reason stands at the end of what ffmpeg writes. */
const REASON_LENGTH = 500;

export class FfmpegError extends Error {
  override readonly name = 'FfmpegError';
  readonly code: string | undefined;
  constructor(
    message: string,
    /** All that the program wrote, for callers that look for a certain failure. */
    readonly stderr: string,
    readonly tookTooLong = false,
  ) {
    super(message);
    this.code = lacksRoom(stderr) ? 'ENOSPC' : undefined;
  }
}

// What ends with the program: ffmpeg would go on for minutes without it, and leave a part of a film.
const running = new Set<ChildProcess>();
const unfinishedFiles = new Set<string>();
process.on('exit', () => {
  for (const child of running) child.kill();
  for (const file of unfinishedFiles) rmSync(file, { recursive: true, force: true, maxRetries: 5 });
});

/** Runs ffmpeg to its end. It writes only errors unless the arguments set `-v` themselves. */
export async function runFfmpeg(args: string[], options: FfmpegOptions = {}): Promise<FfmpegOutput> {
  const ffmpegPath = await resolveWorkingFfmpegProgram('ffmpeg');
  const quiet = ['-hide_banner', '-nostdin', '-v', 'error', '-y'];
  return start(ffmpegPath, [...quiet, ...guardInputs('ffmpeg', args)], 'FFmpeg command failed', options);
}

/** Runs ffmpeg with `output` as its last argument. The file appears there when it is complete, or not at all. */
export async function writeWithFfmpeg(
  args: string[],
  output: string,
  options?: FfmpegOptions,
): Promise<string> {
  const folder = dirname(output);
  await makeFolder(folder);
  // The ending stays: ffmpeg chooses the format by it.
  const unfinished = join(folder, `.${randomUUID()}${extname(output)}`);
  unfinishedFiles.add(unfinished);
  try {
    await runFfmpeg([...args, unfinished], options);
    await renameWhenFree(unfinished, output);
    return output;
  } catch (error) {
    await rm(unfinished, { force: true });
    throw error;
  } finally {
    unfinishedFiles.delete(unfinished);
  }
}

/** What ffprobe says about a file, as JSON. */
export async function runFfprobe(args: string[], options: FfmpegOptions = {}): Promise<unknown> {
  const ffprobePath = await resolveWorkingFfmpegProgram('ffprobe');
  const quiet = ['-v', 'error', '-of', 'json'];
  const { stdout } = await start(
    ffprobePath,
    [...quiet, ...guardInputs('ffprobe', args)],
    'FFprobe failed',
    options,
  );
  return JSON.parse(stdout.toString());
}

/** Starts an ffmpeg that works until it is told to stop; it can be told by `q` on its input. */
export async function spawnFfmpeg(args: string[]): Promise<ChildProcess> {
  const ffmpegPath = await resolveWorkingFfmpegProgram('ffmpeg');
  const child = spawn(ffmpegPath, ['-hide_banner', '-v', 'error', '-y', ...args], {
    stdio: ['pipe', 'ignore', 'pipe'],
    windowsHide: true,
  });
  return endWithProgram(child);
}

function endWithProgram(child: ChildProcess): ChildProcess {
  running.add(child);
  return child.once('close', () => running.delete(child));
}

export function reasonOf(stderr: string): string {
  return shortenRefusal(stderr).trim().slice(-REASON_LENGTH);
}

function start(
  program: string,
  args: string[],
  failure: string,
  { timeoutMs = 0, signal }: FfmpegOptions,
): Promise<FfmpegOutput> {
  return new Promise((resolve, reject) => {
    const limits = { timeout: timeoutMs, signal, killSignal: 'SIGKILL', maxBuffer: MAX_OUTPUT } as const;
    const whenDone = (error: Error | null, stdout: Buffer, errors: Buffer) => {
      const stderr = errors.toString();
      if (!error && !lacksRoom(stderr)) return resolve({ stdout, stderr });
      if (signal?.aborted) return reject(signal.reason);
      const tookTooLong = timeoutMs > 0 && (error as { killed?: boolean } | null)?.killed;
      const reason = tookTooLong ? `no end after ${timeoutMs / 1000} s` : reasonOf(stderr) || error?.message;
      reject(new FfmpegError(`${failure}: ${reason}`, stderr, tookTooLong));
    };
    endWithProgram(execFile(program, args, { ...limits, encoding: 'buffer', windowsHide: true }, whenDone));
  });
}
