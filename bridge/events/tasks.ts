import type { NodeResult } from '../../common/canvas';
import type {
  AudioQueueItem,
  MediaTaskItem,
  SfxQueueItem,
  VideoQueueItem,
  VoiceCloneQueueItem,
} from '../../common/tasks';

/** A finished task has changed a node of a stored canvas. */
export interface CanvasNodePatch {
  projectId: string;
  /** Absent for the canvas of the project itself. */
  episodeId?: string;
  patch: { nodeId: string } & NodeResult;
}

export interface TaskEvents {
  // Every task of the kind, of every project, oldest first.
  'mediaTask:onQueueUpdated': { tasks: MediaTaskItem[] };
  'video:onQueueUpdated': { tasks: VideoQueueItem[] };
  'sfx:onQueueUpdated': { tasks: SfxQueueItem[] };
  'voice-clone:onQueueUpdated': { tasks: VoiceCloneQueueItem[] };
  'audio:onQueueUpdated': { tasks: AudioQueueItem[] };

  'canvas:onAiVideoPatched': CanvasNodePatch;
  'canvas:onAiSfxPatched': CanvasNodePatch;
  'canvas:onAiVoiceClonePatched': CanvasNodePatch;
  'canvas:onAiMultiDialoguePatched': CanvasNodePatch;
  'canvas:onAiAudioPatched': CanvasNodePatch;
}
