/*
 * Runs the orchestrator in a test studio with scripted model answers and disturbs it on the way:
 * stops, kills, deletions, a revert, malformed answers and two projects at once. The studio is
 * opened once for all tests, and each test works in projects of its own. Some tests expect a
 * result; the others write what they saw to a text file, so they fail only when a step throws or
 * takes too long.
 */
import { appendFileSync } from 'node:fs';
import { beforeAll, expect, test } from 'vitest';
import { until } from '../../platform/agents/testing/studio';
import { delegate, PLAN_TEXTS, startOrchestratorStudio } from '../../tests/orchestratorStudio';
import { forgetAgentWork } from '../maintenance';
import { deleteProjectRows } from '../projects/changeProject';
import { TOOL_IDS } from '../tools';
import { revertChat } from './requests/takeBackMessages';

/**
 * Appends, so the output of several runs gathers in one file. Strings are written as they are,
 * everything else as JSON.
 */
const say = (...a: unknown[]) =>
  appendFileSync(
    '/tmp/attack-out.txt',
    a.map((x) => (typeof x === 'string' ? x : JSON.stringify(x))).join(' ') + '\n',
  );
const studio = startOrchestratorStudio();
beforeAll(() => studio.open());
const ask = { toolCalls: [{ name: TOOL_IDS.confirmCreativeChoices, arguments: { message: '选哪个？' } }] };
/**
 * Counts, by table, the rows that mention the project in some column other than snapshot. The id
 * may stand inside a longer value, such as JSON text. Tables without a hit are left out, so a
 * project of which nothing is left gives an empty object. The table names come from the database
 * itself, so a new table is counted without a change here.
 */
const rowsOf = (projectId: string) => {
  const { database } = studio.studio;
  const tables = database.execute<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type = 'table'",
  ).rows;
  const found: Record<string, number> = {};
  for (const { name } of tables) {
    const rows = database.execute(`SELECT * FROM "${name}"`).rows;
    const n = rows.filter((row) =>
      Object.entries(row).some(([k, v]) => k !== 'snapshot' && String(v).includes(projectId)),
    ).length;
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
  // The stop follows the answer directly, without a wait for output, so that it meets the run
  // while it is being taken up again.
  await studio.runs.abort(studio.runs.getState(projectId).activeStreamId!);
  await studio.finish(projectId);
  // What the stop left in storage shows when a new start reads it, hence a second restart before
  // the phase is checked.
  await studio.restart({ killed: true });
  expect(studio.runs.getState(projectId).phase).toBe('idle');
});

test('delete the project under a run', async () => {
  const projectId = await studio.project();
  studio.script({ toolCalls: [delegate('researcher')] }, { text: '好。' });
  // 200 times 6 characters make 1,200, streamed in small pieces, so that the agent is still
  // talking when the project goes.
  studio.says('researcher', { text: '很长的回答。'.repeat(200), stream: { letters: 1, pause: 5 } });
  studio.say(projectId, '开始');
  await until(() => studio.events.some(({ channel }) => channel === 'chat:workflow-chunk'), 'it talks');
  // The run ends before its rows are deleted; one that still went on could write new rows behind
  // the deletion.
  await studio.runs.endProject(projectId);
  forgetAgentWork(studio.studio.database, projectId);
  deleteProjectRows(studio.studio.database, projectId);
  // Gives late writes time to arrive. Without the wait, a row that comes back after the deletion
  // would go unseen.
  await new Promise((d) => setTimeout(d, 1500));
  expect(rowsOf(projectId)).toEqual({});
});

test('revert a running reply with an agent at work', async () => {
  const projectId = await studio.project();
  studio.script({ text: '第一个回答' });
  studio.say(projectId, '第一');
  await studio.finish(projectId);
  await new Promise((d) => setTimeout(d, 5));
  // Taken when the first exchange is complete. The counts are written out beside the later ones
  // for comparison by eye, not checked.
  const before = rowsOf(projectId);
  studio.script({ toolCalls: [delegate('researcher')] }, { text: '好。' });
  studio.says(
    'researcher',
    { toolCalls: [{ name: TOOL_IDS.commitPlanArtifact, arguments: { content: PLAN_TEXTS.researcher } }] },
    { text: '很长的回答。'.repeat(200), stream: { letters: 1, pause: 5 } },
  );
  const two = studio.say(projectId, '开始');
  await until(() => studio.events.some(({ payload }) => JSON.stringify(payload).includes('很')), 'it talks');
  // Takes the place of the direct chats with a method that does nothing. The cast below lets the
  // partial object through the type check.
  const directChats = { endChatsOf: async () => {} };
  await revertChat(
    { chat: studio.chat, runs: studio.runs, directChats, memory: studio.studio.memory } as never,
    { projectId, stageId: 'topic', messageId: two.userMessageId },
  );
  await studio.finish(projectId);
  await new Promise((d) => setTimeout(d, 1500));
  say(before, rowsOf(projectId));
  // The revert goes back to the second question, so the first question and its answer remain,
  // which makes two. The researcher was called in the second run alone, so its stage must be
  // empty.
  expect(await studio.chat.sessions.getHistory(projectId, 'topic')).toHaveLength(2);
  expect(await studio.chat.sessions.getHistory(projectId, 'research')).toHaveLength(0);
});

const approve = { action: 'approve' as const };
/**
 * Makes one short line of each part, with the tool and the status where there are any: a finished
 * call of a tool x begins with "tool-call:x(complete)". Content is cut at 110 characters. A reply
 * without parts gives undefined.
 */
const partsOf = async (request: any) =>
  (await studio.reply(request)).parts?.map(
    ({ type, content, status, toolName }) =>
      `${type}${toolName ? `:${toolName}` : ''}${status ? `(${status})` : ''} ${content.slice(0, 110)}`,
  );

test.each([
  ['html', { text: '<html>sign in</html>', headers: { 'content-type': 'text/html' } }],
  ['json', { json: { hello: 'world' } }],
  ['empty', { text: '' }],
])(
  'nonsense: %s',
  async (name, answer) => {
    const projectId = await studio.project();
    // The status stays 200, as none of the answers brings its own. The failure therefore has to be
    // noticed from the body.
    studio.gateway.fail({ path: '/v1/chat/completions' }, { status: 200, ...answer } as never);
    const request = studio.say(projectId, '你好');
    await studio.finish(projectId);
    say('nonsense', name, await partsOf(request));
  },
  30_000,
);

test('unknown tool and broken args', async () => {
  const projectId = await studio.project();
  // Three bad calls in a row: a made-up tool name, arguments that are JSON broken off in the
  // middle, and arguments without a prompt. The last answer lets the run end in plain text.
  studio.script(
    { toolCalls: [{ name: 'make_film', arguments: {} }] },
    { toolCalls: [{ name: 'agent-researcher', arguments: '{"prompt": ' }] },
    { toolCalls: [{ name: 'agent-researcher', arguments: {} }] },
    { text: '好。' },
  );
  const request = studio.say(projectId, '你好');
  await studio.finish(projectId);
  say('unknown', await partsOf(request));
});

test('ten commits and broken files', async () => {
  const projectId = await studio.project();
  const commit = (content: string) => ({
    toolCalls: [{ name: TOOL_IDS.commitPlanArtifact, arguments: { content } }],
  });
  studio.script(
    { toolCalls: [delegate('researcher')] },
    { toolCalls: [delegate('researcher')] },
    { text: '好。' },
  );
  // The index at the end makes the ten plans differ, from 0 to 9. The eleventh commit holds two
  // characters in place of a plan.
  studio.says(
    'researcher',
    ...Array.from({ length: 10 }, (_, at) => commit(`${PLAN_TEXTS.researcher}${at}`)),
    commit('坏的'),
    { text: '写了。' },
  );
  const request = studio.say(projectId, '你好');
  const asked: string[] = [];
  // Approves whatever the run asks, and keeps the first 200 characters of each question for the
  // output.
  await studio.finish(projectId, (gate) => {
    asked.push(JSON.stringify(gate).slice(0, 200));
    return approve;
  });
  say('ten', await partsOf(request), asked, studio.told('researcher').at(-1)!.slice(-900));
});

test('stop while an agent works', async () => {
  const projectId = await studio.project();
  studio.script({ toolCalls: [delegate('researcher')] }, { text: '好。' });
  studio.says('researcher', { text: '很长的回答。'.repeat(200), stream: { letters: 1, pause: 5 } });
  const request = studio.say(projectId, '开始');
  await until(() => studio.events.some(({ channel }) => channel === 'chat:workflow-chunk'), 'it talks');
  await studio.runs.abort(request.streamId);
  await studio.finish(projectId);
  await new Promise((d) => setTimeout(d, 100));
  say(
    'stopped',
    await partsOf(request),
    (await studio.chat.sessions.getHistory(projectId, 'research')).map(
      ({ content, parts, isInterrupted }) => [content, isInterrupted, parts],
    ),
    studio.studio.rows('SELECT status, error FROM supervisor_run_steps WHERE project_id = ?', projectId),
    studio.events.slice(-6),
  );
});

test('restart while a plan file waits for approval', async () => {
  const projectId = await studio.project();
  studio.script({ toolCalls: [delegate('researcher')] }, { text: '好。' });
  studio.writes('researcher');
  const request = studio.say(projectId, '开始');
  // Sent while the first request is still unanswered, so the kill meets one run that waits for
  // approval and one message behind it.
  const two = studio.say(projectId, '第二');
  await studio.question(projectId);
  await studio.restart({ killed: true });
  say(
    'killed approval',
    studio.runs.getState(projectId),
    await partsOf(request),
    (await studio.reply(request)).isInterrupted,
    await studio.reply(two),
  );
  // Fresh answers for the time after the restart, to see whether the project can go on with
  // another agent.
  studio.script(
    { toolCalls: [delegate('viralWriter')] },
    { text: '好。' },
    { text: '好。' },
    { text: '好。' },
  );
  studio.writes('viralWriter');
  const next = studio.say(projectId, '继续');
  await studio.finish(projectId, () => approve);
  say('next', await partsOf(next), studio.told('orchestrator').at(-1)!.slice(0, 1500));
});

test('two projects ask at once', async () => {
  const a = await studio.project();
  const b = await studio.project();
  studio.script(
    { toolCalls: [delegate('researcher')] },
    { toolCalls: [delegate('researcher')] },
    { text: '好。' },
    { text: '好。' },
    { text: '好。' },
    { text: '好。' },
  );
  // The scripts name no project. Equal answers for both runs keep the outcome free of which one
  // asks first.
  const w = {
    toolCalls: [{ name: TOOL_IDS.commitPlanArtifact, arguments: { content: PLAN_TEXTS.researcher } }],
  };
  studio.says('researcher', w, w, { text: 'x' }, { text: 'x' });
  const [ra, rb] = [studio.say(a, '开始 a'), studio.say(b, '开始 b')];
  await studio.question(a);
  await studio.question(b);
  // Answered in the reverse order of the waits, and differently, so that an answer that reached
  // the wrong project would show in the output.
  await studio.answer(b, { action: 'revise', feedback: 'b' });
  await studio.answer(a, approve);
  await studio.finish(a, () => approve);
  await studio.finish(b, () => approve);
  say('a', await partsOf(ra), 'b', await partsOf(rb));
});

test('retry', async () => {
  const projectId = await studio.project();
  studio.script({ text: '第一步是调研', stream: { breakAfter: 2 } }, { text: '好了' });
  const one = studio.say(projectId, '怎么做？');
  await studio.finish(projectId);
  // Sends the same text under the same message id, as a repeat and not as a new question. The
  // history written below shows what became of the broken first answer.
  studio.say(projectId, '怎么做？', { userMessageId: one.userMessageId });
  await studio.finish(projectId);
  say(
    'retry',
    await studio.chat.sessions.getHistory(projectId, 'topic'),
    studio.told('orchestrator').at(-1)!.slice(-700),
  );
});
