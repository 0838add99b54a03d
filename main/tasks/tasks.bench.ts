/*
 * Measures how many tasks without any work the queue takes in and finishes in a second, against a
 * database file in a temporary folder. `bench` owns the folder and the database and clears both
 * away, also after an error. `runTrivialTasks` starts a queue of its own, enqueues the tasks in
 * one go and waits until the completion hook has counted them all.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Database } from '../../platform/database';
import type { Figure } from '../../tests/figures';
import { openMemoryDatabase } from '../memory';
import { TaskQueueService } from './queue';

export async function bench(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'));
  const database = openMemoryDatabase(join(folder, 'memory.db'));
  try {
    const perSecond = await runTrivialTasks(database, 5000);
    return [
      {
        name: 'Trivial tasks, enqueued and finished',
        value: `${perSecond} a second`,
        aim: 'over 2000 a second',
      },
    ];
  } finally {
    // Closed before the folder goes: Windows does not delete a file that is still open.
    database.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

async function runTrivialTasks(database: Database, count: number): Promise<number> {
  const queue = new TaskQueueService();
  queue.registerHandler({ type: 'generate-image', run: async () => ({ result: {}, paths: [] }) });
  // As in the program, where the windows follow the queue.
  queue.subscribe(() => undefined);
  // Counted down by the hook, so that it does not matter which task finishes last.
  let left = count;
  const finished = new Promise<void>((resolve) => {
    queue.registerTaskCompleteHook(() => {
      if (--left === 0) resolve();
    });
  });
  const stop = await queue.init(database);
  // Starts after `init`, so that opening the queue is not measured.
  const start = performance.now();
  for (let task = 0; task < count; task++) queue.enqueue('generate-image', { projectId: 'bench', task });
  await finished;
  // From milliseconds: 5000 tasks in 2000 ms are 2500 a second.
  const seconds = (performance.now() - start) / 1000;
  stop();
  return Math.round(count / seconds);
}
