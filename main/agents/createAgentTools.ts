/*
 * Creates the tools that agents work with and hands them out as maps from tool id to tool. There
 * are three sets: the file tools of a workspace, the tools that agents hold, and further ones that
 * only the runtime's catalogue needs to know. The workflow tools arrive ready made and are merged
 * into the second set. The download tools get their collectors passed in here, which ties the
 * tools to the collectors in this one place.
 */
import type { AgentTool, ToolMap } from '../../platform/agents';
import { runSocialDownload, runXhsDownload } from '../collectors';
import type { WorkspaceFiles } from '../projects';
import {
  createAnalyzeAudioBeatsTool,
  createApplyCatalogSfxTool,
  createApplyEffectPackTool,
  createCommitPlanArtifactTool,
  createConfirmCreativeChoicesTool,
  createConfirmShortDramaAdaptationTool,
  createEditingBackendExecuteTool,
  createExecTool,
  createFfmpegTool,
  createGenerateAudioTool,
  createGenerateImageTool,
  createGeneratePptTool,
  createGenerateSfxTool,
  createGenerateVideoTool,
  createGetAudioDurationTool,
  createMaterializeProjectFontsTool,
  createModifyImageTool,
  createPatchCanvasJsonTool,
  createPatchVisualSpecTool,
  createPatchVudeziBriefTool,
  createPatchZeravuraruTimelineTool,
  createPdfToImagesTool,
  createPexelsSelectPhotosTool,
  createPexelsSelectVideosTool,
  createReadJsonErrorContextTool,
  createReadVisualSpecTool,
  createRepairJsonFileTool,
  createSearchSfxTool,
  createSnapTimesToBeatsTool,
  createSocialDownloadTool,
  createSpeechToTextTool,
  createValidateCanvasIntegrityTool,
  createWebFetchTool,
  createWebSearchTool,
  createWorkspaceEditFileTool,
  createWorkspaceFileStatTool,
  createWorkspaceGrepTool,
  createWorkspaceListFilesTool,
  createWorkspaceMkdirTool,
  createWorkspaceReadFileTool,
  createWorkspaceWriteFileTool,
  createWriteCanvasJsonTool,
  createXhsDownloadTool,
  createZeravuraruEditTool,
  createZeravuraruLintTool,
  createZeravuraruRenderTool,
  createZeravuraruStudioTool,
  createZeravurarusCliTool,
  type HeldToolId,
  TOOL_IDS,
} from '../tools';
import type { Workflows } from './workflows/createWorkflows';

/**
 * What has to exist before createAgentTools can run. The files go to the tool that confirms a
 * short drama adaptation, and the workflow tools are taken over as they are, so the workflows must
 * be created first.
 */
export interface AgentToolServices {
  files: WorkspaceFiles;
  workflowTools: Workflows['tools'];
}

/** The file tools that every agent's workspace offers. */
export function createFileTools(): ToolMap {
  // Each call makes new tools. Reading, writing and editing are created once more in
  // createAgentTools, so a change to how they are built belongs in both places. No tool here
  // deletes a file.
  return byId([
    createWorkspaceReadFileTool(),
    createWorkspaceWriteFileTool(),
    createWorkspaceEditFileTool(),
    createWorkspaceListFilesTool(),
    createWorkspaceFileStatTool(),
    createWorkspaceGrepTool(),
    createWorkspaceMkdirTool(),
  ]);
}

/** Each tool once, for all agents that hold it. */
export function createAgentTools({ files, workflowTools }: AgentToolServices): Record<HeldToolId, AgentTool> {
  // The return type demands an entry for each HeldToolId, so a new id does not compile until it is
  // added here or comes with the workflow tools. The compiler does not check that key and tool
  // belong together, as any AgentTool fits any key. Entries below the spread would replace a
  // workflow tool of the same id.
  return {
    ...workflowTools,
    [TOOL_IDS.readFile]: createWorkspaceReadFileTool(),
    [TOOL_IDS.writeFile]: createWorkspaceWriteFileTool(),
    [TOOL_IDS.editFile]: createWorkspaceEditFileTool(),
    [TOOL_IDS.webSearch]: createWebSearchTool(),
    [TOOL_IDS.webFetch]: createWebFetchTool(),
    [TOOL_IDS.socialDownload]: createSocialDownloadTool(runSocialDownload),

    [TOOL_IDS.readVisualSpec]: createReadVisualSpecTool(),
    [TOOL_IDS.patchVisualSpec]: createPatchVisualSpecTool(),
    [TOOL_IDS.patchVudeziBrief]: createPatchVudeziBriefTool(),
    [TOOL_IDS.confirmCreativeChoices]: createConfirmCreativeChoicesTool(),
    [TOOL_IDS.confirmShortDramaAdaptation]: createConfirmShortDramaAdaptationTool(files),

    [TOOL_IDS.writeCanvasJson]: createWriteCanvasJsonTool(),
    [TOOL_IDS.patchCanvasJson]: createPatchCanvasJsonTool(),
    [TOOL_IDS.validateCanvasIntegrity]: createValidateCanvasIntegrityTool(),
    [TOOL_IDS.repairJsonFile]: createRepairJsonFileTool(),
    [TOOL_IDS.readJsonErrorContext]: createReadJsonErrorContextTool(),

    [TOOL_IDS.generateImage]: createGenerateImageTool(),
    [TOOL_IDS.generateVideo]: createGenerateVideoTool(),
    [TOOL_IDS.generateAudio]: createGenerateAudioTool(),
    [TOOL_IDS.generateSfx]: createGenerateSfxTool(),
    [TOOL_IDS.searchSfx]: createSearchSfxTool(),
    [TOOL_IDS.applyCatalogSfx]: createApplyCatalogSfxTool(),
    [TOOL_IDS.generatePpt]: createGeneratePptTool(),

    [TOOL_IDS.speechToText]: createSpeechToTextTool(),
    [TOOL_IDS.getAudioDuration]: createGetAudioDurationTool(),
    [TOOL_IDS.analyzeAudioBeats]: createAnalyzeAudioBeatsTool(),
    [TOOL_IDS.snapTimesToBeats]: createSnapTimesToBeatsTool(),
    [TOOL_IDS.pdfToImages]: createPdfToImagesTool(),
    [TOOL_IDS.ffmpeg]: createFfmpegTool(),

    [TOOL_IDS.editingBackendExecute]: createEditingBackendExecuteTool(),
    [TOOL_IDS.zeravuraruStudio]: createZeravuraruStudioTool(),
    [TOOL_IDS.zeravuraruEdit]: createZeravuraruEditTool(),
    [TOOL_IDS.zeravuraruLint]: createZeravuraruLintTool(),
    [TOOL_IDS.zeravuraruRender]: createZeravuraruRenderTool(),
    [TOOL_IDS.zeravurarusCli]: createZeravurarusCliTool(),
    [TOOL_IDS.patchZeravuraruTimeline]: createPatchZeravuraruTimelineTool(),
    [TOOL_IDS.materializeProjectFonts]: createMaterializeProjectFontsTool(),
    [TOOL_IDS.applyEffectPack]: createApplyEffectPackTool(),
  };
}

/** The tools that no agent holds from the start; the runtime's catalogue names them too. */
export function createFurtherTools(): ToolMap {
  // Two of these need an argument: the download tool takes its collector, and the plan tool is
  // made for the agent id 'researcher'.
  return byId([
    createExecTool(),
    createModifyImageTool(),
    createPexelsSelectPhotosTool(),
    createPexelsSelectVideosTool(),
    createXhsDownloadTool(runXhsDownload),
    createCommitPlanArtifactTool('researcher'),
  ]);
}

/**
 * Takes the key from the tool itself, so the two cannot differ. If two tools in the list had the
 * same id, the later one would silently replace the earlier.
 */
function byId(tools: AgentTool[]): ToolMap {
  return Object.fromEntries(tools.map((tool) => [tool.id, tool]));
}
