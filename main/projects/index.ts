export { buildProjectAssetUrl } from '../../common/assets';
export { AssetServer } from './AssetServer';
export {
  type CanvasMediaOutput,
  resolveAssetUrlToPath,
  resolveAudioInputPath,
  resolveCanvasMediaFileName,
  resolveCanvasMediaOutput,
} from './assetUrls';
export {
  castFile,
  changeSeriesCharacter,
  ensureNarratorCharacter,
  readSeriesCharacter,
  readSeriesLocation,
  setCharacterAnchorImage,
  setCharacterAnchorStatus,
  setLocationVariantAnchorImage,
  setLocationVariantAnchorStatus,
  writeSeriesCharacter,
  writeSeriesLocation,
} from './castFiles';
export { changeCanvasNode, resolveCanvasPath } from './changeCanvasNode';
export { withCanvasLock } from './changeFiles';
export { createProject } from './createProject';
export { ensureAppDirSync, ensureProjectDirs, getAppDir, getProjectsDir, setProjectsDir } from './folders';
export { listProjects } from './listProjects';
export {
  assertCanonicalCompositionMigrated,
  CanonicalCompositionMigrationError,
  type LintComposition,
  migratePlanArtifactsToSingleVersion,
  PlanArtifactSingleVersionMigrationError,
  readCompositionMigrationReport,
  setCompositionLinter,
} from './migration';
export type { ProjectServices } from './ProjectServices';
export {
  type PlanArtifactContext,
  type PlanArtifactVerdict,
  validatePlanArtifactContent,
} from './planChecks';
export { type PlanArtifactPath, readPlanArtifact, resolvePlanArtifactPath } from './planFiles';
export {
  assertSafePathSegment,
  assertSafeProjectId,
  getProjectDir,
  getProjectJsonPath,
  normalizePath,
  PROJECT_FILE_NAME,
  type ProjectScope,
  resolveSafePath,
  resolveScopedSafePath,
} from './projectPaths';
export {
  DELETED_MARKER,
  normalizeProjectRecord,
  readNormalizedProject,
  readProjectById,
  readProjectIfNotDeleted,
  resolveProjectFilePath,
  withBumpedUpdatedAt,
  withProjectLock,
  writeProjectJson,
} from './projectRecord';
export { registerAssetHandlers } from './registerAssetHandlers';
export { registerFileHandlers } from './registerFileHandlers';
export { registerPipelineHandlers } from './registerPipelineHandlers';
export { registerProjectHandlers } from './registerProjectHandlers';
export { registerAssetProtocol, registerProjectFileProtocol } from './registerProjectSchemes';
export { registerVisualSpecGalleryHandlers, registerVisualSpecHandlers } from './registerVisualSpecHandlers';
export {
  scaffoldEpisodeWorkspace,
  seedSeriesRootFilesystem,
  seedShortDramaNarrator,
  writeSeriesBible,
} from './seriesWorkspace';
export { readStageDocument, writeStageDocument } from './stageDocuments';
export { initializeVisualSpecGalleryService, visualSpecGalleryService } from './VisualSpecGalleryService';
export { listFailingPlanFiles, validatePlanArtifactOnDisk } from './validatePlanArtifact';
export {
  importFromVudeziBrief,
  patchVisualSpec,
  readProjectTypeAndAspectRatio,
  readVisualSpec,
  seedVisualSpec,
} from './visualSpecStore';
export { exportSync, fileWatcher } from './watching';
export type { WorkspaceFiles } from './workspaceFiles';
export { resolveWorkspaceScope, type WorkspaceScope } from './workspaceScope';
