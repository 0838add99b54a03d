/*
 * Connects the speech requests of windows to the queue: an order becomes a 'generate-audio' task,
 * and the queue requests report its progress as audio queue items.
 */
import { type AnswerOf, type AskOf, IPC_CHANNELS } from '../../../bridge';
import { toAudioQueueItem } from '../../../common/tasks';
import { answer, registerIpcHandler } from '../../requests';
import {
  broadcastAudioQueueUpdate,
  type EnqueueOptions,
  enqueueForNode,
  followQueue,
  registerQueueRequests,
} from '../../tasks';
import { placeArgs } from '../placeArgs';
import { DEFAULT_SPEECH_FORMAT } from './speechTask';

export function registerAudioHandlers(): void {
  const { audio } = IPC_CHANNELS;
  const generate = answer('Failed to generate the speech', enqueueCanvasAudioTask);
  registerIpcHandler(audio.generate, generate);
  // A retry carries the whole wish again, so it needs no look at the earlier task.
  registerIpcHandler(audio.retry, generate);
  registerQueueRequests(audio, followQueue(broadcastAudioQueueUpdate, toAudioQueueItem));
}

export function enqueueCanvasAudioTask(
  ask: AskOf<'audio:generate'>,
  options?: EnqueueOptions,
): Promise<AnswerOf<'audio:generate'>> {
  // `??` keeps a speed of 0, while `||` also replaces an empty format. An empty model is left for
  // the task to settle when it runs.
  const makeArgs = () => ({
    prompt: ask.prompt,
    voice: ask.voice,
    speed: ask.speed ?? 1,
    responseFormat: ask.responseFormat || DEFAULT_SPEECH_FORMAT,
    model: ask.model ?? '',
    ...placeArgs('generate-audio', ask),
  });
  return enqueueForNode('generate-audio', ask, makeArgs, options);
}
