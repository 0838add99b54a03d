import { isPlainObject, tryParseJson } from '../../../common/json';
import { type BackgroundTask, isTerminalStatus, type TaskStatus, type TaskType } from '../../../common/tasks';
import { type Database, isDiskFull, type SqlRow } from '../../../platform/database';

/** Which tasks to list; a missing key does not filter. */
export interface TaskQueueFilter {
  type?: TaskType;
  projectId?: string;
  nodeId?: string;
  /** Of a workflow. */
  runId?: string;
  status?: TaskStatus | readonly TaskStatus[];
}

/** Without its own time a change is one of this moment. */
export type TaskChanges = Partial<
  Pick<BackgroundTask, 'status' | 'args' | 'result' | 'progress' | 'error' | 'updatedAt'>
>;

const TABLES = `
CREATE TABLE IF NOT EXISTS background_tasks (
  id TEXT PRIMARY KEY,
  type TEXT NOT NULL,
  status TEXT NOT NULL DEFAULT 'queued',
  args TEXT,
  result TEXT,
  progress REAL DEFAULT 0,
  workflow_id TEXT,
  run_id TEXT,
  step_id TEXT,
  resume_label TEXT,
  created_at INTEGER,
  updated_at INTEGER
);
-- Finished tasks stay for good, so the few that wait or run are found without walking past them.
CREATE INDEX IF NOT EXISTS idx_background_tasks_unfinished ON background_tasks (created_at)
  WHERE status = 'queued' OR status = 'running';
-- Ended tasks that not everybody who waits for them has heard of.
CREATE TABLE IF NOT EXISTS background_task_ends (task_id TEXT PRIMARY KEY) WITHOUT ROWID;
-- Those of them that were deleted all the same, with the same columns as the tasks.
CREATE TABLE IF NOT EXISTS background_task_deleted AS SELECT * FROM background_tasks WHERE false;
`;

/** The rows of the queue, in tables that it makes itself. */
export class TaskTable {
  /**
   * What a full disk did not take. It counts as if it were stored, or a task that has ended would seem to run until the
   * next start; `writeLate` brings it to the disk.
   */
  private readonly unwritten = new Map<string, { task: BackgroundTask; hasEnded: boolean }>();

  constructor(private readonly database: Database) {
    database.script(TABLES);
  }

  insert(task: BackgroundTask): void {
    this.database.execute({
      sql: `INSERT OR REPLACE INTO background_tasks (id, type, status, args, result, progress, workflow_id, run_id, step_id, resume_label, created_at, updated_at)
            VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      args: [
        task.id,
        task.type,
        task.status,
        JSON.stringify(task.args),
        storedResult(task),
        task.progress ?? 0,
        task.workflowId || null,
        task.runId || null,
        task.stepId || null,
        task.resumeLabel || null,
        task.createdAt,
        task.updatedAt,
      ],
    });
  }

  get(id: string): BackgroundTask | undefined {
    return this.unwritten.get(id)?.task ?? this.read('SELECT * FROM background_tasks WHERE id = ?', [id])[0];
  }

  /** How many tasks wait or run. */
  countUnfinished(): number {
    const sql =
      "SELECT COUNT(*) AS count FROM background_tasks WHERE status = 'queued' OR status = 'running'";
    const count = Number(this.database.execute<{ count: number }>(sql).rows[0]!.count);
    const ended = [...this.unwritten.values()].filter(({ hasEnded }) => hasEnded);
    return count - ended.length;
  }

  /** Oldest first. */
  list({ type, projectId, nodeId, runId, status }: TaskQueueFilter = {}): BackgroundTask[] {
    const conditions: string[] = [];
    const args: string[] = [];
    if (type !== undefined) {
      conditions.push('type = ?');
      args.push(type);
    }
    if (runId !== undefined) {
      conditions.push('run_id = ?');
      args.push(runId);
    }
    if (status !== undefined) {
      const wanted = typeof status === 'string' ? [status] : status;
      // In the words of the index of unfinished tasks, so that it is used.
      if (!wanted.some(isTerminalStatus)) conditions.push("(status = 'queued' OR status = 'running')");
      conditions.push(`status IN (${placeholders(wanted)})`);
      args.push(...wanted);
    }
    for (const [name, value] of Object.entries({ projectId, nodeId })) {
      if (value === undefined) continue;
      // Reading the arguments of thousands of finished tasks takes its time: only of those that may be meant.
      conditions.push('instr(args, ?)');
      args.push(JSON.stringify({ [name]: value }).slice(1, -1));
    }
    const where = conditions.length > 0 ? `WHERE ${conditions.join(' AND ')}` : '';
    const tasks = this.read(`SELECT * FROM background_tasks ${where} ORDER BY created_at, rowid`, args)
      .map((task) => this.unwritten.get(task.id)?.task ?? task)
      .filter((task) => status === undefined || [status].flat().includes(task.status));
    return tasks.filter(
      (task) =>
        (projectId === undefined || task.args.projectId === projectId) &&
        (nodeId === undefined || task.args.nodeId === nodeId),
    );
  }

  queuedTypes(): TaskType[] {
    const sql = "SELECT DISTINCT type FROM background_tasks WHERE status = 'queued'";
    return this.database.execute<{ type: TaskType }>(sql).rows.map(({ type }) => type);
  }

  /**
   * Makes the oldest queued task of these types a running one. Of the resting types only those count that have ordered
   * already. Why it has waited is said no longer.
   */
  claimNext(types: readonly TaskType[], resting: readonly TaskType[] = []): BackgroundTask | undefined {
    return this.read(
      `UPDATE background_tasks SET status = 'running', progress = 0, updated_at = ?,
         result = CASE WHEN json_valid(result) THEN json_remove(result, '$._error') ELSE result END
       WHERE id = (SELECT id FROM background_tasks WHERE status = 'queued' AND type IN (${placeholders(types)})
                   AND (type NOT IN (${placeholders(resting)}) OR instr(result, '"orderedAt":')
                        OR instr(result, '"externalTaskId":'))
                   ORDER BY created_at, rowid LIMIT 1)
       RETURNING *`,
      [Date.now(), ...types, ...resting],
    )[0];
  }

  /** Lays the changes over a task; undefined when it is gone, or has another status than the expected one. */
  change(id: string, changes: TaskChanges, expected?: TaskStatus): BackgroundTask | undefined {
    const task = this.get(id);
    if (!task || (expected && task.status !== expected)) return undefined;
    const changed = { ...task, updatedAt: Date.now(), ...changes };
    const { hasEnded = false } = this.unwritten.get(id) ?? {};
    try {
      this.write(changed);
      if (!hasEnded) this.unwritten.delete(id);
    } catch (error) {
      if (!isDiskFull(error)) throw error;
      this.unwritten.set(id, { task: changed, hasEnded });
    }
    return changed;
  }

  private write(changed: BackgroundTask): void {
    this.database.execute({
      sql: 'UPDATE background_tasks SET status = ?, args = ?, result = ?, progress = ?, updated_at = ? WHERE id = ?',
      args: [
        changed.status,
        JSON.stringify(changed.args),
        storedResult(changed),
        changed.progress ?? 0,
        changed.updatedAt,
        changed.id,
      ],
    });
  }

  /** As `change`, and notes that the end has to be told: `endsToTell` answers the task until `endWasTold`. */
  end(id: string, changes: TaskChanges, expected: TaskStatus): BackgroundTask | undefined {
    const task = this.get(id);
    if (task?.status !== expected) return undefined;
    const ended = { ...task, ...changes, updatedAt: Date.now() };
    try {
      this.writeEnd(ended);
    } catch (error) {
      if (!isDiskFull(error)) throw error;
      this.unwritten.set(id, { task: ended, hasEnded: true });
    }
    return ended;
  }

  private writeEnd(ended: BackgroundTask): void {
    this.database.transaction(() => {
      this.write(ended);
      this.run('INSERT OR IGNORE INTO background_task_ends (task_id) VALUES (?)', ended.id);
    });
    this.unwritten.delete(ended.id);
  }

  /** Writes what the disk had no room for. Answers whether all of it is there now. */
  writeLate(): boolean {
    try {
      for (const { task, hasEnded } of this.unwritten.values()) {
        if (hasEnded) this.writeEnd(task);
        else this.write(task);
        this.unwritten.delete(task.id);
      }
    } catch (error) {
      if (!isDiskFull(error)) throw error;
    }
    return this.unwritten.size === 0;
  }

  /** Fails as long as something of a task is not on the disk. */
  requireWritten(id: string): void {
    const late = this.unwritten.get(id);
    if (!late) return;
    this.write(late.task);
    this.unwritten.delete(id);
  }

  endWasTold(id: string): void {
    this.database.transaction(() => {
      this.run('DELETE FROM background_task_ends WHERE task_id = ?', id);
      this.run('DELETE FROM background_task_deleted WHERE id = ?', id);
    });
  }

  /** Tasks whose end was stored right before the program died. */
  endsToTell(): BackgroundTask[] {
    return this.read(
      `SELECT * FROM background_tasks WHERE id IN (SELECT task_id FROM background_task_ends)
       AND status IN ('completed', 'failed', 'cancelled')
       UNION ALL SELECT * FROM background_task_deleted ORDER BY updated_at`,
      [],
    );
  }

  /** Deletes a task that has ended. `endsToTell` still answers it until its end was told. */
  deleteEnded(id: string): boolean {
    const ended = "FROM background_tasks WHERE id = ? AND status IN ('completed', 'failed', 'cancelled')";
    return this.database.transaction(() => {
      this.run(
        `INSERT INTO background_task_deleted SELECT * ${ended} AND id IN (SELECT task_id FROM background_task_ends)`,
        id,
      );
      return this.database.execute({ sql: `DELETE ${ended}`, args: [id] }).rowsAffected > 0;
    });
  }

  /** Puts the tasks that ran when the program ended back into the queue, with all they had. */
  requeueInterrupted(): void {
    const sql = "UPDATE background_tasks SET status = 'queued', updated_at = ? WHERE status = 'running'";
    this.database.execute({ sql, args: [Date.now()] });
  }

  private run(sql: string, id: string): void {
    this.database.execute({ sql, args: [id] });
  }

  private read(sql: string, args: (string | number)[]): BackgroundTask[] {
    return this.database.execute({ sql, args }).rows.map(toTask);
  }
}

function placeholders(values: readonly unknown[]): string {
  return values.map(() => '?').join(', ');
}

/** There is no column for the error: it travels in the result, under a key of its own. */
function storedResult({ result, error }: BackgroundTask): string | undefined {
  if (error !== undefined) return JSON.stringify({ ...result, _error: error });
  return result && JSON.stringify(result);
}

function toTask(row: SqlRow): BackgroundTask {
  const { _error: error, ...result } = readRecord(row.result);
  const text = (value: unknown) => (typeof value === 'string' ? value : undefined);
  return {
    id: String(row.id),
    type: row.type as TaskType,
    status: row.status as TaskStatus,
    args: readRecord(row.args),
    result: Object.keys(result).length > 0 ? result : undefined,
    progress: typeof row.progress === 'number' ? row.progress : undefined,
    error: text(error),
    workflowId: text(row.workflow_id),
    runId: text(row.run_id),
    stepId: text(row.step_id),
    resumeLabel: text(row.resume_label),
    createdAt: Number(row.created_at),
    updatedAt: Number(row.updated_at),
  };
}

/** One unreadable row must not hide all other tasks. */
function readRecord(json: unknown): Record<string, unknown> {
  const value = typeof json === 'string' && tryParseJson(json);
  return isPlainObject(value) ? value : {};
}
