import type { WorkflowPlan, WorkflowRunSummary } from '../../common/workflow';
import type { AgentTool, ToolMap } from '../../platform/agents';
import type { WorkspaceFiles } from '../projects';
import {
  createCancelWorkflowTool,
  createConfirmCreativeChoicesTool,
  createConfirmShortDramaAdaptationTool,
  createDispatchWorkflowTool,
  createFfmpegTool,
  createPatchCanvasJsonTool,
  createPatchVisualSpecTool,
  createPatchVudeziBriefTool,
  createQueryWorkflowsTool,
  createReadJsonErrorContextTool,
  createReadVisualSpecTool,
  createRepairJsonFileTool,
  createValidateCanvasIntegrityTool,
  createWebSearchTool,
  createWorkspaceEditFileTool,
  createWorkspaceFileStatTool,
  createWorkspaceGrepTool,
  createWorkspaceListFilesTool,
  createWorkspaceMkdirTool,
  createWorkspaceReadFileTool,
  createWorkspaceWriteFileTool,
  createWriteCanvasJsonTool,
  type HeldToolId,
} from '../tools';

export interface AgentToolServices {
  files: WorkspaceFiles;
  workflows?: {
    dispatch(plan: WorkflowPlan, options: { composerModel?: string }): Promise<string>;
    cancel(runId: string, projectId: string | undefined): Promise<boolean>;
    listRuns(projectId: string): Promise<WorkflowRunSummary[]>;
  };
}

/** The file tools that every agent's workspace offers. */
export function createFileTools(): ToolMap {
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
export function createAgentTools({ files, workflows }: AgentToolServices): Record<HeldToolId, AgentTool> {
  return byId([
    ...Object.values(createFileTools()),
    createWebSearchTool(),
    createReadVisualSpecTool(),
    createPatchVisualSpecTool(),
    createPatchVudeziBriefTool(),
    createWriteCanvasJsonTool(),
    createPatchCanvasJsonTool(),
    createValidateCanvasIntegrityTool(),
    createRepairJsonFileTool(),
    createReadJsonErrorContextTool(),
    createConfirmCreativeChoicesTool(),
    createConfirmShortDramaAdaptationTool(files),
    ...(workflows
      ? [
          createDispatchWorkflowTool(workflows.dispatch),
          createCancelWorkflowTool(workflows.cancel),
          createQueryWorkflowsTool(workflows.listRuns),
        ]
      : []),
    createFfmpegTool(),
  ]) as Record<HeldToolId, AgentTool>;
}

function byId(tools: AgentTool[]): ToolMap {
  return Object.fromEntries(tools.map((tool) => [tool.id, tool]));
}
