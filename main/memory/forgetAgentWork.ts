import { AGENT_TABLES } from '../../platform/agents';
import { type Database, escapeLike } from '../../platform/database';

/** Deletes what the agents remember of a project, and the stored states of its workflows. */
export function forgetAgentWork(database: Database, projectId: string): void {
  const { threads, messages, observations, snapshots } = AGENT_TABLES;
  // Stages and tools of a project keep their threads under the project's id and a suffix.
  const ofProject = "(resourceId = ? OR resourceId LIKE ? ESCAPE '\\' OR resourceId LIKE ? ESCAPE '\\')";
  const resources = [projectId, `${escapeLike(projectId)}-%`, `${escapeLike(projectId)}\\_%`];
  const run = (sql: string, args: string[]) => void database.execute({ sql, args });
  database.transaction(() => {
    run(
      `DELETE FROM ${messages} WHERE thread_id IN (SELECT id FROM ${threads} WHERE ${ofProject})`,
      resources,
    );
    run(`DELETE FROM ${observations} WHERE ${ofProject}`, resources);
    run(`DELETE FROM ${threads} WHERE ${ofProject}`, resources);
    run(`DELETE FROM ${snapshots} WHERE ${ofProject}`, resources);
  });
}
