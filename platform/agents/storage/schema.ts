/*
 * Holds the SQL that `AgentStorage` runs as one script whenever a storage is made, and the columns
 * it then adds where they are missing. Each statement says IF NOT EXISTS, so an existing table
 * keeps its rows but also gains no column from a changed CREATE. A new column therefore has to
 * stand in both places, and has to allow NULL, because it is added as plain TEXT and old rows have
 * no value for it.
 */
import { AGENT_TABLES, SNAPSHOT_INDEX } from '../names';

/**
 * SQL takes no bound parameters for table names, so these are written into the script when the
 * module loads. The queries in `storage.ts` take theirs from the same object, which keeps both in
 * step.
 */
const { threads, messages, observations, snapshots, spans } = AGENT_TABLES;

// No references between the tables: clean-ups delete rows of any of them at any time, also under running agents.
export const AGENT_SCHEMA = `
CREATE TABLE IF NOT EXISTS ${threads} (
  id TEXT PRIMARY KEY,
  resourceId TEXT NOT NULL,
  title TEXT NOT NULL,
  createdAt TEXT NOT NULL,
  updatedAt TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_agent_threads_resource ON ${threads} (resourceId);

CREATE TABLE IF NOT EXISTS ${messages} (
  id TEXT PRIMARY KEY,
  thread_id TEXT NOT NULL,
  role TEXT NOT NULL,
  content TEXT NOT NULL,
  createdAt TEXT NOT NULL,
  turnId TEXT
);
CREATE INDEX IF NOT EXISTS idx_agent_messages_thread ON ${messages} (thread_id, createdAt);

CREATE TABLE IF NOT EXISTS ${observations} (
  lookupKey TEXT PRIMARY KEY,
  scope TEXT NOT NULL,
  resourceId TEXT NOT NULL,
  threadId TEXT NOT NULL,
  isObserving INTEGER NOT NULL,
  totalTokensObserved INTEGER NOT NULL,
  lastObservedAt TEXT,
  lastReflectionAt TEXT,
  config TEXT NOT NULL,
  activeObservations TEXT NOT NULL,
  bufferedReflection TEXT,
  reflectedLength INTEGER,
  bufferedObservations TEXT,
  condensedUpTo TEXT NOT NULL,
  bufferedUpTo TEXT,
  marks TEXT
);

CREATE TABLE IF NOT EXISTS ${snapshots} (
  workflow_name TEXT NOT NULL,
  run_id TEXT NOT NULL,
  resourceId TEXT,
  snapshot TEXT NOT NULL,
  createdAt TEXT NOT NULL,
  updatedAt TEXT NOT NULL,
  state TEXT,
  PRIMARY KEY (workflow_name, run_id)
);
CREATE INDEX IF NOT EXISTS ${SNAPSHOT_INDEX} ON ${snapshots} (workflow_name, resourceId);

CREATE TABLE IF NOT EXISTS ${spans} (
  spanId TEXT PRIMARY KEY,
  spanType TEXT NOT NULL,
  createdAt TEXT NOT NULL,
  startedAt TEXT,
  endedAt TEXT,
  input TEXT,
  output TEXT,
  error TEXT,
  resourceId TEXT,
  threadId TEXT
);
CREATE INDEX IF NOT EXISTS idx_agent_spans_created ON ${spans} (createdAt);
`;

/** Columns that came later; a database of an earlier version lacks them. */
export const LATER_COLUMNS = [
  { table: messages, column: 'turnId' },
  { table: observations, column: 'marks' },
  { table: snapshots, column: 'state' },
];
