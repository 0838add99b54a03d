/*
 * Runs direct chats and one-off text generation against a scripted gateway and checks what the
 * window sees, what the history keeps and what the model was sent. Replies are queued per model
 * before the call that uses them, and the talk helper then drives one message through DirectChats
 * and collects its events as short strings. The gateway, studio, sessions and chats are shared by
 * the tests, so stages get their own names to keep histories apart, and requests to the gateway
 * pile up from test to test.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { z } from 'zod';
import { defineTool } from '../../../platform/agents';
import { startGateway, startStudio } from '../../../platform/agents/testing/studio';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { initChatSchema } from '../../memory';
import type { AgentAccess } from './agentAccess';
import { ChatSessions } from './ChatSessions';
import { type DirectChatRequest, DirectChats } from './DirectChats';
import { generateText } from './generateText';

const gateway = startGateway();
const studio = startStudio(gateway);
/**
 * Echoes the path and records its calls, which shows whether the tool really ran after the user's
 * answer.
 */
const written = vi.fn(async ({ path }: { path: string }) => ({ success: true, path }));
let sessions: ChatSessions;
let chats: DirectChats;
let access: AgentAccess;

beforeAll(async () => {
  useFreshHome();
  await makeProject({ id: 'p' });
  putFile('p', 'topic.md', 'About tea');
  // The tables must exist before the first chat is stored or read.
  initChatSchema(studio.database);
  const inputSchema = z.object({ path: z.string() });
  // Because this tool requires approval, a scripted call to it makes the chat stop and ask, which
  // the approval tests rely on.
  const write = defineTool({
    id: 'write_it',
    description: '',
    inputSchema,
    requireApproval: true,
    execute: written,
  });
  const agents = ['researcher', 'viral-writer', 'text-generator'].map((id) =>
    studio.agent({ id, tools: { write } }),
  );
  studio.start({ agents });
  // The agent is looked up in the runtime at each call, not captured here.
  access = { getAgent: (id) => studio.runtime.getAgent(id) };
  sessions = new ChatSessions(studio.database);
  chats = new DirectChats(sessions, access);
});
afterAll(() => vi.restoreAllMocks());

/** Talks in the chat of a stage, and tells what the window sees; `answer` is the user's to the agent's question. */
async function talk(stageId: string, more: Partial<DirectChatRequest>, answer?: (callId: string) => void) {
  // Derived from the stage so that a test can name the stream itself: stage "research" is answered
  // or aborted as "stream-research".
  const streamId = `stream-${stageId}`;
  const seen: string[] = [];
  // The overrides come last, so a test can replace even the project, as the one about the series
  // does.
  const request = { projectId: 'p', stageId, streamId, message: 'hello', ...more };
  await chats.sendMessage(request, {
    // A chunk with a stage status reads like "done research"; one without is trimmed to its bare
    // type, like "user-decision".
    streamMessage: ({ chunk }) => void seen.push(`${chunk.type} ${chunk.stageStatus ?? ''}`.trim()),
    toolApprovalRequest: ({ toolCallId, args }) => {
      seen.push(`asks ${JSON.parse(args).path}`);
      answer?.(toolCallId);
    },
  });
  return seen;
}
const broken = { text: 'half of what there was to say', stream: { breakAfter: 3 } };
/**
 * Takes the last message of either role, so when no reply was kept this is the user's own message.
 */
const replyIn = async (stageId: string) => (await sessions.getHistory('p', stageId)).at(-1)!;

test('two agents wait for the user at once, and each gets its own answer', async () => {
  const asks = (path: string) => ({ toolCalls: [{ name: 'write_it', arguments: { path } }] });
  gateway.chat.reply({ model: 'researcher' }, asks('a.md'), { text: 'left alone' });
  gateway.chat.reply({ model: 'viral-writer' }, asks('b.md'), { text: 'written' });
  const calls: string[] = [];
  const wait = (id: string) => void calls.push(id);
  // The second attachment id points out of the project; the exact text expected at the end of this
  // test has room for the topic alone.
  const first = talk('research', { agentId: 'researcher', attachmentStageIds: ['topic', '../secret'] }, wait);
  // Waiting for the first question before starting the second chat fixes the order: calls[0]
  // belongs to research, calls[1] to script.
  await vi.waitFor(() => expect(calls).toHaveLength(1));
  const second = talk('script', {}, wait);
  await vi.waitFor(() => expect(calls).toHaveLength(2));
  // A call id from another stream is refused and stays pending, since the same id is accepted two
  // lines on under its own stream.
  expect(chats.answerApproval('stream-research', calls[1]!, true)).toBe(false);
  expect(chats.answerApproval('stream-research', calls[0]!, false)).toBe(true);
  expect(chats.answerApproval('stream-script', calls[1]!, true)).toBe(true);

  expect(await first).toEqual(expect.arrayContaining(['asks a.md', 'user-decision', 'done research']));
  await second;
  // Only the approved call reached the tool; the refused a.md never did, though its agent still
  // went on to answer.
  expect(written.mock.calls.map(([input]) => input)).toEqual([{ path: 'b.md' }]);
  expect(await replyIn('research')).toMatchObject({ content: 'left alone' });
  expect(await replyIn('script')).toMatchObject({ content: 'written', toolCalls: [{ status: 'complete' }] });
  const { messages } = gateway.asked('researcher')[0]!;
  expect(messages.at(-1)!.content).toBe('Attached stage docs:\n\n--- Stage: topic (topic) ---\nAbout tea');
});

test('documents that are attached in a series are those of its episode', async () => {
  await makeProject({ id: 'series', activeEpisodeId: 'ep-002' }, 2);
  // Each file holds its own path as content, so the text sent to the model tells which copy was
  // read.
  for (const path of ['script.md', 'episodes/ep-002/script.md', 'research.md']) putFile('series', path, path);
  gateway.chat.reply({ model: 'researcher' }, { text: 'Read.' });
  const attachmentStageIds = ['script', 'research'];
  await talk('attached', { projectId: 'series', agentId: 'researcher', attachmentStageIds });
  const told = gateway
    .asked('researcher')
    .at(-1)!
    .messages.map(({ content }) => String(content));
  // With the m and g flags this collects lines that are nothing but a path ending in .md; the
  // stage headings contain spaces and drop out. The script comes from the active episode, while
  // research.md comes from the project's root.
  expect(told.find((text) => text.startsWith('Attached'))?.match(/^\S+\.md$/gm)).toEqual([
    'episodes/ep-002/script.md',
    'research.md',
  ]);
});

test('a reply that breaks off is kept with its error, and one that is stopped is not kept', async () => {
  gateway.chat.reply({ model: 'researcher' }, broken);
  const seen = await talk('broken', { agentId: 'researcher' });
  expect(seen.at(-1)).toBe('error');
  expect((await replyIn('broken')).parts!.at(-1)!.type).toBe('error');

  gateway.chat.reply({ model: 'researcher' }, { text: 'Half a', finishReason: 'length' });
  expect((await talk('cut', { agentId: 'researcher' })).at(-1)).toBe('error');
  // The arrays must have equal length, so the empty object stands for one part of any kind,
  // followed by the error and nothing more.
  expect(await replyIn('cut')).toMatchObject({ content: 'Half a', parts: [{}, { type: 'error' }] });

  gateway.chat.reply(
    { model: 'researcher' },
    { toolCalls: [{ name: 'write_it', arguments: { path: 'c' } }] },
  );
  // Aborts from inside the approval question, while the run is waiting for its answer.
  const stopped = await talk('stopped', { agentId: 'researcher' }, () => chats.abort('stream-stopped'));
  expect(stopped.at(-1)).toBe('done');
  // The question is still the last message, so no reply was stored after it.
  expect(await replyIn('stopped')).toMatchObject({ role: 'user' });
});

test('a wait for the model is told, and what it thought before does not count', async () => {
  const thought = (text: string) => ({ choices: [{ delta: { reasoning_content: text } }] });
  const answer = (...data: object[]) => ({
    headers: { 'content-type': 'text/event-stream' },
    body: data.map((one) => `data: ${JSON.stringify(one)}\n\n`).join(''),
  });
  const end = { choices: [{ delta: { content: 'Tea.' }, finish_reason: 'stop' }] };
  // The first answer ends after a thought, with no finish reason, so the request is made again and
  // takes the second answer.
  gateway.answer({ body: { model: 'researcher' } }, answer(thought('Half a')));
  gateway.answer({ body: { model: 'researcher' } }, answer(thought('A whole thought'), end));
  const seen = await talk('waits', { agentId: 'researcher' });
  // The exact list shows that no text came from the first attempt; the stored reasoning below is
  // likewise that of the second alone.
  expect(seen).toEqual(['stream-notice', 'stream-notice', 'text', 'done waits']);
  expect(await replyIn('waits')).toMatchObject({ content: 'Tea.', reasoningContent: 'A whole thought' });
});

test('thoughts that only their end shows leave the reply, and no thought goes back to the service', async () => {
  gateway.chat.reply(
    { model: 'researcher' },
    { text: 'What now? Tea!</think>Tea.', stream: { letters: 4 } },
    { text: 'With milk.' },
  );
  const seen = await talk('thinks', { agentId: 'researcher' });
  // The closing tag has no opening one, so text already shown turns out to be thought and has to
  // be withdrawn from the window.
  expect(seen).toContain('text-taken-back');
  expect(await replyIn('thinks')).toMatchObject({
    content: 'Tea.',
    parts: [{ type: 'text', content: 'Tea.' }],
    reasoningContent: 'What now? Tea!',
  });
  // A second message in the same stage makes the chat send its history, where the earlier answer
  // must appear without its reasoning.
  await talk('thinks', { agentId: 'researcher' });
  const [last] = gateway.asked('researcher').slice(-1);
  expect(last?.messages).toContainEqual({ role: 'assistant', content: 'Tea.' });
  gateway.chat.reply({ model: 'text-generator' }, { text: 'Short.</think>A slogan', stream: { letters: 4 } });
  const slogan = await generateText(access, { prompt: 'a slogan', projectId: 'p' });
  expect(slogan).toEqual({ success: true, text: 'A slogan' });
});

test('a skill for one text on the canvas is not activated in the next one', async () => {
  gateway.chat.reply({ model: 'text-generator' }, { text: 'One.' }, { text: 'Two.' });
  const withSkill = { ...access, describeActiveSkills: async () => 'Activated: rhymes' };
  await generateText(withSkill, { prompt: 'with it', projectId: 'p', skillId: 'rhymes' });
  await generateText(withSkill, { prompt: 'without', projectId: 'p' });
  // Earlier tests may have asked this model too, so the two requests are counted from the end.
  const told = gateway.asked('text-generator').map(({ messages }) => JSON.stringify(messages));
  expect(told.at(-2)).toContain('Activated: rhymes');
  // The earlier prompt is still sent along, so the texts share a history; the skill's instructions
  // are the part that must not carry over.
  expect(told.at(-1)).toContain('with it');
  expect(told.at(-1)).not.toContain('Activated');
});

test('a text is written in one go, or not at all', async () => {
  const write = (prompt: string, signal?: AbortSignal) =>
    generateText(access, { prompt, projectId: 'p', signal });
  gateway.chat.reply({ model: 'text-generator' }, { text: ' A slogan ' });
  // The spaces around the text survive: the result is passed on untrimmed.
  expect(await write('a slogan')).toEqual({ success: true, text: ' A slogan ' });
  // A prompt of blanks alone counts as missing. Neither this call nor the next, whose signal is
  // aborted beforehand, has a reply queued.
  expect(await write('  ')).toEqual({ success: false, error: 'Prompt is required' });
  expect(await write('late', AbortSignal.abort())).toEqual({ success: false, error: 'Aborted' });
  gateway.chat.reply({ model: 'text-generator' }, broken);
  expect(await write('another')).toMatchObject({ success: false });
  gateway.chat.reply({ model: 'text-generator' }, { text: 'Half a', finishReason: 'length' });
  // A text cut off at the length limit is a failure, and the half that arrived is not handed out
  // as a success.
  expect(await write('a novel')).toMatchObject({ success: false, error: expect.stringContaining('改短') });
  gateway.chat.reply({ model: 'text-generator' }, { refusal: 'I cannot help with that.' });
  expect(await write('a scandal')).toMatchObject({ success: false, error: expect.stringContaining('审核') });
});
