import type { ChildProcess } from 'node:child_process';
import { setMaxListeners } from 'node:events';
import { existsSync, mkdtempSync } from 'node:fs';
import { readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

const children = new Set<ChildProcess>();
const starts = new Set<Promise<unknown>>();
const temporaries = new Set<string>();
const ending = new AbortController();

/** Fires when the program ends. Every browser listens. */
export const endOfRun = ending.signal;
setMaxListeners(0, endOfRun);

/** Fails once the program is ending: work that goes on must not start what nobody ends any more. */
export function mustBeRunning(): void {
  if (endOfRun.aborted) throw new Error('stopped');
}

/** Ties a child process to this program's life. */
export function endsWithUs<Child extends ChildProcess>(child: Child): Child {
  children.add(child);
  child.once('exit', () => children.delete(child));
  child.once('error', () => children.delete(child));
  if (endOfRun.aborted) endChild(child);
  return child;
}

/** For what ends itself on `endOfRun` while it starts: the end waits until that has happened. */
export async function startsWithUs<Started>(start: Promise<Started>): Promise<Started> {
  starts.add(start);
  try {
    return await start;
  } finally {
    starts.delete(start);
  }
}

/** Names a file or folder that must not be left behind. */
export function isTemporary(path: string): string {
  temporaries.add(path);
  return path;
}

/** A folder for this run, in the system's place for such things: workspaces are tidied while films are made. */
export async function makeScratchFolder(): Promise<string> {
  // A run that was killed could not tidy up.
  for (const name of await readdir(tmpdir())) {
    const [, pid] = /^zeravurarus-(\d+)-/.exec(name) ?? [];
    if (pid && !isAlive(Number(pid)))
      await rm(join(tmpdir(), name), { recursive: true, force: true }).catch(() => {});
  }
  mustBeRunning();
  return isTemporary(mkdtempSync(join(tmpdir(), `zeravurarus-${process.pid}-`)));
}

export function endChild(child: ChildProcess): void {
  // Killing a process that never started would hit our own group.
  if (!child.pid) return;
  // A browser is the head of a process group; its helpers go with it.
  try {
    if (process.platform !== 'win32') process.kill(-child.pid, 'SIGKILL');
  } catch {
    // Not the head of a group.
  }
  child.kill('SIGKILL');
}

/** Ends every child by force and removes all temporary files, within two seconds. */
export async function leaveNothing(): Promise<void> {
  ending.abort();
  const ended = [...children].map((child) => new Promise((done) => child.once('exit', done)));
  for (const child of children) endChild(child);
  await Promise.race([Promise.allSettled([...ended, ...starts]), pause(1500)]);
  await Promise.all([...temporaries].map(removeForGood));
  temporaries.clear();
}

/** The last helpers of a browser may still be writing: what they bring back is removed again. */
async function removeForGood(path: string): Promise<void> {
  for (let round = 0; round < 10; round++) {
    // Leaving a temporary file is better than failing now.
    await rm(path, { recursive: true, force: true }).catch(() => {});
    await pause(20);
    if (!existsSync(path)) return;
  }
}

const STOP_SIGNALS = ['SIGTERM', 'SIGINT', 'SIGHUP'] as const;

/** For work that blocks the thread, which would hear of a signal too late: from now on it ends the program at once. */
export function stopAtOnce(): void {
  for (const signal of STOP_SIGNALS) process.removeAllListeners(signal);
}

/**
 * Calls `stop` on a signal, and when the program that started us is gone: on some systems its death sends none.
 */
export function onStop(stop: () => void): void {
  for (const signal of STOP_SIGNALS) process.on(signal, stop);
  const parent = process.ppid;
  setInterval(() => {
    if (process.ppid !== parent || !isAlive(parent)) stop();
  }, 2000).unref();
}

export function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}
