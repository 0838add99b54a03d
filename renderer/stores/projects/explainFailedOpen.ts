import type { IpcResult } from '../../../bridge';

/** Why a project does not open. Mostly it failed to migrate, and the migration's own words tell more. */
export async function explainFailedOpen(projectId: string, open: IpcResult<unknown>): Promise<string> {
  const migration = await readMigrationError(projectId).catch(() => undefined);
  return migration || (!open.success && open.error) || `Failed to open project: ${projectId}`;
}

async function readMigrationError(projectId: string): Promise<string | undefined> {
  const answer = await appBridge.project.getMigrationStatus({ projectId });
  if (!answer.success) return answer.error;
  const report = answer.data ?? { scopes: {} };
  const scopes = 'scopes' in report ? Object.values(report.scopes) : [report];
  return scopes.find(({ status }) => status === 'failed')?.error;
}
