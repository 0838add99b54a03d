/*
 * Follows four lists of the queue at once and checks both ways to learn of a change: reading the
 * list directly, and the message to a connected window. The tasks are enqueued in one go, one of
 * each media type, so that a single message for each channel has to cover them.
 */
import { expect, test } from 'vitest';
import { MEDIA_TASK_TYPES } from '../../../common/generation';
import {
  toAudioQueueItem,
  toSfxQueueItem,
  toVideoQueueItem,
  toVoiceCloneQueueItem,
} from '../../../common/tasks';
import { ipc } from '../../../platform/desktop';
import { makeWindow } from '../../../tests/askAsWindow';
import { openMemoryDatabase } from '../../memory';
import { taskQueueService } from '../queue';
import {
  broadcastAudioQueueUpdate,
  broadcastSfxQueue,
  broadcastVideoQueue,
  broadcastVoiceCloneQueue,
} from './broadcasts';
import { followQueue } from './followQueue';

test('each list holds the tasks of its kind and goes to every window once a change', async () => {
  const heard: [string, string[]][] = [];
  const window = makeWindow((channel, payload) => {
    heard.push([
      channel,
      (payload as { tasks: { request: { prompt: string } }[] }).tasks.map((task) => task.request.prompt),
    ]);
  });
  ipc.connect(window);
  await taskQueueService.init(openMemoryDatabase(':memory:'));
  let lists: (() => unknown[])[] = [];
  // Registers all four twice. The second call has to take the place of the first, or each message
  // would be heard two times.
  for (let registration = 0; registration < 2; registration++) {
    lists = [
      followQueue(broadcastVideoQueue, toVideoQueueItem),
      followQueue(broadcastSfxQueue, toSfxQueueItem),
      followQueue(broadcastVoiceCloneQueue, toVoiceCloneQueueItem),
      followQueue(broadcastAudioQueueUpdate, toAudioQueueItem),
    ];
  }

  const lengths = () => lists.map((list) => list().length);
  expect(lengths()).toEqual([0, 0, 0, 0]);
  for (const type of MEDIA_TASK_TYPES) {
    // Never finishes, so that no task changes its state through a result while the lists are
    // compared.
    taskQueueService.registerHandler({ type, run: () => new Promise(() => undefined) });
    // The prompt is the type itself: what the window hears then tells which kinds a list held.
    taskQueueService.enqueue(type, { prompt: type });
  }
  // Who asks right after an order finds it there, told or not.
  expect(lengths()).toEqual([2, 1, 1, 1]);
  await new Promise<void>((told) => void taskQueueService.subscribe(() => told()));
  // A voice clone is listed among the videos, too, which makes the 2 in the lengths.
  expect(heard).toEqual([
    ['video:onQueueUpdated', ['generate-voice-clone', 'generate-video']],
    ['sfx:onQueueUpdated', ['generate-sfx']],
    ['voice-clone:onQueueUpdated', ['generate-voice-clone']],
    ['audio:onQueueUpdated', ['generate-audio']],
  ]);
  // Told by now, the tasks must not be counted a second time.
  expect(lengths()).toEqual([2, 1, 1, 1]);
});
