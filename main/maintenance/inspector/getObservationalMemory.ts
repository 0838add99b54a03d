import type { ObservationalMemoryStatus } from '../../../bridge';
import { isPlainObject, tryParseJson } from '../../../common/json';
import { AGENT_TABLES } from '../../../platform/agents';
import type { Database } from '../../../platform/database';
import { buildMemoryOptions, MEMORY_STORE_ID } from '../../memory';

/** The first thread that was condensed; before there is one, how the agents are set to condense. */
export function getObservationalMemory(database: Database): ObservationalMemoryStatus {
  const sql = `SELECT isObserving = 1 AS isActive, lookupKey, scope, resourceId, threadId, totalTokensObserved,
    lastObservedAt, lastReflectionAt, config FROM ${AGENT_TABLES.observations} LIMIT 1`;
  const [row] = database.execute<Omit<ObservationalMemoryStatus, 'config'> & { config: string }>(sql).rows;
  if (row) return { ...row, isActive: Boolean(row.isActive), config: readConfig(row.config) };
  // As text and back: the observer's model is looked up at each use, and a function crosses no thread.
  const options = readConfig(JSON.stringify(buildMemoryOptions()));
  return { isActive: true, totalTokensObserved: 0, config: { ...options, storage: MEMORY_STORE_ID } };
}

function readConfig(text: string): Record<string, unknown> {
  const config = tryParseJson(text);
  return isPlainObject(config) ? config : {};
}
