export { readCompositionMigrationReport } from './compositionReport';
export {
  assertCanonicalCompositionMigrated,
  CanonicalCompositionMigrationError,
  setCompositionLinter,
} from './migrateComposition';
export {
  migratePlanArtifactsToSingleVersion,
  PlanArtifactSingleVersionMigrationError,
} from './migratePlanVersions';
