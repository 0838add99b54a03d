import type { ShotSummary, WordChange } from '../canvas';
import type { FilmChange } from '../compositions';
import type { PlanPrimitiveId } from '../storyboard';

// The three ways in which a run stops for the user.

/** A tool may only run when the user allows it. */
export interface ToolApprovalRequest {
  projectId: string;
  stageId: string;
  streamId: string;
  /** Missing when a direct agent chat asks. */
  runId?: string;
  toolCallId: string;
  toolName: string;
  /** A preview of the arguments. */
  args: string;
  /** The sub-agent whose call it is; missing for the agent of the talk. */
  askedBy?: string;
  /** Further calls of the same answer that are allowed or declined with this one. */
  others?: Pick<ToolApprovalRequest, 'toolName' | 'args'>[];
  /** What becomes of the film, when they change one. */
  film?: FilmChange;
}

/** A tool asks the user for more than yes or no. */
export interface SupervisorSuspendRequest {
  projectId: string;
  stageId: string;
  streamId: string;
  runId: string;
  toolCallId: string;
  toolName: string;
  /** As the tool gave it. */
  suspendPayload: unknown;
}

/** A planning step has written its file, and the next one waits for the user's word. */
export interface StageApprovalRequest {
  projectId: string;
  /** The stage whose document waits. */
  stageId: string;
  stepId: string;
  streamId: string;
  runId: string;
  primitiveId: PlanPrimitiveId;
  /** Relative to the project's folder. */
  fileName: string;
  filePath: string;
  preview: string;
  previewFormat: 'markdown' | 'json';
  byteSize: number;
  /** Of a canvas. */
  nodeCount?: number;
  edgeCount?: number;
  shots?: ShotSummary[];
  /** What it says otherwise than before. */
  changes?: CanvasChange[];
}

export interface CanvasChange extends WordChange {
  /** The user himself had written what stood there. */
  isByUser?: true;
}

export interface StageApprovalAnswer {
  action: 'approve' | 'revise';
  feedback?: string;
}

/** The question that a project waits with, for windows that come later. */
export type PendingGate =
  | { kind: 'tool'; payload: ToolApprovalRequest }
  | { kind: 'supervisor_suspend'; payload: SupervisorSuspendRequest }
  | { kind: 'stage'; payload: StageApprovalRequest };

/** A run that waits in storage for its answer. */
export interface SuspendedRun {
  runId: string;
  projectId: string;
  stageId: string;
  threadId: string;
  /** The one that it works on. */
  episodeId?: string;
  toolCalls: SuspendedToolCall[];
  suspendedAt?: string;
  /** In milliseconds. */
  createdAt: number;
}

export interface SuspendedToolCall {
  toolCallId: string;
  toolName: string;
  args?: unknown;
  /** Yes when the user is asked to allow the call, no when the tool asks something itself. */
  requiresApproval?: boolean;
  suspendPayload?: Record<string, unknown>;
  askedBy?: string;
  others?: ToolApprovalRequest['others'];
  film?: FilmChange;
}
