import type { QueryResult } from '../../../bridge';
import type { UiLanguage } from '../../../common/text';
import { runProcess } from '../../../platform/workers';
import { memoryDatabasePath } from '../../memory';
import { mainLanguage, translateMain } from '../../requests';

const SECONDS = 60;

export interface Query {
  memoryDbPath: string;
  timeLimitMs: number;
  sql: string;
  language: UiLanguage;
}

/**
 * Runs what the user typed, in a process of its own: a query without an end can be ended there, one that takes all
 * memory takes nothing else along, and whoever looks at something else meanwhile does not wait for it.
 */
export function runQuery(sql: string): Promise<QueryResult> {
  const timeLimitMs = SECONDS * 1000;
  const job = {
    script: new URL('./query.worker.ts', import.meta.url),
    timeLimitMs,
    texts: {
      failed: 'Query execution failed',
      timedOut: translateMain('settings.memory.sql.timedOut', { seconds: SECONDS }),
      exited: 'Query execution ended',
    },
  };
  const query: Query = { memoryDbPath: memoryDatabasePath, timeLimitMs, sql, language: mainLanguage() };
  return runProcess<QueryResult>(job, query);
}
