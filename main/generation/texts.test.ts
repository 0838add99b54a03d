/*
 * Tests what yields words and no file: texts for nodes, descriptions of pictures and drafts of
 * songs. The first two are tasks, awaited through `ended`, which the complete hook fills. The
 * drafts are answered directly and stream events to the window while they grow. Texts come from a
 * mocked writer, the rest from the double of the gateway.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import type { AiMusicFillEvent } from '../../bridge';
import type { BackgroundTask } from '../../common/tasks';
import { ipc } from '../../platform/desktop';
import { ask, makeWindow } from '../../tests/askAsWindow';
import { type Doubles, picture, startDoubles } from '../../tests/doubles';
import { makeProject, putFile } from '../../tests/projects';
import { openMemoryDatabase } from '../memory';
import { taskQueueService } from '../tasks';
import { registerGenerationHandlers, registerGenerationTasks, type WriteText } from '.';

let doubles: Doubles;
let stop: () => void;
const ended: BackgroundTask[] = [];
/**
 * Has no answer of its own: each test gives it one answer per order.
 */
const writeText = vi.fn<WriteText>();
beforeAll(async () => {
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  registerGenerationTasks({ writeText });
  registerGenerationHandlers();
  // Set before the queue is opened, so that no ending goes unrecorded.
  taskQueueService.registerTaskCompleteHook((task) => void ended.push(task));
  stop = await taskQueueService.init(openMemoryDatabase(':memory:'));
  await makeProject({ id: 'p' }, 2);
  putFile('p', 'assets/images/cat.png', await picture('64x32'));
});
afterAll(async () => {
  stop();
  await doubles.stop();
});

/**
 * Looks the task up by id, as `ended` also holds the tasks of earlier tests. A refused order
 * throws its error at once instead of waiting for a task that does not exist.
 */
const end = async (answer: Awaited<ReturnType<typeof ask<'text:generate'>>>) => {
  if (!answer.success) throw new Error(answer.error);
  const find = () => ended.find((task) => task.id === answer.taskId);
  return vi.waitFor(() => find() ?? Promise.reject(new Error('Still running')));
};

test('a node has a text written, and learns why when there is none', async () => {
  const wish = { projectId: 'p', nodeId: 'poem', episodeId: 'ep-002', prompt: 'A poem', skillId: 'verse' };
  writeText.mockResolvedValueOnce({ success: true, text: 'Rain.' });
  expect(await end(await ask('text:generate', wish))).toMatchObject({
    status: 'completed',
    args: { nodeId: 'poem', episodeId: 'ep-002', label: 'AI Text' },
    result: { text: 'Rain.', paths: [] },
  });
  expect(writeText).toHaveBeenCalledWith(
    expect.objectContaining({ prompt: 'A poem', skillId: 'verse', episodeId: 'ep-002' }),
  );
  // The same node orders again, now that its first task has ended, and the writer's own reason
  // must reach the task.
  writeText.mockResolvedValueOnce({ success: false, error: 'Agent returned empty text' });
  expect(await end(await ask('text:generate', wish))).toMatchObject({
    status: 'failed',
    error: 'Agent returned empty text',
  });
});

test('a picture is described by a model that sees', async () => {
  const answer = { analysis: ' 风格：简洁 ', prompt: 'a plain cat' };
  // The model answers in a code fence and pads the analysis with spaces; both must be gone from
  // the result.
  doubles.gateway.chat.reply({ model: 'eye-1' }, { text: `\`\`\`json\n${JSON.stringify(answer)}\n\`\`\`` });
  const wish = { projectId: 'p', episodeId: 'ep-002', nodeId: 'cat', model: 'eye-1' };
  const task = await end(await ask('image:reversePrompt', { ...wish, imageUrl: 'asset://p/images/cat.png' }));
  expect(task).toMatchObject({
    status: 'completed',
    args: { episodeId: 'ep-002' },
    result: { analysis: '风格：简洁', prompt: 'a plain cat', text: 'a plain cat', paths: [] },
  });

  // A web address is refused before the gateway is asked, so the number of requests must not
  // change.
  const before = doubles.gateway.requests.length;
  const failed = await end(
    await ask('image:reversePrompt', { ...wish, imageUrl: 'https://host.example/cat.png' }),
  );
  expect(failed).toMatchObject({ status: 'failed', error: 'Invalid asset URL scheme' });
  expect(doubles.gateway.requests).toHaveLength(before);
});

describe('a song is filled in', () => {
  // Calls the channel with a window of its own, so `events` holds what this one call sent. The
  // payload is spread last and could replace the chat model.
  const fill = async (payload: object) => {
    const events: AiMusicFillEvent[] = [];
    const window = makeWindow((_channel, event) => void events.push(event as AiMusicFillEvent));
    const answer = await ipc.invoke(window, 'ai-music:fill', { chatModel: 'chat-1', ...payload });
    return { answer, events };
  };

  test('from a sentence, before the eyes of the window', async () => {
    // Each field tests a rule of the draft: 600 seconds are cut to 240, a bpm given as a string is
    // dropped, 'EN' becomes 'en' and the empty tag disappears.
    const song = { duration: 600, bpm: '120', language: 'EN', tags: ['a', '', 'b'] };
    // The reply is tied to a message with the prompt already trimmed; the wish below has spaces
    // around it.
    doubles.gateway.chat.reply({ last: 'User request: a sad song\nCurrent node' }, { json: song });
    const current = { caption: 'old' };
    const { answer, events } = await fill({ fillId: 'f', prompt: ' a sad song ', current });
    expect(answer).toEqual({ success: true, draft: { duration: 240, language: 'en', tags: ['a', 'b'] } });
    // The last delta carries the whole answer as the model wrote it, before any of it is
    // corrected.
    expect(events.at(-2)).toEqual({ fillId: 'f', type: 'delta', accumulated: JSON.stringify(song) });
    expect(events.at(-1)).toEqual({ fillId: 'f', type: 'done' });
    const [system, user] = (doubles.gateway.requests.at(-1)!.json as { messages: { content: string }[] })
      .messages;
    // The limits have to be written into the instructions, in this order; the `s` flag lets the
    // match run over line breaks.
    expect(system!.content).toMatch(/5 to 240.+60 to 220/s);
    // A leftover '{{' would mean that a placeholder of the template was not filled in.
    expect(system!.content).not.toContain('{{');
    expect(user!.content).toContain('{"caption":"old"}');
  });

  test('from an answer in a code fence, with words around it', async () => {
    // The comma after 90 is not valid JSON, and words stand on both sides of the fence; the draft
    // must be read all the same.
    const text = 'Here you are:\n```json\n{"caption": "calm", "bpm": 90,}\n```\nEnjoy!';
    doubles.gateway.chat.reply({}, { text });
    expect((await fill({ fillId: 'f', prompt: 'x' })).answer).toEqual({
      success: true,
      draft: { caption: 'calm', bpm: 90 },
    });
  });

  test('or the window hears why not', async () => {
    // Holds no JSON at all, so there is nothing to make a draft from.
    doubles.gateway.chat.reply({}, { text: 'Sure! Here is your song.' });
    const { answer, events } = await fill({ fillId: 'f', prompt: 'x' });
    expect(answer).toMatchObject({ success: false });
    // The window gets the same reason twice: as the last event and as the answer.
    expect(events.at(-1)).toEqual({
      fillId: 'f',
      type: 'error',
      error: (answer as { error: string }).error,
    });
    // A fillId of spaces counts as missing and is refused before any event is sent.
    expect(await fill({ fillId: ' ', prompt: 'x' })).toEqual({
      answer: { success: false, error: 'fillId is required' },
      events: [],
    });
  });
});
