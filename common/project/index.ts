export type { CompositionMigrationReport, CompositionMigrationScopeEntry } from './compositionMigration';
export * from './files';
export { normalizeComplianceList, normalizePublishPlatforms, PUBLISH_PLATFORMS } from './lists';
export {
  DEFAULT_EDITING_BACKEND,
  type PipelineKind,
  type ProjectRecord,
} from './ProjectRecord';
export { findProjectType, normalizeProjectType, PROJECT_TYPES, type ProjectType } from './projectType';
