/*
 * Sends messages through the run handlers as the window would, and checks which runs begin, for
 * which episode, and what is left after a stop or a refusal. All tests share one studio with a
 * scripted model, and each asks it for a project. A scripted question holds a run open, which
 * gives the test time to queue another message, switch the open episode or abort. After that the
 * run is finished, so that nothing is still at work when the next step looks at the results.
 */
import { rmSync } from 'node:fs';
import { beforeAll, expect, test } from 'vitest';
import { ask, dataOf } from '../../../tests/askAsWindow';
import { startOrchestratorStudio } from '../../../tests/orchestratorStudio';
import { makeProject } from '../../../tests/projects';
import { getProjectDir } from '../../projects';
import { TOOL_IDS } from '../../tools';
import { DirectChats } from '../sessions/DirectChats';
import { agentStatusTracker } from '../status/AgentStatusTracker';
import type { ChatServices } from './ChatServices';
import { registerRunHandlers } from './registerRunHandlers';

const studio = startOrchestratorStudio();
beforeAll(async () => {
  await studio.open();
  const getAgent = (id: string) => studio.studio.agent({ id });
  const directChats = new DirectChats(studio.chat.sessions, { getAgent });
  // Only these three services are there, and the cast hides the rest: a handler that reaches for
  // another one finds undefined.
  registerRunHandlers({ chat: studio.chat, runs: studio.runs, directChats } as ChatServices);
});

/**
 * Derives all ids from one name, so a later step can stop a stream or send a message again by that
 * name alone. A name used twice would mean the same message.
 */
const ids = (name: string) => ({
  streamId: `stream-${name}`,
  userMessageId: `user-${name}`,
  assistantMessageId: `reply-${name}`,
});

test.each([
  { agentId: 'orchestrator', stageId: 'topic' },
  { agentId: 'researcher', stageId: 'research' },
])('a stop right behind a message to the $agentId asks no model', async ({ agentId, stageId }) => {
  const projectId = await studio.project();
  const { streamId, ...more } = ids(agentId);
  // Not awaited on purpose: the stop has to go out while the message is still on its way.
  const sent = ask('chat:sendMessage', { projectId, stageId, message: 'Hello', agentId, streamId, ...more });
  await dataOf(ask('chat:abortStream', { projectId, streamId }));
  await dataOf(sent);
  await studio.finish(projectId);
  expect(studio.told(agentId)).toEqual([]);
  const { messages } = await studio.chat.sessions.getSession(projectId, stageId);
  expect(messages[0]).toMatchObject({ role: 'user', content: 'Hello' });
  // Holds for an empty list as well. There need not be a reply, but one that exists must be marked
  // as interrupted.
  expect(messages.slice(1).every(({ isInterrupted }) => isInterrupted)).toBe(true);
});

test('a deleted project takes no messages', async () => {
  const projectId = await studio.project();
  // Only the folder is removed, so the handler gets an id that was valid a moment ago.
  rmSync(getProjectDir(projectId), { recursive: true });
  const message = { projectId, stageId: 'topic', message: 'Hello', ...ids('gone') };
  await expect(dataOf(ask('chat:enqueueOrchestratorRun', message))).rejects.toThrow('项目不存在');
  expect(studio.runs.getState(projectId).phase).toBe('idle');
  expect(studio.told('orchestrator')).toEqual([]);
});

test('a message is for the episode that was open when it was sent, or that it names', async () => {
  const projectId = await studio.project({ activeEpisodeId: 'ep-001' }, 2);
  // Collects the starts in the order they happen, which shows when a waiting run got its turn.
  const begun: string[] = [];
  const stop = agentStatusTracker.subscribe(
    ({ type, agentId, episodeId }) => type === 'started' && begun.push(`${agentId} ${episodeId}`),
  );
  const say = (name: string, more: object = {}) => {
    const message = { projectId, stageId: 'topic', message: 'Hello', ...ids(name), ...more };
    return dataOf(ask('chat:sendMessage', { agentId: 'orchestrator', ...message }));
  };
  // The question keeps the first run open, so the second message to the orchestrator has to wait
  // behind it.
  studio.script({ toolCalls: [{ name: TOOL_IDS.confirmCreativeChoices, arguments: { message: 'Which?' } }] });
  await say('asks');
  await studio.question(projectId);
  await say('waits');
  // Making the project again under the same id opens ep-002 while that message is still waiting.
  await makeProject({ id: projectId, projectType: 'tvc', activeEpisodeId: 'ep-002' }, 2);
  // The named episode wins over the open one. The next message names none and gets ep-002.
  await say('named', { agentId: 'researcher', episodeId: 'ep-001' });
  await say('open', { agentId: 'researcher' });
  // Answering the question lets the first run end and the waiting one begin. It is the last entry
  // below, and still has ep-001, because its episode was settled when it was sent and not when it
  // started.
  await studio.finish(projectId, () => ({ userInput: 'This one' }));
  stop();
  expect(begun).toEqual([
    'orchestrator ep-001',
    'researcher ep-001',
    'researcher ep-002',
    'orchestrator ep-001',
  ]);
  await expect(say('gone', { episodeId: 'ep-009' })).rejects.toThrow('那一集已经不在了');
});

test('who asks again, or goes on with what was broken off, means its episode, as long as there is one', async () => {
  const projectId = await studio.project({ activeEpisodeId: 'ep-001' }, 2);
  const begun: (string | undefined)[] = [];
  const stop = agentStatusTracker.subscribe(
    ({ type, episodeId }) => type === 'started' && begun.push(episodeId),
  );
  const say = (name: string, message: string, more: object = {}) => {
    const request = { projectId, stageId: 'topic', message, ...ids(name), ...more };
    return dataOf(ask('chat:sendMessage', { agentId: 'orchestrator', ...request }));
  };
  // Waits for the question first, so the run is surely at work and its episode can be read before
  // the abort. Finishing then clears the way for the next message.
  const breakOff = async (name: string) => {
    await studio.question(projectId);
    expect(studio.runs.getState(projectId).episodeId).toBe('ep-001');
    await dataOf(ask('chat:abortStream', { projectId, streamId: `stream-${name}` }));
    await studio.finish(projectId);
  };
  const asks = { toolCalls: [{ name: TOOL_IDS.confirmCreativeChoices, arguments: { message: 'Which?' } }] };
  studio.script(asks);
  await say('first', 'Hello');
  await breakOff('first');
  const { episodes } = await makeProject({ id: projectId, activeEpisodeId: 'ep-002' }, 2);
  studio.script(asks);
  // The text means "continue". It takes up the run that was broken off, so ep-001 holds although
  // the request names ep-002.
  await say('second', '继续', { episodeId: 'ep-002' });
  await breakOff('second');
  studio.script(asks);
  // Carries the user message id of the second request, so it is the same message asked again, and
  // it keeps the episode that one had.
  await say('third', '继续', { episodeId: 'ep-002', userMessageId: 'user-second' });
  await breakOff('third');
  stop();
  expect(begun).toEqual(['ep-001', 'ep-001', 'ep-001']);
  // The project's record, which the model may read, names the other one.
  expect(JSON.stringify(studio.told('orchestrator').at(-1))).toContain('episodeId: ep-001');

  // Drops the first episode, ep-001. The chat would go on with it, so the message is refused even
  // though ep-002 exists and is named.
  await makeProject({ id: projectId, activeEpisodeId: 'ep-002', episodes: episodes?.slice(1) });
  // Taken before the refused message, to show that a refusal adds nothing to the chat.
  const before = await studio.chat.sessions.getHistory(projectId, 'topic');
  await expect(say('gone', '继续', { episodeId: 'ep-002' })).rejects.toThrow('那一集已经不在了');
  expect(await studio.chat.sessions.getHistory(projectId, 'topic')).toEqual(before);
});

test('who goes on with the plan of a whole series does not begin with the open episode', async () => {
  const projectId = await studio.project({ projectType: 'short-drama', activeEpisodeId: 'ep-001' }, 2);
  // The first message plans the whole series and the two after it continue that. The last one
  // sends the message of the third again.
  for (const [name, message] of Object.entries({
    plan: '策划全剧',
    more: '继续',
    last: '继续',
    again: '继续',
  })) {
    const asks = { name: TOOL_IDS.confirmCreativeChoices, arguments: { message: 'Which?' } };
    studio.script({ toolCalls: [asks] });
    const request = { projectId, stageId: 'topic', message, ...ids(`series-${name}`) };
    if (name === 'again') {
      request.userMessageId = ids('series-last').userMessageId;
      // The episode that was open then is gone, and was not what it was about.
      const { episodes } = await makeProject({ id: projectId, projectType: 'short-drama' }, 2);
      await makeProject({ id: projectId, projectType: 'short-drama', episodes: episodes?.slice(1) });
    }
    // Every request names ep-001, as a window with that episode open would. The plan belongs to no
    // single episode, so the run must not take it over, and with ep-001 gone the last one must
    // still start.
    await dataOf(ask('chat:enqueueOrchestratorRun', { ...request, episodeId: 'ep-001' }));
    await studio.question(projectId);
    expect(studio.runs.getState(projectId)).not.toHaveProperty('episodeId', 'ep-001');
    await dataOf(ask('chat:abortStream', { projectId, streamId: request.streamId }));
    await studio.finish(projectId);
  }
});
