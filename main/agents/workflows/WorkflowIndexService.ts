import type { WorkflowRunStatus } from '../../../common/workflow';
import type { Database, SqlRow } from '../../../platform/database';
import type { WorkflowIndex, WorkflowRunIndexEntry } from '../../chat';

const TABLE = `
CREATE TABLE IF NOT EXISTS workflow_run_index (
  id TEXT PRIMARY KEY,
  workflow_id TEXT NOT NULL,
  project_id TEXT NOT NULL,
  status TEXT NOT NULL,
  plan TEXT,
  created_at INTEGER,
  updated_at INTEGER
);
`;

/** The workflow runs that the program has started, with their plans. */
export class WorkflowIndexService implements WorkflowIndex {
  constructor(
    private readonly database: Database,
    /** Hears of each project whose runs begin, wait or end. */
    private readonly changed: (projectId: string) => void = () => {},
  ) {
    database.script(TABLE);
  }

  create(entry: WorkflowRunIndexEntry): void {
    const { id, workflowId, projectId, status, plan, createdAt, updatedAt } = entry;
    this.database.execute({
      sql: `INSERT INTO workflow_run_index (id, workflow_id, project_id, status, plan, created_at, updated_at)
            VALUES (?, ?, ?, ?, ?, ?, ?)`,
      args: [id, workflowId, projectId, status, plan, createdAt, updatedAt],
    });
    this.changed(projectId);
  }

  /** A cancelled run stays cancelled, whatever its end still brings. */
  updateStatus(runId: string, status: WorkflowRunStatus): void {
    this.database.execute({
      sql: "UPDATE workflow_run_index SET status = ?, updated_at = ? WHERE id = ? AND status <> 'canceled'",
      args: [status, Date.now(), runId],
    });
    const entry = this.getById(runId);
    if (entry) this.changed(entry.projectId);
  }

  getById(runId: string): WorkflowRunIndexEntry | undefined {
    return this.read('id = ?', runId)[0];
  }

  /** The last changed first. */
  listByProject(projectId: string): WorkflowRunIndexEntry[] {
    return this.read('project_id = ?', projectId);
  }

  /** The runs of all projects that have not come to an end. */
  listUnfinished(): WorkflowRunIndexEntry[] {
    return this.read("status IN ('running', 'suspended')");
  }

  /** The projects for which a run is at work. */
  listProjectsAtWork(): string[] {
    const sql = "SELECT DISTINCT project_id FROM workflow_run_index WHERE status = 'running'";
    return this.database.execute({ sql }).rows.map(({ project_id }) => String(project_id));
  }

  private read(condition: string, ...args: string[]): WorkflowRunIndexEntry[] {
    const sql = `SELECT * FROM workflow_run_index WHERE ${condition} ORDER BY updated_at DESC, rowid DESC`;
    return this.database.execute({ sql, args }).rows.map(toEntry);
  }
}

function toEntry(row: SqlRow): WorkflowRunIndexEntry {
  return {
    id: String(row.id),
    workflowId: String(row.workflow_id),
    projectId: String(row.project_id),
    status: row.status as WorkflowRunIndexEntry['status'],
    plan: String(row.plan ?? ''),
    createdAt: Number(row.created_at),
    updatedAt: Number(row.updated_at),
  };
}
