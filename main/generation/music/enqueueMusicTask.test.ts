/*
 * Checks that simultaneous requests for one node share a task, and that a later request is refused
 * while that task is unfinished.
 */
import { beforeEach, expect, test } from 'vitest';
import { makeProject, useFreshHome } from '../../../tests/projects';
import { openMemoryDatabase } from '../../memory';
import { taskQueueService } from '../../tasks';
import { enqueueAiMusicTaskOnce } from './enqueueMusicTask';

// Never ends, so the node stays busy for the refusal below.
taskQueueService.registerHandler({ type: 'generate-ai-music', run: () => new Promise(() => undefined) });
beforeEach(async () => {
  useFreshHome();
  await makeProject({ id: 'p' }, 2);
  await taskQueueService.init(openMemoryDatabase(':memory:'));
});

const song = {
  projectId: 'p',
  nodeId: 'n',
  duration: 60,
  bpm: 90,
  timesignature: '4',
  language: 'zh',
  caption: 'quiet piano',
  lyrics: '[Verse]',
};

test('two presses at once start one song; another episode has its own', async () => {
  // None is awaited before the next is called, so the second finds the first still being stored.
  const answers = await Promise.all([
    enqueueAiMusicTaskOnce(song),
    enqueueAiMusicTaskOnce({ ...song, episodeId: '' }),
    enqueueAiMusicTaskOnce({ ...song, episodeId: 'ep-002' }),
  ]);
  expect(answers).toEqual(Array(3).fill({ success: true, taskId: expect.any(String) }));
  expect(answers[1]).toEqual(answers[0]);
  // Three calls make two tasks: one shared by the first two, one for ep-002.
  expect(taskQueueService.getQueue()).toHaveLength(2);
  expect(await enqueueAiMusicTaskOnce(song)).toEqual({
    success: false,
    error: '该节点已有进行中的 AI 音乐任务',
  });
  expect(await enqueueAiMusicTaskOnce({ ...song, nodeId: ' ' })).toMatchObject({
    error: 'nodeId is required',
  });
});
