export { ensureAppDirSync, ensureProjectDirs, getAppDir, getProjectsDir, setProjectsDir } from './folders';
export {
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
  saveProjectById,
  withBumpedUpdatedAt,
  withProjectLock,
  writeProjectJson,
} from './projectRecord';
export { resolveWorkspaceScope, type WorkspaceScope } from './workspaceScope';
