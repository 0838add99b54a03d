import type {
  StageApprovalRequest,
  StreamChunk,
  SupervisorSuspendRequest,
  ToolApprovalRequest,
} from '../../common/chat';

export interface ChatEvents {
  /**
   * A piece of a running reply. Of an orchestrator run in a project that is not in front only "error",
   * "warning" and "done" come: who opens the project reads its history and asks "chat:syncProjectRunState".
   */
  'chat:streamMessage': { projectId: string; streamId: string; chunk: StreamChunk };
  /** A piece of what a delegated agent or a workflow step writes into its stage's chat. */
  'chat:workflow-chunk': {
    projectId: string;
    stageId: string;
    runId: string;
    stepId: string;
    agentId: string;
    messageId: string;
    /** The last one is "done"; "superseded" says that the message was given up. */
    chunk: StreamChunk;
  };
  /** The message gained a notice that its film is rendered. */
  'chat:zeravuraruRenderReady': { projectId: string; stageId: string; messageId: string };

  // The three questions for the user, told to every window. Their answers go to the requests of like names.
  'chat:toolApprovalRequest': ToolApprovalRequest;
  'chat:supervisorSuspendRequest': SupervisorSuspendRequest;
  'chat:stageApprovalRequest': StageApprovalRequest;
}
