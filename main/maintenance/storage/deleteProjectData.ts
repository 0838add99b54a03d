import { AGENT_TABLES } from '../../../platform/agents';
import type { Database } from '../../../platform/database';
import { memoryDbClient } from '../../memory';
import { deleteProjectRows } from '../../projects';
import { rowsIfThere } from './measureRows';
import { PROJECT_RESOURCE_MATCH, projectArgs } from './projectResources';

const { threads, messages, observations, snapshots } = AGENT_TABLES;
const PROJECT_THREADS = `SELECT id FROM ${threads} WHERE ${PROJECT_RESOURCE_MATCH}`;

export function listProjectThreadIds(database: Database, projectId: string): string[] {
  const statement = { sql: PROJECT_THREADS, args: projectArgs(projectId) };
  return database.execute<{ id: string }>(statement).rows.map(({ id }) => id);
}

/** Deletes all that the database holds of a project, or nothing when that fails. */
export function deleteProjectChatData(
  database: Database,
  projectId: string,
): { deletedWorkflowSnapshots: number } {
  return database.transaction(() => {
    // First: part of the snapshots is found through the runs.
    const deletedWorkflowSnapshots = forgetAgentWork(database, projectId);
    deleteProjectRows(database, projectId);
    return { deletedWorkflowSnapshots };
  });
}

/** Deletes what the agents remember of a project, and the snapshots of its workflows. Answers their number. */
export function forgetAgentWork(database: Database, projectId: string): number {
  return database.transaction(() => {
    deleteProjectMemory(projectId, database);
    return deleteProjectWorkflowSnapshots(database, projectId);
  });
}

export function deleteProjectMemory(projectId: string, database: Database = memoryDbClient): void {
  const ofProject = projectArgs(projectId);
  const run = (sql: string, args: string[]) => void database.execute({ sql, args });
  run(`DELETE FROM ${messages} WHERE thread_id IN (${PROJECT_THREADS})`, ofProject);
  run(`DELETE FROM ${observations} WHERE ${PROJECT_RESOURCE_MATCH} OR threadId IN (${PROJECT_THREADS})`, [
    ...ofProject,
    ...ofProject,
  ]);
  run(`DELETE FROM ${threads} WHERE ${PROJECT_RESOURCE_MATCH}`, ofProject);
}

/** Answers their number. */
export function deleteProjectWorkflowSnapshots(database: Database, projectId: string): number {
  return database.execute({
    sql: `DELETE FROM ${snapshots} WHERE ${PROJECT_RESOURCE_MATCH} OR run_id IN (SELECT value FROM json_each(?))`,
    args: [...projectArgs(projectId), JSON.stringify(listRunIds(database, projectId))],
  }).rowsAffected;
}

function listRunIds(database: Database, projectId: string): string[] {
  const statement = { sql: 'SELECT id FROM workflow_run_index WHERE project_id = ?', args: [projectId] };
  return rowsIfThere<{ id: string }>(database, statement).map(({ id }) => id);
}
