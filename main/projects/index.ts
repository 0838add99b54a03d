export { AssetServer } from './assets/AssetServer';
export { noteAgentFile } from './assets/agentFiles';
export {
  assetUrlToProjectFilePath,
  type CanvasMediaOutput,
  resolveAssetUrlToPath,
  resolveAudioInputPath,
  resolveCanvasMediaFileName,
  resolveCanvasMediaOutput,
} from './assets/assetUrls';
export {
  type BroughtFile,
  type BroughtFiles,
  listBroughtFiles,
  listUploadedMedia,
} from './assets/listUploadedMedia';
export { locateOrderedMedium, locateOwnMedium, type MediaOrder } from './assets/locateMedium';
export { registerAssetHandlers } from './assets/registerAssetHandlers';
export { registerAssetProtocol, registerProjectFileProtocol } from './assets/registerProjectSchemes';
export {
  deleteAllTalkPictures,
  deleteTalkPictures,
  keepTalkPicture,
  pictureTypeOf,
  talkPicturesIn,
} from './assets/talkPictures';
export { trueNameOf } from './assets/trueName';
export { deleteProjectRows, finishRemovals, updateProject } from './changeProject';
export { createProject } from './createProject';
export { changeCanvasNode } from './files/changeCanvasNode';
export { beforeCanvasChanges, keepUnreadable, withCanvasLock } from './files/changeFiles';
export { registerFileHandlers } from './files/registerFileHandlers';
export { textOfBytes } from './files/textOfBytes';
export { listProjects } from './listProjects';
export {
  assertCanonicalCompositionMigrated,
  CanonicalCompositionMigrationError,
  migratePlanArtifactsToSingleVersion,
  PlanArtifactSingleVersionMigrationError,
  readCompositionMigrationReport,
  setCompositionLinter,
} from './migration';
export type { ProjectServices } from './ProjectServices';
export { hasSpeaker } from './plan/needsPrompts';
export {
  changeOrigins,
  ORIGINS_FILE_NAME,
  type Origins,
  printOf,
  printOfDocument,
  printOfLook,
  readOrigins,
} from './plan/OriginsFile';
export {
  type PlanArtifactVerdict,
  validatePlanArtifactContent,
} from './plan/planChecks';
export { readPlanArtifact, resolvePlanArtifactPath } from './plan/planFiles';
export { registerPipelineHandlers } from './plan/registerPipelineHandlers';
export { readStageDocument, takeStaleMark, writeStageDocument } from './plan/stageDocuments';
export { tellPlanFault } from './plan/tellPlanFault';
export {
  isLeftToUser,
  isOfFreeForm,
  listFailingPlanFiles,
  validatePlanArtifactOnDisk,
  validatePlanDraft,
  validatePlanStep,
} from './plan/validatePlanArtifact';
export * from './readPlanShots';
export { holdsSingleMedia } from './record/holdsSingleMedia';
export { fileOf, findPlace, locateCanvas, type PlaceFile } from './record/placeFiles';
export {
  assertSafePathSegment,
  assertSafeProjectId,
  folderOf,
  getProjectDir,
  getProjectJsonPath,
  LONGEST_RECORD,
  PROJECT_FILE_NAME,
  resolveInWorkspace,
  resolveSafePath,
  resolveScopedSafePath,
} from './record/projectPaths';
export {
  assertProjectFolder,
  DELETED_MARKER,
  readNormalizedProject,
  readProjectById,
  readProjectIfNotDeleted,
  resolveProjectFilePath,
  withProjectLock,
  writeProjectJson,
} from './record/projectRecord';
export { readCanvasIn } from './record/readCanvasIn';
export { readInWorkspace } from './record/readInWorkspace';
export { readJsonRecord } from './record/readJsonRecord';
export { withShortTexts } from './record/withShortTexts';
export { registerProjectHandlers } from './registerProjectHandlers';
export { isRemovedFolder } from './removedFolders';
export { listSeenFolders, noteSeenProjects, seeProjects } from './seenProjects';
export {
  registerVisualSpecGalleryHandlers,
  registerVisualSpecHandlers,
} from './visualSpec/registerVisualSpecHandlers';
export {
  initializeVisualSpecGalleryService,
  visualSpecGalleryService,
} from './visualSpec/VisualSpecGalleryService';
export {
  importFromVudeziBrief,
  patchVisualSpec,
  readProjectTypeAndAspectRatio,
  readStoredAspectRatio,
  readVisualSpec,
  seedVisualSpec,
} from './visualSpec/visualSpecStore';
export { tellWrittenMedia } from './watching/tellWrittenMedia';
export { exportSync, fileWatcher } from './watching/watchers';
export {
  type CastKind,
  castFile,
  changeSeriesCharacter,
  ensureNarratorCharacter,
  findCastFile,
  readSeriesCharacter,
  readSeriesLocation,
  setCharacterAnchorImage,
  setCharacterAnchorStatus,
  setLocationVariantAnchorImage,
  setLocationVariantAnchorStatus,
  writeSeriesCharacter,
  writeSeriesLocation,
} from './workspace/castFiles';
export {
  scaffoldEpisodeWorkspace,
  writeSeriesBible,
} from './workspace/seriesWorkspace';
export type { WorkspaceFiles } from './workspace/WorkspaceFiles';
export { withFormerNames, withMadeMedia } from './workspace/withMadeMedia';
