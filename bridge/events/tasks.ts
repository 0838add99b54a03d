import type { NodeResult } from '../../common/canvas';
import type { MediaTaskItem } from '../../common/tasks';

/** A finished task has changed a node of a stored canvas. */
export interface CanvasNodePatch {
  projectId: string;
  /** Absent for the canvas of the project itself. */
  episodeId?: string;
  patch: { nodeId: string } & NodeResult;
}

export interface TaskEvents {
  /** Every media task of every project, oldest first. */
  'mediaTask:onQueueUpdated': { tasks: MediaTaskItem[] };
  'canvas:onAiVideoPatched': CanvasNodePatch;
  'canvas:onAiSfxPatched': CanvasNodePatch;
  'canvas:onAiVoiceClonePatched': CanvasNodePatch;
  'canvas:onAiMultiDialoguePatched': CanvasNodePatch;
  'canvas:onAiAudioPatched': CanvasNodePatch;
}
