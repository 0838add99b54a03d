import type { MediaTaskItem } from '../../common/tasks';

/** A finished task has changed a node of a stored canvas. */
export interface CanvasNodePatch {
  projectId: string;
  /** Absent for the canvas of the project itself. */
  episodeId?: string;
  patch: {
    nodeId: string;
    status: 'done' | 'error';
    resultVideoUrl?: string;
    resultAudioPath?: string;
    /** Seconds. */
    resultDuration?: number;
    errorMessage?: string;
  };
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
