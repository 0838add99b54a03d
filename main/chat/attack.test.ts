import { beforeAll, expect, test } from 'vitest';
import { until } from '../../platform/agents/testing/studio';
import { delegate, PLAN_TEXTS, startOrchestratorStudio } from '../../tests/orchestratorStudio';
import { forgetAgentWork } from '../maintenance';
import { TOOL_IDS } from '../tools';
import { deleteProjectRows } from '../projects/changeProject';
import { revertChat } from './requests/takeBackMessages';

import { appendFileSync } from 'node:fs';
const say = (...a: unknown[]) => appendFileSync('/tmp/attack-out.txt', a.map((x) => typeof x === 'string' ? x : JSON.stringify(x)).join(' ') + '\n');
const studio = startOrchestratorStudio();
beforeAll(() => studio.open());
const ask = { toolCalls: [{ name: TOOL_IDS.confirmCreativeChoices, arguments: { message: '选哪个？' } }] };
const rowsOf = (projectId: string) => {
  const { database } = studio.studio;
  const tables = database.execute<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table'").rows;
  const found: Record<string, number> = {};
  for (const { name } of tables) {
    const rows = database.execute(`SELECT * FROM "${name}"`).rows;
    const n = rows.filter((row) => Object.entries(row).some(([k, v]) => k !== 'snapshot' && String(v).includes(projectId))).length;
    if (n) found[name] = n;
  }
  return found;
};

test('stop while a resumed run prepares leaves no ghost', async () => {
  const projectId = await studio.project();
  studio.script(ask, { text: '好。' });
  studio.say(projectId, '开始');
  await studio.question(projectId);
  await studio.restart({ killed: true });
  await studio.answer(projectId, { userInput: 'a' });
  await studio.runs.abort(studio.runs.getState(projectId).activeStreamId!);
  await studio.finish(projectId);
  await studio.restart({ killed: true });
  expect(studio.runs.getState(projectId).phase).toBe('idle');
});

test('delete the project under a run', async () => {
  const projectId = await studio.project();
  studio.script({ toolCalls: [delegate('researcher')] }, { text: '好。' });
  studio.says('researcher', { text: '很长的回答。'.repeat(200), stream: { letters: 1, pause: 5 } });
  studio.say(projectId, '开始');
  await until(() => studio.events.some(({ channel }) => channel === 'chat:workflow-chunk'), 'it talks');
  await studio.runs.endProject(projectId);
  forgetAgentWork(studio.studio.database, projectId);
  deleteProjectRows(studio.studio.database, projectId);
  await new Promise((d) => setTimeout(d, 1500));
  expect(rowsOf(projectId)).toEqual({});
});

test('revert a running reply with an agent at work', async () => {
  const projectId = await studio.project();
  studio.script({ text: '第一个回答' });
  studio.say(projectId, '第一');
  await studio.finish(projectId);
  await new Promise((d) => setTimeout(d, 5));
  const before = rowsOf(projectId);
  studio.script({ toolCalls: [delegate('researcher')] }, { text: '好。' });
  studio.says('researcher', { toolCalls: [{ name: TOOL_IDS.commitPlanArtifact, arguments: { content: PLAN_TEXTS.researcher } }] }, { text: '很长的回答。'.repeat(200), stream: { letters: 1, pause: 5 } });
  const two = studio.say(projectId, '开始');
  await until(() => studio.events.some(({ payload }) => JSON.stringify(payload).includes('很')), 'it talks');
  const directChats = { endChatsOf: async () => {} };
  await revertChat({ chat: studio.chat, runs: studio.runs, directChats, memory: studio.studio.memory } as never, { projectId, stageId: 'topic', messageId: two.userMessageId });
  await studio.finish(projectId);
  await new Promise((d) => setTimeout(d, 1500));
  say(before, rowsOf(projectId));
  expect(await studio.chat.sessions.getHistory(projectId, 'topic')).toHaveLength(2);
  expect(await studio.chat.sessions.getHistory(projectId, 'research')).toHaveLength(0);
});

test('an answer of 2 MB', async () => {
  const projectId = await studio.project();
  studio.script({ text: '一段很长的文字，没有尽头。'.repeat(160_000).slice(0, 2_000_000), stream: { letters: 400 } }, { text: '好。' });
  const start = performance.now();
  let last = start, longest = 0;
  const timer = setInterval(() => { const now = performance.now(); longest = Math.max(longest, now - last); last = now; }, 1);
  const request = studio.say(projectId, '写一本书');
  while (studio.runs.getState(projectId).phase !== 'idle') await new Promise((d) => setTimeout(d, 20));
  say('2MB', performance.now() - start, 'pause', longest);
  longest = 0;
  const reply = await studio.reply(request);
  say(reply.content.length, reply.parts!.map((p) => [p.type, p.content.length]));
  studio.say(projectId, '还有呢？');
  await studio.finish(projectId);
  say('next pause', longest, JSON.stringify(studio.gateway.asked('orchestrator').at(-1)!.messages).length);
  clearInterval(timer);
}, 60_000);

test('a chat of 10,000 messages', async () => {
  const projectId = await studio.project();
  const { sessions } = studio.chat;
  studio.studio.database.transaction(() => {
    for (let i = 0; i < 10_000; i++)
      sessions.upsertMessageInSession(projectId, 'topic', { id: `${projectId}-${i}`, role: i % 2 ? 'assistant' : 'user', content: 'words '.repeat(60), parts: [{ type: 'text', content: 'words '.repeat(60) }, ...(i % 2 ? [{ type: 'tool-call' as const, toolName: 'agent-researcher', content: '{}', toolCallId: String(i) }] : [])], timestamp: new Date().toISOString() });
  });
  let last = performance.now(), longest = 0;
  const timer = setInterval(() => { const now = performance.now(); longest = Math.max(longest, now - last); last = now; }, 1);
  studio.script({ toolCalls: [delegate('researcher')] }, ask, { text: '好。' });
  studio.writes('researcher');
  const start = performance.now();
  studio.say(projectId, '开始');
  await studio.finish(projectId, ({ kind }) => (kind === 'stage' ? { action: 'approve' } : { userInput: 'a' }));
  say('10000', performance.now() - start, 'pause', longest);
  clearInterval(timer);
}, 60_000);
