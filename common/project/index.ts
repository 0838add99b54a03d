export type { CompositionMigrationReport, CompositionMigrationScopeEntry } from './compositionMigration';
export { documentPath, documentPlace, SERIES_ROOT_FILES } from './documentPlace';
export * from './files';
export { normalizeComplianceList, normalizePublishPlatforms, PUBLISH_PLATFORMS } from './lists';
export {
  DEFAULT_EDITING_BACKEND,
  type PipelineKind,
  type ProjectRecord,
} from './ProjectRecord';
export {
  belongsTo,
  episodeOf,
  type Place,
  type PlaceFields,
  placeAtWork,
  placeFields,
  placeKey,
  placeOf,
  wholeSeries,
} from './place';
export { findProjectType, normalizeProjectType, PROJECT_TYPES, type ProjectType } from './projectType';
