import { type Database, giveBackSpace, type SqlStatement } from '../../../platform/database';
import { fileSizeOrZero, sumOf } from '../../../platform/files';

/** What the database takes on the disk, with the two files that SQLite keeps beside it. */
export async function memoryDbFilesSize(memoryDbPath: string): Promise<number> {
  return sumOf(await Promise.all(['', '-wal', '-shm'].map((end) => fileSizeOrZero(memoryDbPath + end))));
}

/** Runs a deletion and, with the path of the database, gives the room of its rows back to the disk. */
export async function deleteAndCompact(
  database: Database,
  deletion: SqlStatement,
  memoryDbPath?: string,
): Promise<{ deleted: number; reclaimedFileBytes: number }> {
  const sizeBefore = memoryDbPath ? await memoryDbFilesSize(memoryDbPath) : 0;
  const deleted = database.execute(deletion).rowsAffected;
  if (deleted === 0 || !memoryDbPath) return { deleted, reclaimedFileBytes: 0 };
  await giveBackSpace(database, memoryDbPath);
  const freed = sizeBefore - (await memoryDbFilesSize(memoryDbPath));
  return { deleted, reclaimedFileBytes: Math.max(0, freed) };
}
