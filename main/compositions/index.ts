export {
  findZeravurarusCliPath,
  runZeravurarusCli,
  type ZeravurarusCliRunResult,
} from './commandLine/commandLine';
export { registerDependencyHandlers } from './dependencies/registerDependencyHandlers';
export * from './fonts';
export { lintComposition } from './lint/lintComposition';
export { registerZeravuraruHandlers } from './registerZeravuraruHandlers';
export { buildZeravuraruRenderTaskArgs } from './render/renderTask';
export { startCompositions } from './startCompositions';
export { getDirectorySize, getDirectorySizeExcluding } from './storage/folderSize';
export * from './storage/zeravurarusCache';
export { buildZeravuraruStudioSessionKey, closeStudio, openStudio } from './studio/studioSessions';
export { patchZeravuraruTimeline, type TimelinePatchResult } from './timeline/patchZeravuraruTimeline';
export type { TimelinePatch } from './timeline/timelinePatches';
export {
  changeCompositionFile,
  resolveCompositionFile,
  withCompositionLock,
} from './workspace/compositionFile';
export {
  resolveZeravuraruIpcWorkspace,
  resolveZeravuraruToolContext,
  type ZeravuraruToolContext,
  type ZeravuraruWorkspace,
} from './workspace/resolveWorkspace';
export {
  buildWorkspaceSnapshot,
  type WorkspaceSnapshot,
} from './workspace/WorkspaceSnapshot';
export { workspaceFiles } from './workspace/workspaceFiles';
