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

/** The fields of a song that a model writes, as its answer grows. */
export type AiMusicFillEvent = { fillId: string } & (
  | { type: 'delta'; accumulated: string }
  | { type: 'done' }
  | { type: 'error'; error: string }
);

export interface TaskEvents {
  // Every task of the kind, of every project, oldest first.
  'mediaTask:onQueueUpdated': { tasks: MediaTaskItem[] };
  'video:onQueueUpdated': { tasks: VideoQueueItem[] };
  'sfx:onQueueUpdated': { tasks: SfxQueueItem[] };
  'voice-clone:onQueueUpdated': { tasks: VoiceCloneQueueItem[] };
  'audio:onQueueUpdated': { tasks: AudioQueueItem[] };

  /** Goes to the window that asked. */
  'ai-music:onFillStream': AiMusicFillEvent;

  'canvas:onAiVideoPatched': CanvasNodePatch;
  'canvas:onAiSfxPatched': CanvasNodePatch;
  'canvas:onAiVoiceClonePatched': CanvasNodePatch;
  'canvas:onAiMultiDialoguePatched': CanvasNodePatch;
  'canvas:onAiAudioPatched': CanvasNodePatch;
}
