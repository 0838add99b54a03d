import { AGENT_TABLES } from '../../../platform/agents';
import { type Database, deleteRows, giveBackSpace } from '../../../platform/database';
import { deleteProjectRows } from '../../projects';
import { measureRows, rowsIfThere } from './measureRows';
import { PROJECT_RESOURCE_MATCH, projectArgs } from './projectResources';

const { threads, messages, observations, snapshots } = AGENT_TABLES;
const PROJECT_THREADS = `SELECT id FROM ${threads} WHERE ${PROJECT_RESOURCE_MATCH}`;

/** Deletes what a project that is gone has left, and gives the disk its room back. */
export async function clearProject(
  database: Database,
  projectId: string,
): Promise<{ deletedThreads: number; deletedSessions: number }> {
  const deletedThreads = measureRows(database, `(${PROJECT_THREADS})`, [], projectArgs(projectId)).count;
  const sessions = 'chat_sessions WHERE project_id = ?';
  const deletedSessions = measureRows(database, sessions, [], [projectId]).count;
  await deleteProjectChatData(database, projectId);
  await giveBackSpace(database);
  return { deletedThreads, deletedSessions };
}

/** Deletes all that the database holds of a project. What a failure leaves counts as left over. */
export async function deleteProjectChatData(
  database: Database,
  projectId: string,
): Promise<{ deletedWorkflowSnapshots: number }> {
  // First: part of the snapshots is found through the runs.
  const deletedWorkflowSnapshots = await forgetAgentWork(database, projectId);
  await deleteProjectRows(database, projectId);
  return { deletedWorkflowSnapshots };
}

/** Deletes what the agents remember of a project, and the snapshots of its workflows. Answers their number. */
export async function forgetAgentWork(database: Database, projectId: string): Promise<number> {
  const ofProject = projectArgs(projectId);
  const ofItsThreads = { sql: `thread_id IN (${PROJECT_THREADS})`, args: ofProject };
  await deleteRows(database, messages, ofItsThreads, {
    sql: `EXISTS (SELECT 1 FROM ${threads} WHERE id = thread_id AND ${PROJECT_RESOURCE_MATCH})`,
    args: ofProject,
  });
  await deleteRows(database, observations, {
    sql: `${PROJECT_RESOURCE_MATCH} OR threadId IN (${PROJECT_THREADS})`,
    args: [...ofProject, ...ofProject],
  });
  await deleteRows(database, threads, { sql: PROJECT_RESOURCE_MATCH, args: ofProject });
  return deleteRows(database, snapshots, {
    sql: `${PROJECT_RESOURCE_MATCH} OR run_id IN (SELECT value FROM json_each(?))`,
    args: [...ofProject, JSON.stringify(listRunIds(database, projectId))],
  });
}

function listRunIds(database: Database, projectId: string): string[] {
  const statement = { sql: 'SELECT id FROM workflow_run_index WHERE project_id = ?', args: [projectId] };
  return rowsIfThere<{ id: string }>(database, statement).map(({ id }) => id);
}
