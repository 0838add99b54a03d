import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { createAgentStorage, createMemory, type Memory } from '../../platform/agents';
import { type Database, openDatabase } from '../../platform/database';
import { getAppDir } from '../projects';
import { initChatSchema } from './initChatSchema';
import { buildMemoryOptions } from './memoryOptions';

/** The name by which the agents' memory calls its storage. */
export const MEMORY_STORE_ID = 'tessaloom-memory-store';

// There from the start of the memory database on: read them when they are needed, not when a module loads.
export let memoryDatabasePath: string;
/** The one connection that the whole main process uses. */
export let memoryDbClient: Database;
/** The one memory of all agents; its `storage` is that of the agent runtime too. */
export let memory: Memory;

/** Opens the database in the user folder, with the system's own tables. Answers the way to close it. */
export function startMemoryDatabase(): () => void {
  memoryDatabasePath = join(getAppDir(), 'memory.db');
  const database = openMemoryDatabase(memoryDatabasePath);
  const storage = createAgentStorage({ db: database, id: MEMORY_STORE_ID });
  memoryDbClient = database;
  memory = createMemory({ storage, options: buildMemoryOptions() });
  return () => {
    storage.close();
    database.close();
  };
}

/** A connection of one's own to `file`, made when missing, with the system's own tables: for tests and benchmarks. */
export function openMemoryDatabase(file: string): Database {
  mkdirSync(dirname(file), { recursive: true });
  const database = openDatabase(file);
  initChatSchema(database);
  return database;
}
