// @vitest-environment happy-dom
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { MessagePart } from '../../../../common/chat';
import { truncateText } from '../../../../common/json';
import { summarizeResearch } from './activity';
import { splitCreativeChoices } from './canvasChoices';
import { readBrief } from './delegations';
import { readMessage, toolAtWork } from './readMessage';
import { detectResultKind, toResultUrl } from './resultKinds';
import { categoryOf, findStructuredData, titleOf } from './structuredData';
import { isToolResultFailure, recordOf } from './toolRecords';

const text = (content: string): MessagePart => ({ type: 'text', content });
/**
 * Carries no toolCallId, so pairCalls matches such a call to the first free result with the same
 * tool name. The default status counts too: without a result, "complete" reads as complete, and
 * only "running" can turn into running or stopped.
 */
const call = (toolName: string, args: object = {}, status = 'complete'): MessagePart => ({
  type: 'tool-call',
  toolName,
  status,
  content: JSON.stringify(args),
});
/**
 * A string goes in unserialised, so that a test can pass plain words such as "not found" as well
 * as JSON.
 */
const result = (toolName: string, answer: object | string): MessagePart => ({
  type: 'tool-result',
  toolName,
  content: typeof answer === 'string' ? answer : JSON.stringify(answer),
});
/**
 * What is passed in `more` is spread last and so overrides the defaults, as when a later test sets
 * the status to "error".
 */
const milestone = (agentId: string, more: object = {}): MessagePart => ({
  type: 'phase-milestone',
  content: JSON.stringify({ stepIndex: 5, agentId, status: 'complete', ...more }),
});
const kindsOf = (parts: MessagePart[], options = {}) =>
  readMessage(parts, options).rows.map(({ kind }) => kind);

// The tool's name matters for the same content: code that mentions an error is no failure when a
// file was read, but is one from exec. An empty answer counts as failed, while JSON that breaks
// off in the middle does not.
test.each([
  ['', undefined, true],
  ['{"success":true,"message":"0 failed"}', undefined, false],
  ['{"success":false}', undefined, true],
  ['{"error":"no key"}', undefined, true],
  ['{"text":"the page was not found"}', undefined, false],
  ['{"content":"if (error) throw"}', 'workspace_read_file', false],
  ['{"content":"if (error) throw"}', 'exec', true],
  ['{"text":"an error, cut sh', undefined, false],
  ['Not found', undefined, true],
  ['errors: none', undefined, false],
])('the result %j of %s has failed: %s', (content, toolName, failed) => {
  expect(isToolResultFailure(content, toolName)).toBe(failed);
});

// The reply has to be data as a whole: one word before the object is enough to leave it as text.
// Loose notation is accepted, with bare keys, single quotes and trailing commas, and so is a json
// fence, but not a js one.
test.each([
  ['{"a": 1}', { a: 1 }],
  ['```json\n[1, 2]\n```', [1, 2]],
  ["{scenes: ['检票',], }", { scenes: ['检票'] }],
  ['[1]', [1]],
  ['见 [来源](https://a.b) 与 {x}', undefined],
  ['[来源] 与 [名录]', undefined],
  ['{name}，你好 {x}', undefined],
  ['结果：{"a": 1}', undefined],
  ['```js\nconst a = {};\n```', undefined],
])('the reply %j is the data %j', (reply, data) => {
  expect(findStructuredData(reply)).toEqual(data);
});

test('data says what it is', () => {
  expect(categoryOf({ scenes: [], script: '' })).toBe('script');
  expect(categoryOf(['a'])).toBe('unknown');
  // A title of blanks counts as none, so the title of the first result stands in for it.
  expect(titleOf({ title: ' ', results: [{ title: '渡轮' }] })).toBe('渡轮');
});

// An extension counts only at the end or before "?" or "#". So "/work/a.mp4 (2048 bytes)" is no
// video, but it starts like a path and becomes a file. The address without an extension is a video
// because it contains that word, and a line break turns even a path into text.
test.each([
  ['"https://a.b/c.mp3"', 'audio'],
  ['./a.png, ./b.jpg', 'image'],
  ['https://a.b/video?id=1', 'video'],
  ['/work/a.mp4 (2048 bytes)', 'file'],
  ['asset://p1/audio/a.wav', 'audio'],
  ['一句话，还有一句', 'text'],
  ['/ 第一行\n第二行', 'text'],
])('%j is shown as %s', (content, kind) => {
  expect(detectResultKind(content).kind).toBe(kind);
});

test('the page loads what lies in the project, and nothing else of this computer', () => {
  expect(toResultUrl('p1', '/home/u/.tessaloom/projects/p1/assets/a b.png')).toBe(
    '/~projectfile/p1/assets/a%20b.png',
  );
  // The leading "./" has to go before the check for outside paths, because PATH matches it as well
  // and would turn this file away.
  expect(toResultUrl('p1', './assets/a.png')).toBe('/~projectfile/p1/assets/a.png');
  expect(toResultUrl('p1', 'file:///C:/projects/p1/a.png')).toBe('/~projectfile/p1/a.png');
  // What still starts like a path after the project's own part is taken off, or has ".." as one of
  // its segments, gets no address.
  for (const path of ['/etc/a.png', 'file:///etc/a.png', './../p2/a.png', 'C:\\Users\\li\\a.png']) {
    expect(toResultUrl('p1', path)).toBeUndefined();
  }
});

test('each result is told of once: with words in a line, without them as what it is', () => {
  const tools = [
    call('web_search', { query: '渡轮' }),
    result('web_search', { results: [1, 2] }),
    result('workspace_write_file', { success: true, filePath: 'a.md', bytesWritten: 9 }),
    result('workspace_grep', { success: true, message: '找到 2 个匹配项' }),
    // Its file is written with the last part.
    result('commit_plan_artifact', { success: true, message: '已收下' }),
    // The film comes later.
    result('generate_video', { success: true, taskId: 't' }),
  ];
  const told = readMessage([...tools, text('好。')]);
  expect(told.rows).toHaveLength(1);
  // Research holds the search and the ordered film, workspace the grep and the artifact. With
  // words in the message, none of these five gets a row of its own.
  expect([told.research.length, told.files.length, told.workspace.length]).toEqual([2, 1, 2]);
  const silent = readMessage(tools);
  expect(silent.rows.map((row) => row.kind === 'result' && row.part.toolName)).toEqual([
    'web_search',
    'workspace_write_file',
  ]);
  // Without words the search and the written file move into rows. The film stays in research
  // because its taskId marks it as an order, and the grep and the artifact stay in workspace.
  expect([silent.research.length, silent.files.length, silent.workspace.length]).toEqual([1, 0, 2]);
});

test('how a call ended decides, then the answer’s own word, and no words in a text', () => {
  const ended = (content: object | string, end: MessagePart['end']) => ({
    ...result('mcp_web_read', content),
    end,
  });
  const parts = [
    ended('The upload failed: not found', 'complete'),
    ended({ ok: false }, 'complete'),
    ended({ text: 'fine' }, 'error'),
    ended({ declined: true }, 'declined'),
  ];
  // Streaming is switched on because a finished message in summary mode leaves `calls` empty.
  // "declined" is looked at before the content, so it gives "stopped" and not "error".
  const states = parts.map(
    (part) => readMessage([call('mcp_web_read'), part], { isStreaming: true }).calls[0]!.state,
  );
  expect(states).toEqual(['complete', 'error', 'error', 'stopped']);
  const { rows } = summarizeResearch(parts.map((part) => ({ result: part })));
  expect(rows.map(({ detail }) => detail)).toEqual([undefined, 'Failed', 'Failed', undefined]);
});

test('a file that a tool server has written has the name that it was asked for', () => {
  const answer = { content: [{ type: 'text', text: 'Successfully wrote to /p/new.md' }] };
  const parts = [
    call('mcp_fs_write_file', { path: '/p/new.md', content: '' }),
    result('mcp_fs_write_file', answer),
    text('好。'),
  ];
  // The answer names the file only inside a sentence, so the path has to come from the call that
  // sortResults hands over with the result.
  expect(readMessage(parts).files).toEqual([{ kind: 'write', path: '/p/new.md' }]);
  // Nothing was written when the user did not allow it.
  const declined = { ...result('mcp_fs_write_file', { declined: true }), end: 'declined' as const };
  expect(readMessage([parts[0]!, declined, text('好。')]).files).toEqual([]);
});

test('what an agent looks at one after the other stands side by side, each picture once', () => {
  const seen = (...pictures: string[]) => ({ ...result('mcp_web_screenshot', {}), pictures });
  const parts = [seen('a'), seen('b', 'a'), text('看过了。'), seen('c')];
  // The text between them ends the first group, so "c" opens a new one. Within a group a set keeps
  // the first place of each address: "a", then "b" and "a", gives "a", "b".
  expect(readMessage(parts).rows).toMatchObject([
    { kind: 'pictures', urls: ['a', 'b'] },
    { kind: 'text' },
    { kind: 'pictures', urls: ['c'] },
  ]);
});

test('the same result again only counts', () => {
  const same = result('exec', 'ok');
  // The copies must be separate objects: results are gathered in a set by identity, and one object
  // passed three times would count as 1. Copies are then recognised by the first 300 characters of
  // their trimmed content.
  const { rows } = readMessage([{ ...same }, { ...same }, { ...same }]);
  expect(rows).toMatchObject([{ kind: 'result', count: 3 }]);
});

test('photos to choose from stand beside the words about them', () => {
  const found = [
    call('pexels_select_photos', { query: 'ferry' }),
    result('pexels_select_photos', { photos: [] }),
  ];
  expect(kindsOf([...found, text('选几张')])).toEqual(['result', 'text']);
  // While the message is streaming no result is sorted, so even a tool with a card of its own has
  // no row yet.
  expect(kindsOf([...found, text('选几张')], { isStreaming: true })).toEqual(['text']);
});

test('a recorded delegation keeps its result, though the user spoke in between', () => {
  const runs = join(import.meta.dirname, '../../../../tests/doubles/runs');
  const { history } = JSON.parse(readFileSync(join(runs, 'delegated-stage.json'), 'utf8'));
  const parts: MessagePart[] = history.at(-1).parts;
  const { delegations, rows } = readMessage(parts, { showDelegationBlocks: true });
  expect(delegations.map(({ state, milestones }) => [state, milestones.length])).toEqual([
    ['complete', 1],
    ['complete', 1],
  ]);
  // Calls are paired across the whole message, so a decision in between does no harm. The call,
  // its result and the milestones right behind it leave the rows, which is why no steps appear
  // here.
  expect(rows.map(({ kind }) => kind)).toEqual(['text', 'decision', 'text', 'decision', 'text']);
});

test('an agent that failed says why, and one that was broken off does not run for ever', () => {
  const failed = [
    call('agent-researcher'),
    result('agent-researcher', { success: false, error: '没有网络' }),
    text('…'),
  ];
  const [delegation] = readMessage(failed, { showDelegationBlocks: true }).delegations;
  expect(delegation).toMatchObject({ state: 'error', reason: '没有网络' });
  // Sent back, it has said that all is well.
  const told = milestone('viralWriter', { status: 'error', errorMessage: '没有写成' });
  const again = [
    result('agent-viralWriter', { success: false, text: '写好了。' }),
    call('agent-viralWriter'),
  ];
  // The second call has no milestone behind it, so its reason is looked up by agent among all
  // failed milestones. That comes before the result's own text, which would say here that the work
  // is done.
  const tries = [call('agent-viralWriter'), told, ...again, again[0]!];
  const reasons = readMessage(tries, { showDelegationBlocks: true }).delegations.map(({ reason }) => reason);
  expect(reasons).toEqual(['没有写成', '没有写成']);
  const broken = readMessage([call('agent-researcher', {}, 'running')], { showDelegationBlocks: true });
  expect(broken.delegations[0]?.state).toBe('stopped');
  // Nobody has begun: the director was only told whose turn it is.
  const refused = '[Delegation Rejected] 请先调研。';
  const turnedDown = [call('agent-viralWriter'), result('agent-viralWriter', { text: refused })];
  // Refused delegations are looked up by toolCallId, which the helpers do not set, so call and
  // result get the same one here.
  const ids = turnedDown.map((part) => ({ ...part, toolCallId: '1' }));
  expect(readMessage(ids, { showDelegationBlocks: true }).delegations).toEqual([]);
  // When a run fails, its end closes the call that was under way.
  const cut = [call('agent-researcher'), { type: 'error', content: '磁盘已满' } as MessagePart];
  // The call's status is "complete", yet it has neither a result nor a finished milestone.
  // Together with the error part that makes it "stopped"; with either of them it would stay
  // complete.
  expect(readMessage(cut, { showDelegationBlocks: true }).delegations[0]?.state).toBe('stopped');
});

const ready = milestone('assetGraphBuilder', { nodeCount: 48 });
const summary = '## 阶段 3：确认与摘要\n\n五份文件。';
// The finished canvas is searched for in the whole message, not only in the parts left for rows.
// In the last case the milestone belongs to the delegation and is taken out, and the card still
// appears, at the end.
test.each([
  ['at the headings', [ready, text(`${summary}\n### ❓ 待你确认\n1. 广播？`)], ['text', 'canvas', 'text']],
  [
    'with the older words',
    [ready, text(`${summary}\n### 待您确认的创作选择\n1.`)],
    ['text', 'canvas', 'text'],
  ],
  ['at the end without them', [ready, text('都好了。')], ['text', 'canvas']],
  ['alone', [ready], ['canvas']],
  ['out of a delegation', [call('agent-assetGraphBuilder'), ready, text('好')], ['text', 'canvas']],
])('a finished canvas has its card: %s', (_, parts, kinds) => {
  expect(kindsOf(parts, { showDelegationBlocks: true })).toEqual(kinds);
});

test('only a summary of the plan is split', () => {
  // The heading for the choices is there, but no stage summary stands before it.
  expect(splitCreativeChoices('先聊聊。\n### 创作选择\n1.')).toBeUndefined();
  expect(splitCreativeChoices(`${summary}\n### Creative Choices`)).toMatchObject({ before: summary });
});

// An interruption stored with the message counts even when nothing was running. A failure is
// reported only if all results failed and no text follows the last one; text before it does not
// help. An error part ends the search for further findings, so the last case gives one error and
// not two.
test.each([
  ['unanswered', [call('exec', {}, 'running')], {}, ['interrupted']],
  ['unanswered, of a workflow', [call('exec', {}, 'running')], { workflowAgentId: 'researcher' }, []],
  ['replaced by another', [call('exec', {}, 'running')], { streamSuperseded: true }, []],
  ['stored as broken off', [text('a')], { persistedInterrupted: true }, ['interrupted']],
  ['still written', [call('exec', {}, 'running')], { isStreaming: true }, []],
  ['without a result', [text('a'), call('exec'), result('exec', 'not found')], {}, ['error']],
  ['that goes on after failures', [call('exec'), result('exec', 'not found'), text('换个办法')], {}, []],
  [
    'with its own error',
    [call('exec'), result('exec', 'not found'), { type: 'error', content: 'x' } as const],
    {},
    ['error'],
  ],
])('how a message ends: one %s', (_, parts, options, ends) => {
  expect(readMessage(parts, options).ends.map(({ kind }) => kind)).toEqual(ends);
});

test('a brief is one line', () => {
  // The line break and the indent shrink to one space, and the text is cut at 160 characters: 3,
  // the space and 156 more, then the ellipsis.
  expect(readBrief(call('agent-researcher', { prompt: `查一查\n  ${'船'.repeat(200)}` }))).toBe(
    `查一查 ${'船'.repeat(156)}…`,
  );
  expect(readBrief(call('dispatch_workflow', { steps: [{ prompt: '写文章' }] }))).toBe('写文章');
  expect(readBrief(call('agent-viralWriter', { prompt: 'mode: incremental。改短。' }))).toBe('改短。');
  expect(readBrief(call('agent-researcher'))).toBe('');
});

test('of a list that was cut for the transcript the first items are read', () => {
  // Serialised, this comes to more than 40,000 characters. The comma inside `alt` must not be
  // taken for the end of an item.
  const photos = Array.from({ length: 900 }, (_, id) => ({ id, alt: 'a ferry at the pier, at night' }));
  const cut = result('pexels_select_photos', truncateText(JSON.stringify({ photos })));
  expect((recordOf(cut).photos as object[])[1]).toEqual(photos[1]);
});

test('the tool at work is one, not the agent beside it', () => {
  // The running delegation comes first in the list and is passed over, so the first other running
  // call gives the title.
  expect(
    toolAtWork([call('agent-researcher', {}, 'running'), call('workspace_read_file', {}, 'running')]),
  ).toBe('Read file');
});
