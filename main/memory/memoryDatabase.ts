import { existsSync, mkdirSync, renameSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { createAgentStorage, createMemory, type Memory } from '../../platform/agents';
import { type Database, isDamage, openDatabase, sizeWhenRewritten } from '../../platform/database';
import { app } from '../../platform/desktop';
import { ensureAppDirSync, getAppDir } from '../folders';
import { tellOfDamagedFile } from '../shell';
import { initChatSchema } from './initChatSchema';
import { keepLogShort } from './keepLogShort';
import { buildMemoryOptions } from './memoryOptions';
import { removeHalfCopy, rewriteDatabase } from './rewriteDatabase';

/** The name by which the agents' memory calls its storage. */
export const MEMORY_STORE_ID = 'tessaloom-memory-store';

// There from the start of the memory database on: read them when they are needed, not when a module loads.
export let memoryDatabasePath: string;
/** The one connection that the whole main process uses. */
export let memoryDbClient: Database;
/** The one memory of all agents; its `storage` is that of the agent runtime too. */
export let memory: Memory;

/**
 * Opens the database in the user folder, with the system's own tables. Answers the way to close it. The projects can
 * be worked on without what a damaged one held: it is put aside, and a new one begins.
 */
export function startMemoryDatabase(): () => void {
  ensureAppDirSync();
  memoryDatabasePath = join(getAppDir(), 'memory.db');
  void removeHalfCopy(memoryDatabasePath);
  try {
    return connect(memoryDatabasePath);
  } catch (error) {
    if (!isDamage(error)) throw error;
    tellOfDamagedFile('notification.databaseReplaced', putAside(memoryDatabasePath));
    return connect(memoryDatabasePath);
  }
}

function connect(file: string): () => void {
  const database = openMemoryDatabase(file);
  const storage = orClose(database, () => createAgentStorage({ db: database, id: MEMORY_STORE_ID }));
  memoryDbClient = database;
  memory = createMemory({ storage, options: buildMemoryOptions() });
  const stopMoving = keepLogShort(database, file);
  return () => {
    stopMoving();
    storage.close();
    const newSize = sizeWhenRewritten(database);
    database.close();
    if (newSize !== undefined) app.whenQuit((signal) => rewriteDatabase(file, newSize, signal));
  };
}

/** With the log, which may hold what was written last. */
function putAside(file: string): string {
  const kept = `${file}.broken-${Date.now()}`;
  for (const ending of ['', '-wal', '-shm']) {
    if (existsSync(file + ending)) renameSync(file + ending, kept + ending);
  }
  return kept;
}

/** A connection of one's own to `file`, made when missing, with the system's own tables: for tests and benchmarks. */
export function openMemoryDatabase(file: string): Database {
  mkdirSync(dirname(file), { recursive: true });
  const database = openDatabase(file);
  orClose(database, () => initChatSchema(database));
  return database;
}

/** Windows lets nobody move a file that is open, and a damaged one is to be put aside. */
function orClose<Result>(database: Database, work: () => Result): Result {
  try {
    return work();
  } catch (error) {
    database.close();
    throw error;
  }
}
