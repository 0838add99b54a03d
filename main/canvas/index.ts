export { measureStoryboard } from '../projects';
export { listUserWords, readAgentWords } from './AgentWordsFile';
export { applyCanvasPatch, type CanvasPatchResult } from './applyCanvasPatch';
export {
  type CanvasPatchOperation,
  canvasPatchOperationSchema,
} from './canvasPatch';
export {
  applyEpisodeScopedRequestContext,
  isCanvasPath,
  loadCanvasRuleContext,
  saveCanvas,
} from './canvasPlace';
export type { IntegrityWarning } from './checkCanvasIntegrity';
export { describeWordChanges } from './describeWordChanges';
export { registerCanvasExportHandlers } from './export/registerCanvasExportHandlers';
export { findHeldUp, readMediaFacts } from './findHeldUp';
export { findLostShots } from './findLostShots';
export { isHalfBuilt, listLeftOutShots, listUnbegunShots } from './listUnbegunShots';
export { findNodesAtWork, withoutLostJobs } from './nodesAtWork';
export { outlineCanvas } from './outlineCanvas';
export { registerCanvasHandlers, tellNodeOfEnd } from './registerCanvasHandlers';
export {
  formatCanvasIntegrityFeedback,
  type IntegrityReport,
  validateCanvasIntegrity,
} from './validateCanvasIntegrity';
export { type CanvasWriteRequest, type CanvasWriteResult, writeCanvasJson } from './writeCanvasJson';
