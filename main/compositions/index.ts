export { runZeravurarusCli } from './commandLine/commandLine';
export { registerDependencyHandlers } from './dependencies/registerDependencyHandlers';
export { fontCatalog, registerBundledFontProtocol } from './fonts';
export { lintComposition } from './lint/lintComposition';
export { registerZeravuraruHandlers } from './registerZeravuraruHandlers';
export { buildZeravuraruRenderTaskArgs } from './render/renderTask';
export { startCompositions } from './startCompositions';
export {
  cleanupZeravurarusCache,
  deleteRenderWorkDirs,
  measureProjectZeravurarusCache,
  readProjectTopicFromDir,
  scanZeravurarusCache,
  summarizeZeravurarusCache,
} from './storage/zeravurarusCache';
export {
  buildZeravuraruStudioSessionKey,
  closeProjectStudios,
  closeStudio,
  openStudio,
} from './studio/studioSessions';
export { patchZeravuraruTimeline } from './timeline/patchZeravuraruTimeline';
export { resolveZeravuraruIpcWorkspace, resolveZeravuraruToolContext } from './workspace/resolveWorkspace';
export { buildWorkspaceSnapshot } from './workspace/WorkspaceSnapshot';
export { workspaceFiles } from './workspace/workspaceFiles';
