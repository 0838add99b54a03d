/*
 * Looks up a read by its name and runs it on the database it is given. The argument and result
 * types are derived from the same table that is used for the lookup, so a read added there is
 * known to typed callers at once. Each function takes the database first and at most one further
 * value, which is why several arguments travel as one object.
 */
import { ownValue } from '../../../common/json';
import type { Database } from '../../../platform/database';
import { listProjectIds } from '../storage/orphanData';
import { getObservationalMemory } from './getObservationalMemory';
import { estimateSpanCleanupSize } from './spans/cleanupSpans';
import { computeSpanProjectBreakdown } from './spans/computeSpanProjectBreakdown';
import { computeSpanSummary } from './spans/computeSpanSummary';
import { listSpans } from './spans/listSpans';
import { executeQuery, getTableRows, getTableStats } from './tables';
import { getMessages, listAllThreads, listSessions } from './threads';

const READS = {
  listProjectIds,
  getTableStats,
  getObservationalMemory,
  getMessages,
  getTableRows,
  executeQuery,
  listAllThreads,
  getSpanStats: computeSpanSummary,
  listSpans,
  listSessions,
  getSpanProjectBreakdown: (database: Database, { projectsDir }: { projectsDir: string }) =>
    computeSpanProjectBreakdown(database, projectsDir),
  estimateSpanCleanup: estimateSpanCleanupSize,
};

type Reads = typeof READS;

/** The reads by name: what each takes and answers. */
export type MemoryReadOps = {
  /**
   * A read that takes the database alone, such as `getTableStats`, has `undefined` as its args.
   * `Awaited` gives synchronous and asynchronous reads the same kind of data type.
   */
  [Op in keyof Reads]: {
    args: Parameters<Reads[Op]> extends [Database, infer Args] ? Args : undefined;
    data: Awaited<ReturnType<Reads[Op]>>;
  };
};

/** Answers a read that can take long. Runs in the reader thread, on its read-only connection. */
export async function runMemoryDbRead(database: Database, op: string, args: unknown): Promise<unknown> {
  const read = ownValue(READS, op) as ((database: Database, args: unknown) => unknown) | undefined;
  if (!read) throw new Error(`Unknown memory DB read op: ${op}`);
  return read(database, args);
}
