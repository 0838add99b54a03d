export type { CompositionMigrationReport, CompositionMigrationScopeEntry } from './compositionMigration';
export {
  documentPath,
  documentPlace,
  type ProjectFile,
  pathInProject,
  projectFile,
  SERIES_ROOT_FILES,
} from './documentPlace';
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
  goesWith,
  type NamedPlace,
  nodeKey,
  type Place,
  type PlaceFields,
  placeAtWork,
  placeFields,
  placeKey,
  placeNamed,
  placeOf,
  wholeSeries,
} from './place';
export { findProjectType, normalizeProjectType, PROJECT_TYPES, type ProjectType } from './projectType';
