import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { createAgentStorage, createMemory, type Memory } from '../../platform/agents';
import { type Database, openDatabase } from '../../platform/database';
import { getAppDir } from '../projects';
import { buildMemoryOptions } from './memoryOptions';
import { createSystemTables } from './systemTables';

/** The name by which the agents' memory calls its storage. */
export const MEMORY_STORE_ID = 'tessaloom-memory-store';

let shared: { database: Database; memory: Memory } | undefined;

export function memoryDatabasePath(): string {
  return join(getAppDir(), 'memory.db');
}

/** Opens the one connection that the whole main process uses, with the system's own tables. Answers the way to close it. */
export function startMemoryDatabase(): () => void {
  if (shared) throw new Error('The memory database is open already');
  const database = openMemoryDatabase(memoryDatabasePath());
  const storage = createAgentStorage({ db: database, id: MEMORY_STORE_ID });
  shared = { database, memory: createMemory({ storage, options: buildMemoryOptions() }) };
  return () => {
    shared = undefined;
    storage.close();
    database.close();
  };
}

/** The shared connection. Ask for it when it is needed, not when a module loads. */
export function memoryDatabase(): Database {
  return openedDatabase().database;
}

/** The one memory of all agents; its `storage` is that of the agent runtime too. */
export function agentMemory(): Memory {
  return openedDatabase().memory;
}

function openedDatabase(): NonNullable<typeof shared> {
  if (!shared) throw new Error('The memory database is not open');
  return shared;
}

/** A connection of one's own to `file`, made when missing, with the system's own tables: for tests and benchmarks. */
export function openMemoryDatabase(file: string): Database {
  mkdirSync(dirname(file), { recursive: true });
  const database = openDatabase(file);
  createSystemTables(database);
  return database;
}
