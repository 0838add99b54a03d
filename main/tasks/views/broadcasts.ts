import { type CanvasNodePatch, type EventPayload, IPC_CHANNELS } from '../../../bridge';
import { sendToAllWindows } from '../../requests';

const { audio, canvas, mediaTask, sfx, video, voiceClone } = IPC_CHANNELS;

function toAllWindows<C extends string>(channel: C): (payload: EventPayload<C>) => void {
  return (payload) => sendToAllWindows(channel, payload);
}

// The tasks of one kind, all of them: see `followQueue`.
export const broadcastMediaTaskQueue = toAllWindows(mediaTask.onQueueUpdated);
export const broadcastVideoQueue = toAllWindows(video.onQueueUpdated);
export const broadcastSfxQueue = toAllWindows(sfx.onQueueUpdated);
export const broadcastVoiceCloneQueue = toAllWindows(voiceClone.onQueueUpdated);
export const broadcastAudioQueueUpdate = toAllWindows(audio.onQueueUpdated);

// A node of a stored canvas has changed. Send it only after the canvas was written.
export const broadcastAiVideoPatched = toAllWindows(canvas.onAiVideoPatched);
export const broadcastAiSfxPatched = toAllWindows(canvas.onAiSfxPatched);
export const broadcastAiVoiceClonePatched = toAllWindows(canvas.onAiVoiceClonePatched);
export const broadcastAiMultiDialoguePatched = toAllWindows(canvas.onAiMultiDialoguePatched);
export const broadcastAiAudioPatched = toAllWindows(canvas.onAiAudioPatched);

/** A sound from the catalog was put into a node of the project's own canvas. */
export function broadcastSfxNodePatch(projectId: string, patch: CanvasNodePatch['patch']): void {
  broadcastAiSfxPatched({ projectId, patch });
}
