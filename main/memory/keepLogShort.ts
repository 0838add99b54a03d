import { countChanges, type Database } from '../../platform/database';
import { WorkerClient } from '../../platform/workers';

/** Pages of the log (100 MB) at which the main process does it after all: then the thread does not come to it. */
const MOST_PAGES = 25_000;

/**
 * Has a thread move what was written from the log into the database file. On the connection that writes, it would hold
 * up the whole program after each long reply. Answers the way to end it.
 */
export function keepLogShort(database: Database, file: string, everyMs = 5000): () => void {
  const thread = new WorkerClient<{ checkpoint: { args: undefined; data: undefined } }>({
    script: new URL('./checkpoint.worker.ts', import.meta.url),
    name: 'Checkpoint',
  });
  thread.configure(file);
  database.execute(`PRAGMA wal_autocheckpoint = ${MOST_PAGES}`);
  let moved = countChanges(database);
  const timer = setInterval(() => {
    const changes = countChanges(database);
    if (changes === moved) return;
    moved = changes;
    thread
      .run('checkpoint', undefined)
      .catch((error) => console.warn('[memory] The log was not moved into the database:', error));
  }, everyMs);
  timer.unref();
  return () => {
    clearInterval(timer);
    thread.shutdown();
  };
}
