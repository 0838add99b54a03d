/*
 * Connects the IPC channels for voice cloning and multi-speaker dialogue with the task queue. A
 * request passes through a handler made by answer to the enqueue function of its kind, which gives
 * enqueueForNode a callback that builds the task's arguments. Generate and retry share one
 * handler, so a retry is built from its own request just like a first run.
 */
import { type AnswerOf, type AskOf, IPC_CHANNELS, ipcFail } from '../../../bridge';
import { MULTI_DIALOGUE_MODEL_ID } from '../../../common/settings';
import { toVoiceCloneQueueItem } from '../../../common/tasks';
import { answer, registerIpcHandler } from '../../requests';
import {
  broadcastVoiceCloneQueue,
  type EnqueueOptions,
  enqueueForNode,
  followQueue,
  registerQueueRequests,
} from '../../tasks';
import { placeArgs } from '../placeArgs';
import { readRecordings } from './multiDialogueTask';

export function registerVoiceCloneHandlers(): void {
  const { voiceClone } = IPC_CHANNELS;
  const generate = answer('Failed to clone the voice', enqueueCanvasVoiceCloneTask);
  registerIpcHandler(voiceClone.generate, generate);
  registerIpcHandler(voiceClone.retry, generate);
  registerQueueRequests(voiceClone, followQueue(broadcastVoiceCloneQueue, toVoiceCloneQueueItem));
}

export function registerMultiDialogueHandlers(): void {
  const { multiDialogue } = IPC_CHANNELS;
  const generate = answer('Failed to generate the dialogue', enqueueCanvasMultiDialogueTask);
  registerIpcHandler(multiDialogue.generate, generate);
  registerIpcHandler(multiDialogue.retry, generate);
  // Unlike voice cloning, no follower is passed, so nothing here broadcasts this queue.
  registerQueueRequests(multiDialogue);
}

export function enqueueCanvasVoiceCloneTask(
  ask: AskOf<'voice-clone:generate'>,
  options?: EnqueueOptions,
): Promise<AnswerOf<'voice-clone:generate'>> {
  // A missing model becomes an empty text; modelFor receives it when the task is ordered. Keys
  // from placeArgs come last and win over those above.
  const makeArgs = () => ({
    prompt: ask.prompt,
    audioPath: ask.audioPath,
    model: ask.model ?? '',
    ...placeArgs('generate-voice-clone', ask),
  });
  return enqueueForNode('generate-voice-clone', ask, makeArgs, options);
}

export async function enqueueCanvasMultiDialogueTask(
  ask: AskOf<'multi-dialogue:generate'>,
): Promise<AnswerOf<'multi-dialogue:generate'>> {
  // A missing or blank id is answered with a failure before anything is queued.
  if (!ask.nodeId?.trim()) return ipcFail('nodeId is required');
  if (!ask.projectId?.trim()) return ipcFail('projectId is required');
  return enqueueForNode('generate-multi-dialogue', ask, () => ({
    prompt: ask.prompt,
    audioPaths: readRecordings(ask.audioPaths),
    model: ask.model || MULTI_DIALOGUE_MODEL_ID,
    ...placeArgs('generate-multi-dialogue', ask),
  }));
}
