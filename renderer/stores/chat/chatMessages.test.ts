/*
 * Checks the helpers that merge, collapse, judge and format chat messages, by calling them
 * directly with small hand-made messages and no store or bridge. Three builders fill in the fields
 * that a case does not care about, so each test spells out just what decides its outcome. The
 * lists are compared by message id, the copies by value, and by identity where the very same
 * object has to come back. No state is shared between the tests, so their order does not matter.
 */
import { expect, test } from 'vitest';
import type { ChatMessage, MessagePart, MessagePartType } from '../../../common/chat';
import {
  analyzeToolCallInterruption,
  appendMessageDelta,
  mergeMessageCopy,
  mergeMessagesById,
} from './chatMessages';
import { collapseWorkflowRunMessages } from './collapseWorkflowRuns';
import { formatChatTimestamp } from './formatChatTimestamp';
import { cleanStageOutput, extractWrittenFiles, isSuccessfulStageResult } from './stageReplies';

const part = (type: MessagePartType, content = '', more: Partial<MessagePart> = {}) => ({
  type,
  content,
  ...more,
});
/**
 * The content stays empty, so whatever a helper finds in such a reply comes from its parts.
 */
const reply = (...parts: MessagePart[]): ChatMessage => ({
  id: 'm',
  role: 'assistant',
  content: '',
  parts,
  timestamp: '',
});
const message = (id: string, content: string, more: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role: 'assistant',
  content,
  timestamp: '',
  ...more,
});

// A result without an id settles the oldest open call: of search and read the one result closes
// search, which leaves 1 of 2 completed and read pending.
test('tools that a reply left at work', () => {
  const parts = [
    part('tool-call', '', { toolName: 'search' }),
    part('tool-call', '', { toolName: 'read' }),
    part('tool-result'),
  ];
  const left = { interrupted: true, completed: 1, total: 2, pending: ['read'] };
  expect(analyzeToolCallInterruption(parts)).toEqual(left);
  // Side by side the last call may be done first.
  const sideBySide = [
    part('tool-call', '', { toolName: 'search', toolCallId: 'a' }),
    part('tool-call', '', { toolName: 'read', toolCallId: 'b' }),
    part('tool-result', '', { toolCallId: 'b' }),
  ];
  // The result carries the id b, so the search for its call passes over a, and the older call is
  // the one that stays open.
  expect(analyzeToolCallInterruption(sideBySide)).toEqual({ ...left, pending: ['search'] });
  const none = { interrupted: false, completed: 0, total: 0, pending: [] };
  // With hasFinished the total is set to 0 before any pairing, so even the open read call counts
  // for nothing.
  expect(analyzeToolCallInterruption(parts, true)).toEqual(none);
});

test('the stored and the shown copy of a message', () => {
  const stored = message('a', 'long text', {
    parts: [part('text', 'long'), part('text', ' text')],
    sortOrder: 4,
  });
  // One part and 4 letters against two parts and 9: the live copy is behind, so it lends the
  // stored one nothing but its streaming flag.
  const behind = message('a', 'long', { parts: [part('text', 'long')], isStreaming: true });
  expect(mergeMessageCopy(stored, behind)).toEqual({ ...stored, isStreaming: true });
  const failed = { ...behind, parts: [part('error', 'no')] };
  // An error part in either copy ends the streaming, although the live copy still claims it.
  expect(mergeMessageCopy(stored, failed).isStreaming).toBe(false);
  // Empty parts make the content count: 18 letters against the 9 in the stored parts. The longer
  // content wins, while the stored parts stay because the live copy has none to offer.
  const ahead = message('a', 'long text and more', { parts: [] });
  expect(mergeMessageCopy(stored, ahead)).toEqual({ ...stored, content: 'long text and more' });
  const same = structuredClone(stored);
  // Identity matters here, not equality: a new object with the same values would make the view
  // draw the message again.
  expect(mergeMessageCopy(stored, same)).toBe(same);
  // The window only knows that it has ended.
  expect(mergeMessageCopy({ ...stored, isInterrupted: true }, same).isInterrupted).toBe(true);
});

test('lists of messages', () => {
  const [a, b, c] = [message('a', '1'), message('b', '2'), message('c', '3')];
  const ids = (list: ChatMessage[]) => list.map(({ id }) => id);
  // The first list sets the order and the second adds what is left over, so b is merged in its
  // place and c goes to the end.
  expect(ids(mergeMessagesById([a, b], [c, b]))).toEqual(['a', 'b', 'c']);
  expect(ids(appendMessageDelta([c, a], [b, a]))).toEqual(['c', 'a', 'b']);
  const live = [a];
  expect(appendMessageDelta(live, [])).toBe(live);
});

test('of a workflow one message is shown, of an agent whom the orchestrator asks each answer', () => {
  // The step id is what the cases vary. Where it differs from the agent's id one message remains,
  // and where both are researcher each answer stays.
  const step = (id: string, workflowStepId: string, more: Partial<ChatMessage> = {}) =>
    message(id, id, { workflowRunId: 'run', workflowAgentId: 'researcher', workflowStepId, ...more });
  const tools = { parts: [part('tool-call'), part('tool-result')] };
  const ids = (list: ChatMessage[]) => collapseWorkflowRunMessages(list).map(({ id }) => id);
  expect(ids([step('a', 'research', tools), step('b', 'research')])).toEqual(['a']);
  // The reply that still streams is preferred here to the earlier one, although that one has the
  // tool parts.
  expect(ids([step('a', 'research', tools), step('b', 'research', { isStreaming: true })])).toEqual(['b']);
  expect(ids([step('a', 'researcher', tools), step('b', 'researcher')])).toEqual(['a', 'b']);
});

test.each([
  ['{"filePath":"notes/a.md","size":12}', [{ filePath: 'notes/a.md', size: 12 }]],
  ['{"path":"a.md","bytesWritten":3}', [{ filePath: 'a.md', size: 3 }]],
  ['{"ok":true}', []],
  ['Saved to notes/a b.md (12 bytes)\nmore', [{ filePath: 'notes/a b.md' }]],
  ['已写入 script.md\n', [{ filePath: 'script.md' }]],
  ['written to somewhere\nand then something else', []],
])('the file a tool wrote: %s', (content, files) => {
  // The size is expected only from JSON, under either of its two names. Plain sentences give the
  // path alone, which may hold a space and ends before the bracket.
  expect(extractWrittenFiles(reply(part('tool-result', content, { toolName: 'fileWrite' })))).toEqual(files);
});

test('the file that a tool server wrote has the name that it was asked for', () => {
  const place = { toolName: 'mcp_fs_write_file', toolCallId: 'c1' };
  const answer = '{"content":[{"type":"text","text":"Successfully wrote to /p/new.md"}]}';
  // Call and result share the id c1, and only the way the result ended differs between the two
  // runs.
  const written = (end: MessagePart['end']) =>
    extractWrittenFiles(
      reply(part('tool-call', '{"path":"/p/new.md"}', place), part('tool-result', answer, { ...place, end })),
    );
  expect([written('complete'), written('error')]).toEqual([[{ filePath: '/p/new.md' }], []]);
});

test.each<[string, MessagePart[], boolean]>([
  [
    'a page that speaks of failures',
    [part('text', 'x'), part('tool-call'), part('tool-result', 'It failed', { end: 'complete' })],
    true,
  ],
  ['words', [part('text', 'A script')], true],
  ['nothing', [part('text', '  ')], false],
  ['its own verdict', [part('text', 'Sorry.\n```json\n{"success": false}\n```')], false],
  ['a failed search', [part('text', 'x'), part('tool-call'), part('tool-result', 'No results found')], false],
  [
    'one good search',
    [part('text', 'x'), part('tool-call'), part('tool-result', 'error: no'), part('tool-result', 'A page')],
    true,
  ],
])('a reply with %s', (_, parts, isSuccess) => {
  // A result with the end complete is not judged by its wording. Without that mark the wording
  // decides, and one good result among failed ones is enough.
  expect(isSuccessfulStageResult(reply(...parts))).toBe(isSuccess);
});

test('a stage document holds no paths of this computer', () => {
  const output = [
    '# Script',
    '~/.tessaloom/projects/p/script.md',
    '/home/me/projects/p/a.png',
    'C:\\Users\\me\\.tessaloom\\projects\\p\\a.png',
    'Tool result: ok',
    '/tmp/script.md',
    '  /home/me/projects/p/a.png',
    'See /tmp/script.md',
  ];
  // A line that is wholly a path or a tool result goes. The indented path and the path inside a
  // sentence stay, so the match has to begin at the start of the line.
  expect(cleanStageOutput(output.join('\n'))).toBe(
    '# Script\n  /home/me/projects/p/a.png\nSee /tmp/script.md',
  );
});

test.each([
  ['2026-03-05T08:05:00', '今天 8:05'],
  ['2026-03-04T23:59:00', '昨天 23:59'],
  ['2026-03-06T00:05:00', '3月6日 0:05'],
  ['yesterday', 'yesterday'],
  ['not-a-date', 'not-a-date'],
  ['', ''],
])('the time of a message: %s', (text, shown) => {
  // The current time is passed in as noon of 5 March 2026, since months count from 0. Times
  // without a zone are read as local, like this one, so the result does not depend on where the
  // test runs.
  expect(formatChatTimestamp(text, 'zh', new Date(2026, 2, 5, 12))).toBe(shown);
});
