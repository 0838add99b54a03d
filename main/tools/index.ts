export { createAnalyzeAudioBeatsTool } from './analyzeAudioBeatsTool';
export { createApplyCatalogSfxTool } from './applyCatalogSfxTool';
export { createApplyEffectPackTool } from './applyEffectPackTool';
export { createCancelWorkflowTool } from './cancelWorkflowTool';
export { createCommitPlanArtifactTool } from './commitPlanArtifactTool';
export { createConfirmCreativeChoicesTool } from './confirmCreativeChoicesTool';
export { createConfirmShortDramaAdaptationTool } from './confirmShortDramaAdaptationTool';
export { limitContextOrders } from './context/limitOrders';
export { orderForNode } from './context/orderForNode';
export { inOrderOfAgents } from './context/orderMedium';
export { answerForProject, getContextEpisodeId, getContextProjectId } from './context/projectContext';
export { resolveTrustedCanvasScope, type TrustedCanvasScope } from './context/trustedCanvasScope';
export {
  getContextWorkflowStep,
  setContextWorkflowStep,
  type WorkflowStepIds,
} from './context/workflowStep';
export { createDispatchWorkflowTool } from './dispatchWorkflowTool';
export { createWorkspaceEditFileTool } from './editFileTool';
export { createEditingBackendExecuteTool } from './editingBackendExecuteTool';
export { createExecTool } from './execTool';
export { createFfmpegTool } from './ffmpegTool';
export { createWorkspaceFileStatTool } from './fileStatTool';
export { type BriefedFiles, keepBriefedFiles } from './files/briefedFiles';
export { dropOpenDraft, findPlanDraft } from './files/planDrafts';
export { keepSeenPage } from './files/seenPages';
export { createGenerateAudioTool } from './generateAudioTool';
export { createGenerateImageTool } from './generateImageTool';
export { createGeneratePptTool } from './generatePptTool';
export { createGenerateSfxTool } from './generateSfxTool';
export { createGenerateVideoTool } from './generateVideoTool';
export { createGetAudioDurationTool } from './getAudioDurationTool';
export { createWorkspaceGrepTool } from './grepTool';
export { createWorkspaceListFilesTool } from './listFilesTool';
export { createMaterializeProjectFontsTool } from './materializeProjectFontsTool';
export { createWorkspaceMkdirTool } from './mkdirTool';
export { createModifyImageTool } from './modifyImageTool';
export { createPatchCanvasJsonTool } from './patchCanvasJsonTool';
export { createPatchVisualSpecTool } from './patchVisualSpecTool';
export { createPatchVudeziBriefTool } from './patchVudeziBriefTool';
export { createPatchZeravuraruTimelineTool } from './patchZeravuraruTimelineTool';
export { createPdfToImagesTool } from './pdfToImagesTool';
export { createPexelsSelectPhotosTool } from './pexelsSelectPhotosTool';
export { createPexelsSelectVideosTool } from './pexelsSelectVideosTool';
export { previewFilmChange } from './previewFilmChange';
export * from './proofs';
export { createQueryWorkflowsTool } from './queryWorkflowsTool';
export { createWorkspaceReadFileTool } from './readFileTool';
export { createReadJsonErrorContextTool } from './readJsonErrorContextTool';
export { createReadVisualSpecTool } from './readVisualSpecTool';
export { createRepairJsonFileTool } from './repairJsonFileTool';
export { createSearchSfxTool } from './searchSfxTool';
export { createSnapTimesToBeatsTool } from './snapTimesToBeatsTool';
export {
  createSocialDownloadTool,
  type SocialDownloadRequest,
  type SocialDownloadResult,
} from './socialDownloadTool';
export { createSpeechToTextTool } from './speechToTextTool';
export { TOOL_IDS, type ToolId } from './toolIds';
export * from './toolSets';
export { createValidateCanvasIntegrityTool } from './validateCanvasIntegrityTool';
export { createWebFetchTool } from './webFetchTool';
export { createWebSearchTool, findSearchServer } from './webSearchTool';
export { createWriteCanvasJsonTool } from './writeCanvasJsonTool';
export { createWorkspaceWriteFileTool } from './writeFileTool';
export { createXhsDownloadTool, type XhsDownloadRequest } from './xhsDownloadTool';
export { createZeravuraruEditTool } from './zeravuraruEditTool';
export { createZeravuraruLintTool } from './zeravuraruLintTool';
export { createZeravuraruRenderTool } from './zeravuraruRenderTool';
export { createZeravuraruStudioTool } from './zeravuraruStudioTool';
export { createZeravurarusCliTool } from './zeravurarusCliTool';
