import { setTimeout as sleep } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';

const LAST_WORDS_MS = 1000;

/** Those that have not ended yet. */
const threads = new Set<Worker>();

export function startThread(script: URL, workerData: unknown): Worker {
  const thread = new Worker(script, { workerData });
  threads.add(thread);
  thread.on('exit', () => threads.delete(thread));
  return thread;
}

/**
 * For the last moment of the program. A thread inside a long query hears only afterwards that it is to end, and
 * Node.js would wait for it: then the process goes without it, after everything else that ends with it.
 */
export async function leaveEndingThreads(): Promise<void> {
  const ends = [...threads].map((thread) => thread.terminate());
  await Promise.race([Promise.allSettled(ends), sleep(LAST_WORDS_MS)]);
  if (threads.size > 0) process.on('exit', () => process.kill(process.pid, 'SIGKILL'));
}
