import { randomUUID } from 'node:crypto';
import { addMissingColumn, type Database } from '../../database';
import { AGENT_TABLES } from '../names';
import type { MemoryThread } from '../types/memory';
import { withoutMedia } from '../withoutMedia';
import { AGENT_SCHEMA, LATER_COLUMNS } from './schema';

const { threads, messages, observations, snapshots, spans } = AGENT_TABLES;

/** What others read of a stored run. What only the run itself needs to go on lies beside it. */
export interface Snapshot {
  status: string;
  context: Record<string, unknown>;
  /** The text entries of a waiting agent run's request context. */
  requestContext?: Record<string, string>;
}

export interface SnapshotStore {
  loadWorkflowSnapshot(k: { workflowName: string; runId: string }): Promise<Snapshot | null>;
  /** The runs of one resource, or of all, oldest first. */
  list(k: { workflowName: string; resourceId?: string }): Promise<SnapshotRow[]>;
}

export interface SnapshotRow {
  runId: string;
  resourceId: string;
  snapshot: Snapshot;
  createdAt: string;
  updatedAt: string;
}

export interface MessageRow {
  role: string;
  content: string;
  createdAt: string;
  /** The user's message that it belongs to. Missing in rows of earlier versions, and where no turn is known. */
  turnId: string | null;
}

/** Which messages of a thread are forgotten. */
export interface Forgotten {
  /** Those that know their turn: all of it, or what one of the two has said. Without this they go by their times, too. */
  turns?: readonly { id: string; role?: 'user' | 'assistant' }[];
  /** The others by their ISO times: from the first one on, up to the second one where there is one. */
  from: string;
  before?: string;
  /** Of the others, what only one of the two has said. */
  role?: 'user' | 'assistant';
}

export interface ObservationRow {
  resourceId: string;
  threadId: string;
  totalTokensObserved: number;
  lastObservedAt: string | null;
  lastReflectionAt: string | null;
  config: string;
  activeObservations: string;
  bufferedReflection: string | null;
  /** How much of `activeObservations` the buffered reflection stands for. */
  reflectedLength: number | null;
  bufferedObservations: string | null;
  /** Time of the newest message that the active observations stand for. */
  condensedUpTo: string;
  bufferedUpTo: string | null;
  /** JSON list of `NotesMark`. */
  marks: string | null;
}

export interface SpanRow {
  spanId: string;
  spanType: string;
  createdAt: string;
  startedAt: string;
  endedAt: string;
  input: string | null;
  output: string | null;
  error: string | null;
  resourceId: string | null;
  threadId: string | null;
}

/** Makes the tables of the agent framework in `db` at once. */
export function createAgentStorage(c: { db: Database; id: string }): AgentStorage {
  return new AgentStorage(c.db, c.id);
}

/**
 * The framework's rows. Others may delete any of them at any time, so no write relies on a row of an earlier one.
 * After `close` nothing is written any more: what still runs then must not meet a closed database.
 */
export class AgentStorage {
  readonly id: string;
  readonly workflows: SnapshotStore;
  readonly #db: Database;
  #closed = false;

  constructor(db: Database, id: string) {
    this.#db = db;
    this.id = id;
    db.script(AGENT_SCHEMA);
    for (const { table, column } of LATER_COLUMNS) addMissingColumn(db, table, column, 'TEXT');
    this.workflows = {
      loadWorkflowSnapshot: async (key) => this.loadSnapshot(key.workflowName, key.runId)?.snapshot ?? null,
      list: async (key) => this.listSnapshots(key.workflowName, key.resourceId),
    };
  }

  close(): void {
    this.#closed = true;
  }

  // Threads and messages

  listThreads(resourceId: string): MemoryThread[] {
    return this.#read<MemoryThread>(
      `SELECT id, resourceId, title, createdAt, updatedAt FROM ${threads} WHERE resourceId = ? ORDER BY updatedAt DESC`,
      [resourceId],
    );
  }

  threadResource(threadId: string): string | undefined {
    return this.#read<MemoryThread>(`SELECT resourceId FROM ${threads} WHERE id = ?`, [threadId])[0]
      ?.resourceId;
  }

  deleteThread(threadId: string): void {
    this.#write(() => {
      this.#run(`DELETE FROM ${messages} WHERE thread_id = ?`, [threadId]);
      this.#run(`DELETE FROM ${observations} WHERE threadId = ?`, [threadId]);
      this.#run(`DELETE FROM ${threads} WHERE id = ?`, [threadId]);
    });
  }

  /** Answers the message's time, which rises strictly within a thread: readers sort by it alone. */
  addMessage(message: {
    threadId: string;
    resourceId: string;
    role: string;
    content: string;
    turnId?: string;
  }): string {
    const { threadId, resourceId, role, content, turnId = null } = message;
    let createdAt = new Date().toISOString();
    this.#write(() => {
      const [last] = this.#read<{ time: string | null }>(
        `SELECT MAX(createdAt) AS time FROM ${messages} WHERE thread_id = ?`,
        [threadId],
      );
      if (last?.time && last.time >= createdAt) createdAt = new Date(Date.parse(last.time) + 1).toISOString();
      this.#addThread(threadId, resourceId, createdAt);
      this.#run(`UPDATE ${threads} SET updatedAt = ? WHERE id = ?`, [createdAt, threadId]);
      this.#run(
        `INSERT INTO ${messages} (id, thread_id, role, content, createdAt, turnId) VALUES (?, ?, ?, ?, ?, ?)`,
        [randomUUID(), threadId, role, content, createdAt, turnId],
      );
    });
    return createdAt;
  }

  /** A message that was deleted meanwhile stays away. */
  updateMessage(message: { threadId: string; createdAt: string; content: string }): void {
    const { threadId, createdAt, content } = message;
    this.#write(() =>
      this.#run(`UPDATE ${messages} SET content = ? WHERE thread_id = ? AND createdAt = ?`, [
        content,
        threadId,
        createdAt,
      ]),
    );
  }

  /** Deletes messages, and has `change` take what was said since the first of them out of the notes, for each thread. */
  deleteMessages(
    threadIds: readonly string[],
    { turns, from, before = END_OF_TIME, role }: Forgotten,
    change: (row: ObservationRow, from: string) => ObservationRow,
  ): void {
    const isForgotten = `thread_id = ? AND CASE WHEN turnId IS NULL OR ? IS NULL
      THEN createdAt >= ? AND createdAt < ? AND COALESCE(?, role) = role
      ELSE EXISTS (SELECT 1 FROM json_each(?) AS turn WHERE json_extract(turn.value, '$.id') = turnId
        AND COALESCE(json_extract(turn.value, '$.role'), role) = role) END`;
    const listed = turns ? JSON.stringify(turns) : null;
    this.#write(() => {
      for (const threadId of threadIds) {
        const args = [threadId, listed, from, before, role ?? null, listed ?? '[]'];
        const [first] = this.#read<{ time: string | null }>(
          `SELECT MIN(createdAt) AS time FROM ${messages} WHERE ${isForgotten}`,
          args,
        );
        const since = first?.time ?? (turns ? undefined : from);
        if (!since) continue;
        this.#run(`DELETE FROM ${messages} WHERE ${isForgotten}`, args);
        const row = this.observations(threadId);
        if (row) this.#saveObservations(change(row, since), row.config);
      }
    });
  }

  /** What is remembered of a turn, oldest first. */
  messagesOfTurn(threadId: string, turnId: string): MessageRow[] {
    return this.#read<MessageRow>(
      `SELECT ${MESSAGE_COLUMNS} FROM ${messages} WHERE thread_id = ? AND turnId = ? ORDER BY createdAt`,
      [threadId, turnId],
    );
  }

  /** The threads whose ids begin with this one's and a slash. */
  threadsBelow(threadId: string): string[] {
    // "0" is the character after "/".
    return this.#read<{ id: string }>(`SELECT id FROM ${threads} WHERE id > ? AND id < ?`, [
      `${threadId}/`,
      `${threadId}0`,
    ]).map(({ id }) => id);
  }

  /** The oldest or the newest messages between two times (both exclusive), beginning with that one. */
  messagesBetween(
    threadId: string,
    after: string,
    before: string,
    { from, limit }: { from: 'oldest' | 'newest'; limit: number },
  ): MessageRow[] {
    return this.#read<MessageRow>(
      `SELECT ${MESSAGE_COLUMNS} FROM ${messages} WHERE thread_id = ? AND createdAt > ? AND createdAt < ?
       ORDER BY createdAt ${from === 'newest' ? 'DESC' : 'ASC'} LIMIT ?`,
      [threadId, after, before, limit],
      // Older versions stored pictures as well.
    ).map((row) => ({ ...row, content: withoutMedia(row.content) }));
  }

  hasMessage(threadId: string, createdAt: string): boolean {
    return (
      this.#read(`SELECT 1 FROM ${messages} WHERE thread_id = ? AND createdAt = ?`, [threadId, createdAt])
        .length > 0
    );
  }

  // Observations, one row a thread

  observations(threadId: string): ObservationRow | undefined {
    return this.#read<ObservationRow>(`SELECT * FROM ${observations} WHERE lookupKey = ?`, [threadId])[0];
  }

  /** Reads, changes and writes the row in one go. `change` answers undefined to leave it as it is. */
  changeObservations(
    thread: { threadId: string; resourceId: string },
    config: () => string,
    change: (row: ObservationRow) => ObservationRow | undefined,
  ): ObservationRow | undefined {
    let changed: ObservationRow | undefined;
    this.#write(() => {
      changed = change(this.observations(thread.threadId) ?? emptyObservations(thread));
      if (!changed) return;
      // A row without its thread would count as left over by a deleted one.
      this.#addThread(thread.threadId, thread.resourceId, new Date().toISOString());
      this.#saveObservations({ ...changed, ...thread }, config());
    });
    return changed;
  }

  #saveObservations(row: ObservationRow, config: string): void {
    this.#run(
      `INSERT OR REPLACE INTO ${observations} (lookupKey, scope, resourceId, threadId, isObserving, totalTokensObserved,
         lastObservedAt, lastReflectionAt, config, activeObservations, bufferedReflection, reflectedLength,
         bufferedObservations, condensedUpTo, bufferedUpTo, marks)
       VALUES (?, 'thread', ?, ?, 1, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      [
        row.threadId,
        row.resourceId,
        row.threadId,
        row.totalTokensObserved,
        row.lastObservedAt,
        row.lastReflectionAt,
        config,
        row.activeObservations,
        row.bufferedReflection,
        row.reflectedLength,
        row.bufferedObservations,
        row.condensedUpTo,
        row.bufferedUpTo,
        row.marks,
      ],
    );
  }

  // Snapshots

  loadSnapshot(workflowName: string, runId: string): SnapshotRow | undefined {
    const rows = this.#read<StoredSnapshot>(
      `SELECT ${SNAPSHOT_COLUMNS} FROM ${snapshots} WHERE workflow_name = ? AND run_id = ?`,
      [workflowName, runId],
    );
    return rows.flatMap(readSnapshot)[0];
  }

  /** What the run itself needs to go on. Undefined when it is damaged, or of a version that stored it otherwise. */
  loadState(workflowName: string, runId: string): unknown {
    const [row] = this.#read<{ state: string | null }>(
      `SELECT state FROM ${snapshots} WHERE workflow_name = ? AND run_id = ?`,
      [workflowName, runId],
    );
    return row?.state ? readJson(row.state) : undefined;
  }

  /** Without a resource, the runs of all. */
  listSnapshots(workflowName: string, resourceId?: string): SnapshotRow[] {
    const rows = this.#read<StoredSnapshot>(
      `SELECT ${SNAPSHOT_COLUMNS} FROM ${snapshots} WHERE workflow_name = ?
       ${resourceId === undefined ? '' : 'AND resourceId = ?'} ORDER BY createdAt`,
      resourceId === undefined ? [workflowName] : [workflowName, resourceId],
    );
    return rows.flatMap(readSnapshot);
  }

  /** Both as JSON: what others read of the run, and what only the run itself needs to go on. */
  saveSnapshot(
    key: { workflowName: string; runId: string; resourceId?: string },
    snapshot: string,
    state?: string,
  ): void {
    const now = new Date().toISOString();
    this.#write(() =>
      this.#run(
        `INSERT INTO ${snapshots} (workflow_name, run_id, resourceId, snapshot, createdAt, updatedAt, state)
         VALUES (?, ?, ?, ?, ?, ?, ?)
         ON CONFLICT (workflow_name, run_id) DO UPDATE SET resourceId = excluded.resourceId,
           snapshot = excluded.snapshot, updatedAt = excluded.updatedAt, state = excluded.state`,
        [key.workflowName, key.runId, key.resourceId ?? null, snapshot, now, now, state ?? null],
      ),
    );
  }

  deleteSnapshot(workflowName: string, runId: string): void {
    this.#write(() =>
      this.#run(`DELETE FROM ${snapshots} WHERE workflow_name = ? AND run_id = ?`, [workflowName, runId]),
    );
  }

  /** Runs that an ended process left running wait to be resumed. */
  pauseRunning(workflowName: string): void {
    this.#write(() =>
      this.#run(
        `UPDATE ${snapshots} SET snapshot = json_set(snapshot, '$.status', 'paused')
         WHERE workflow_name = ? AND json_valid(snapshot) AND json_extract(snapshot, '$.status') = 'running'`,
        [workflowName],
      ),
    );
  }

  // Spans

  addSpans(rows: readonly SpanRow[]): void {
    this.#write(() => {
      for (const row of rows) {
        this.#run(
          `INSERT OR REPLACE INTO ${spans}
             (spanId, spanType, createdAt, startedAt, endedAt, input, output, error, resourceId, threadId)
           VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
          [
            row.spanId,
            row.spanType,
            row.createdAt,
            row.startedAt,
            row.endedAt,
            row.input,
            row.output,
            row.error,
            row.resourceId,
            row.threadId,
          ],
        );
      }
    });
  }

  #addThread(threadId: string, resourceId: string, now: string): void {
    this.#run(
      `INSERT OR IGNORE INTO ${threads} (id, resourceId, title, createdAt, updatedAt) VALUES (?, ?, '', ?, ?)`,
      [threadId, resourceId, now, now],
    );
  }

  #read<Row>(sql: string, args: (string | number | null)[]): Row[] {
    return this.#closed ? [] : this.#db.execute<Row>({ sql, args }).rows;
  }

  #run(sql: string, args: (string | number | null)[]): void {
    this.#db.execute({ sql, args });
  }

  #write(work: () => void): void {
    if (!this.#closed) this.#db.transaction(work);
  }
}

const MESSAGE_COLUMNS = 'role, content, createdAt, turnId';
/** Behind every ISO time. */
const END_OF_TIME = '~';

/** All but the state: the database then need not read the many pages that it fills. */
const SNAPSHOT_COLUMNS = 'run_id, resourceId, snapshot, createdAt, updatedAt';

interface StoredSnapshot {
  run_id: string;
  resourceId: string | null;
  snapshot: string;
  createdAt: string;
  updatedAt: string;
}

function readSnapshot(row: StoredSnapshot): SnapshotRow[] {
  const snapshot = readJson(row.snapshot) as Snapshot | undefined;
  const { createdAt, updatedAt } = row;
  return snapshot
    ? [{ runId: row.run_id, resourceId: row.resourceId ?? '', snapshot, createdAt, updatedAt }]
    : [];
}

/** Undefined for a damaged text. */
function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function emptyObservations(thread: { threadId: string; resourceId: string }): ObservationRow {
  return {
    ...thread,
    totalTokensObserved: 0,
    lastObservedAt: null,
    lastReflectionAt: null,
    config: '{}',
    activeObservations: '',
    bufferedReflection: null,
    reflectedLength: null,
    bufferedObservations: null,
    condensedUpTo: '',
    bufferedUpTo: null,
    marks: null,
  };
}
