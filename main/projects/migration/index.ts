export { readCompositionMigrationReport } from './compositionReport';
export {
  assertCanonicalCompositionMigrated,
  CanonicalCompositionMigrationError,
  type LintComposition,
  runCanonicalCompositionMigration,
  setCompositionLinter,
} from './migrateComposition';
export {
  migratePlanArtifactsToSingleVersion,
  PlanArtifactSingleVersionMigrationError,
} from './migratePlanVersions';
