import { rmSync } from 'node:fs';
import { beforeAll, expect, test } from 'vitest';
import { ask, dataOf } from '../../../tests/askAsWindow';
import { startOrchestratorStudio } from '../../../tests/orchestratorStudio';
import { getProjectDir } from '../../projects';
import { DirectChats } from '../sessions/DirectChats';
import type { ChatServices } from './ChatServices';
import { registerRunHandlers } from './registerRunHandlers';

const studio = startOrchestratorStudio();
beforeAll(async () => {
  await studio.open();
  const getAgent = (id: string) => studio.studio.agent({ id });
  const directChats = new DirectChats(studio.chat.sessions, { getAgent });
  registerRunHandlers({ chat: studio.chat, runs: studio.runs, directChats } as ChatServices);
});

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
  const sent = ask('chat:sendMessage', { projectId, stageId, message: 'Hello', agentId, streamId, ...more });
  await dataOf(ask('chat:abortStream', { projectId, streamId }));
  await dataOf(sent);
  await studio.finish(projectId);
  expect(studio.told(agentId)).toEqual([]);
  const { messages } = await studio.chat.sessions.getSession(projectId, stageId);
  expect(messages[0]).toMatchObject({ role: 'user', content: 'Hello' });
  expect(messages.slice(1).every(({ isInterrupted }) => isInterrupted)).toBe(true);
});

test('a deleted project takes no messages', async () => {
  const projectId = await studio.project();
  rmSync(getProjectDir(projectId), { recursive: true });
  const message = { projectId, stageId: 'topic', message: 'Hello', ...ids('gone') };
  await expect(dataOf(ask('chat:enqueueOrchestratorRun', message))).rejects.toThrow('项目不存在');
  expect(studio.runs.getState(projectId).phase).toBe('idle');
  expect(studio.told('orchestrator')).toEqual([]);
});
