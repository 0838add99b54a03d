import { type Database, deleteRows, giveBackSpace, type SqlStatement } from '../../../platform/database';
import { fileSizeOrZero, sumOf } from '../../../platform/files';

/** What the database takes on the disk, with the two files that SQLite keeps beside it. */
export async function memoryDbFilesSize(memoryDbPath: string): Promise<number> {
  return sumOf(await Promise.all(['', '-wal', '-shm'].map((end) => fileSizeOrZero(memoryDbPath + end))));
}

/** Deletes the rows of a table and, with the path of the database, gives their room back to the disk. */
export async function deleteAndCompact(
  database: Database,
  table: string,
  where: SqlStatement,
  memoryDbPath?: string,
): Promise<{ deleted: number; reclaimedFileBytes: number }> {
  const sizeBefore = memoryDbPath ? await memoryDbFilesSize(memoryDbPath) : 0;
  const deleted = await deleteRows(database, table, where);
  if (deleted === 0 || !memoryDbPath) return { deleted, reclaimedFileBytes: 0 };
  await giveBackSpace(database);
  const freed = sizeBefore - (await memoryDbFilesSize(memoryDbPath));
  return { deleted, reclaimedFileBytes: Math.max(0, freed) };
}
