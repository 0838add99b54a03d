export * from './backends';
export { buildZeravurarusCliEnv, runZeravurarusCli } from './commandLine/commandLine';
export { registerDependencyHandlers } from './dependencies/registerDependencyHandlers';
export { type ApplyEffectPackResult, applyEffectPack } from './effects/applyEffectPack';
export { registerEffectPreviewProtocol } from './effects/registerEffectPreviewProtocol';
export { compareCuts } from './film/compareCuts';
export { describeNewFrame } from './film/describeNewFrame';
export { hasEditorAtWork, withEditorAtWork } from './film/editorsAtWork';
export { listMissingMedia } from './film/filmSources';
export { readCut } from './film/readCut';
export { beginCut, isFilmCurrent, readCutTime, readFilmState } from './film/readFilmState';
export { fontCatalogService, registerBundledFontProtocol } from './fonts';
export { ZeravuraruLintService } from './lint/ZeravuraruLintService';
export { registerCatalogHandlers } from './registerCatalogHandlers';
export { registerZeravuraruHandlers } from './registerZeravuraruHandlers';
export { enqueueZeravuraruRender } from './render/enqueueZeravuraruRender';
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
  ZeravuraruStudioService,
} from './studio/ZeravuraruStudioService';
export { patchZeravuraruTimeline } from './timeline/patchZeravuraruTimeline';
export { applyTimelinePatches } from './timeline/timelinePatches';
export { withCompositionLock } from './workspace/compositionFile';
export { buildWorkspaceSnapshot } from './workspace/WorkspaceSnapshot';
export { workspaceFiles } from './workspace/workspaceFiles';
