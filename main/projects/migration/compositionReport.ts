import type { CompositionMigrationReport, CompositionMigrationScopeEntry } from '../../../common/project';
import { writeJsonAtomic } from '../../../platform/files';
import { readJsonRecord } from '../record/readJsonRecord';
import { migrationReportPath } from './migrationPlaces';

export const COMPOSITION_MIGRATION = 'canonical-composition-v1';

/** How the composition migration of a project went; nothing when it never ran or cannot be read. */
export async function readCompositionMigrationReport(
  projectId: string,
): Promise<CompositionMigrationReport | undefined> {
  const report = await readJsonRecord(migrationReportPath(COMPOSITION_MIGRATION, projectId));
  return report as CompositionMigrationReport | undefined;
}

/** Replaces one scope's entry and keeps the others. */
export async function recordCompositionScope(
  projectId: string,
  entry: Omit<CompositionMigrationScopeEntry, 'completedAt'>,
): Promise<CompositionMigrationReport> {
  const known = await readCompositionMigrationReport(projectId);
  const dated = { ...entry, completedAt: new Date().toISOString() };
  const report: CompositionMigrationReport = {
    version: COMPOSITION_MIGRATION,
    scopes: { ...known?.scopes, [entry.scopeKey]: dated },
  };
  await writeJsonAtomic(migrationReportPath(COMPOSITION_MIGRATION, projectId), report);
  return report;
}
