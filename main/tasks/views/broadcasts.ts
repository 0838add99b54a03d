import { type CanvasNodePatch, type EventPayload, type Events, IPC_CHANNELS } from '../../../bridge';
import type { NodeEvent } from '../../../common/generation';
import { sendToAllWindows } from '../../requests';

const { audio, mediaTask, sfx, video, voiceClone } = IPC_CHANNELS;

function toAllWindows<C extends keyof Events>(channel: C): (payload: EventPayload<C>) => void {
  return (payload) => sendToAllWindows(channel, payload);
}

// The tasks of one kind, all of them: see `followQueue`.
export const broadcastMediaTaskQueue = toAllWindows(mediaTask.onQueueUpdated);
export const broadcastVideoQueue = toAllWindows(video.onQueueUpdated);
export const broadcastSfxQueue = toAllWindows(sfx.onQueueUpdated);
export const broadcastVoiceCloneQueue = toAllWindows(voiceClone.onQueueUpdated);
export const broadcastAudioQueueUpdate = toAllWindows(audio.onQueueUpdated);

/** A node of a stored canvas has changed. Send it only after the canvas was written. */
export function broadcastNodePatch(event: NodeEvent, patch: CanvasNodePatch): void {
  sendToAllWindows(IPC_CHANNELS.canvas[event], patch);
}
