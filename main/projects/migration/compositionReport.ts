import type { CompositionMigrationReport, CompositionMigrationScopeEntry } from '../../../common/project';
import { writeJsonAtomic } from '../../../platform/files';
import { readJsonRecord } from '../record/readJsonRecord';
import { COMPOSITION_MIGRATION, migrationReportPath } from './migrationPlaces';

/** How the composition migration of a project went; nothing when it never ran or cannot be read. */
export async function readCompositionMigrationReport(
  projectId: string,
): Promise<CompositionMigrationReport | undefined> {
  const report = await readJsonRecord(migrationReportPath(projectId));
  return report as CompositionMigrationReport | undefined;
}

export function writeMigrationReport(projectId: string, report: CompositionMigrationReport): Promise<void> {
  return writeJsonAtomic(migrationReportPath(projectId), report);
}

export function emptyMigrationReport(): CompositionMigrationReport {
  return { version: COMPOSITION_MIGRATION, scopes: {} };
}

/** Replaces one scope's record and keeps the others. */
export function withScopeRecord(
  { scopes }: CompositionMigrationReport,
  record: CompositionMigrationScopeEntry,
): CompositionMigrationReport {
  return { version: COMPOSITION_MIGRATION, scopes: { ...scopes, [record.scopeKey]: record } };
}
