import { type ChildProcess, execFile, spawn } from 'node:child_process';
import type { Readable } from 'node:stream';
import { findOnPath } from '../../../platform/files';

const MOST_CHARACTERS = 50_000;
const FORCE_MS = 2000;

export interface CommandOutput {
  text: string;
  /** There was more than is kept. */
  isCut: boolean;
}

export interface CommandRun {
  stdout: CommandOutput;
  stderr: CommandOutput;
  exitCode: number | null;
  ended: 'by-itself' | 'timeout' | 'aborted';
  /** Why there is no exit code. */
  failure?: string;
}

/** Runs a program without a shell. Never rejects; nothing that the program started outlives the call. */
export function runCommand(
  name: string,
  args: string[],
  options: { cwd?: string; env: NodeJS.ProcessEnv; timeoutMs: number; signal?: AbortSignal },
): Promise<CommandRun> {
  const { cwd, env, timeoutMs, signal } = options;
  const program = locate(name, env);
  if (!program) {
    const nothing = { text: '', isCut: false };
    const failure = `spawn ${name} ENOENT`;
    return Promise.resolve({ stdout: nothing, stderr: nothing, exitCode: null, ended: 'by-itself', failure });
  }
  return new Promise((resolve) => {
    // In a group of its own, so that its own children can be told to end with it.
    const isGroup = process.platform !== 'win32';
    const stdio = ['ignore', 'pipe', 'pipe'] as const;
    const child = spawn(program, args, { cwd, env, stdio: [...stdio], detached: isGroup, windowsHide: true });
    const [stdout, stderr] = [collect(child.stdout), collect(child.stderr)];
    let ended: CommandRun['ended'] = 'by-itself';
    let failure: string | undefined;
    let force: NodeJS.Timeout | undefined;
    let lastWords: NodeJS.Timeout | undefined;

    const stop = (reason: CommandRun['ended']) => {
      ended = reason;
      kill(child, isGroup, 'SIGTERM');
      force ??= setTimeout(killNow, FORCE_MS);
    };
    const killNow = () => kill(child, isGroup, 'SIGKILL');
    const abort = () => stop('aborted');
    const timer = setTimeout(() => stop('timeout'), timeoutMs);
    signal?.addEventListener('abort', abort);
    process.once('exit', killNow);
    if (signal?.aborted) abort();

    child.once('error', ({ message }) => {
      failure = message;
    });
    // Whatever it left running would keep the streams open, and some of that cannot be found any more.
    child.once('exit', () => {
      killNow();
      lastWords = setTimeout(() => [child.stdout, child.stderr].map((stream) => stream.destroy()), FORCE_MS);
    });
    child.once('close', (code, killedBy) => {
      for (const wait of [timer, force, lastWords]) clearTimeout(wait);
      signal?.removeEventListener('abort', abort);
      process.off('exit', killNow);
      if (killedBy) failure ??= `Command was ended by ${killedBy}`;
      resolve({ stdout, stderr, exitCode: failure ? null : code, ended, failure });
    });
  });
}

/** Windows would look for a bare name in the working folder first, which may be a stranger's project. */
function locate(name: string, env: NodeJS.ProcessEnv): string | undefined {
  const isBare = process.platform === 'win32' && !/[/\\]/.test(name);
  return isBare ? findOnPath(name, env.PATH ?? env.Path) : name;
}

function collect(stream: Readable): CommandOutput {
  const output: CommandOutput = { text: '', isCut: false };
  stream.setEncoding('utf8');
  stream.on('data', (chunk: string) => {
    const room = MOST_CHARACTERS - output.text.length;
    output.text += chunk.slice(0, room);
    output.isCut ||= chunk.length > room;
  });
  return output;
}

function kill({ pid, exitCode }: ChildProcess, isGroup: boolean, signal: NodeJS.Signals): void {
  if (!pid) return;
  if (!isGroup) {
    // Windows finds the children of a program as long as that runs. Later its number may be another's.
    if (exitCode === null)
      execFile('taskkill', ['/pid', `${pid}`, '/t', '/f'], { windowsHide: true }).unref();
    return;
  }
  try {
    process.kill(-pid, signal);
  } catch {
    // Everything in it has ended already.
  }
}
