import { type ChildProcess, type ChildProcessByStdio, type SpawnOptions, spawn } from 'node:child_process';
import { createWriteStream } from 'node:fs';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { findOnPath } from '../../files';
import { guardInputs, lacksRoom } from '../../media';
import { Problem } from './Problem';
import { endsWithUs, mustBeRunning } from './running';

export type Tool = 'ffmpeg' | 'ffprobe';

export interface RunningTool<Child extends ChildProcess> {
  child: Child;
  /** Resolves when the tool has done its work; fails with its own words. */
  done: Promise<void>;
}

/** The only place that starts FFmpeg. A long run reads or writes its media through one of our pipes, and so ends with us. */
export function startTool<Child extends ChildProcess>(
  tool: Tool,
  args: string[],
  stdio: SpawnOptions['stdio'],
): RunningTool<Child> {
  mustBeRunning();
  const quiet =
    tool === 'ffmpeg' ? ['-hide_banner', '-nostats', '-loglevel', 'error', '-y'] : ['-v', 'error'];
  const program = findOnPath(tool);
  if (!program) throw missing(tool);
  const options = { stdio, windowsHide: true };
  const child = endsWithUs(spawn(program, [...quiet, ...guardInputs(tool, args)], options)) as Child;
  let errors = '';
  child.stderr?.setEncoding('utf8').on('data', (text: string) => {
    errors = (errors + text).slice(-4000);
  });
  // A tool that ends early closes its input; why it ended is told below.
  child.stdin?.on('error', () => {});
  const done = new Promise<void>((resolve, reject) => {
    child.on('error', reject);
    child.on('close', (code, signal) => {
      if (code === 0 && !lacksRoom(errors)) resolve();
      else reject(new Error(reasonOf(errors) ?? `${tool} ended with ${signal ?? `code ${code}`}`));
    });
  });
  done.catch(() => {});
  return { child, done };
}

/** Runs a tool to its end and answers what it wrote. */
export async function runTool(tool: Tool, args: string[]): Promise<string> {
  const { child, done } = startTool(tool, args, ['ignore', 'pipe', 'pipe']);
  let output = '';
  child.stdout?.setEncoding('utf8').on('data', (text: string) => {
    output += text;
  });
  await done;
  return output;
}

/** Keeps in a file what FFmpeg writes to `pipe:1`. For long runs: with us the pipe goes, and the run with it. */
export async function keepOutput(args: string[], file: string): Promise<void> {
  const { child, done } = startTool<ChildProcessByStdio<null, Readable, Readable>>('ffmpeg', args, [
    'ignore',
    'pipe',
    'pipe',
  ]);
  await pipeline(child.stdout, createWriteStream(file));
  await done;
}

function missing(tool: Tool): Problem {
  return new Problem(
    `${tool === 'ffmpeg' ? 'FFmpeg' : 'FFprobe'} was not found: install FFmpeg and try again`,
  );
}

function reasonOf(errors: string): string | undefined {
  if (lacksRoom(errors)) return 'the disk is full';
  return errors.trim().split('\n').at(-1)?.trim() || undefined;
}
