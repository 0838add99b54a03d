// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import type { StageThreadEntry } from '../../bridge';
import { setUiLanguage } from '../language';
import { buildStorageSlices, memoryDbConnectionStatus } from './storage/storageShares';
import { groupThreadsByProject, toThreadRows } from './talks/groupThreads';
import { abbreviateJson, parseStoredMessageContent } from './talks/storedContent';
import { deriveThreadTitle, shortKey, threadProjectKey } from './talks/threadTitles';
import { formatMonthDayTime, mediaTaskNodeLabel } from './tasks/taskTexts';

/**
 * The ids differ in their first character, so the sorting test can tell the two projects apart by
 * one character of each heading.
 */
const A = '11111111-aaaa-4aaa-8aaa-111111111111';
const B = '22222222-bbbb-4bbb-8bbb-222222222222';

/**
 * The given fields are spread last and win over the defaults, so a case names only what it is
 * about. Unless told otherwise a thread belongs to A and has no title.
 */
const thread = (fields: Partial<StageThreadEntry>): StageThreadEntry => ({
  id: 't',
  resourceId: A,
  title: '',
  createdAt: '2026-01-01',
  updatedAt: '2026-01-01',
  messageCount: 0,
  ...fields,
});

// Each row pairs the fields of a thread with its expected title. A title of its own wins and is
// trimmed, but one that only repeats the stage id gives way to the name of that stage. A path in
// the thread id counts only behind the thread's own resource: `${B}/script` on a thread of A gives
// undefined. An unknown agent such as gardener keeps its raw name.
test.each([
  [{ title: ' Harbour ' }, 'Harbour'],
  // A chat, whose title is the id of its stage.
  [{ title: 'research', stageId: 'research', resourceId: `${A}_research` }, '调研员'],
  [{ resourceId: `${A}-viralWriter` }, '创意写手'],
  [{ resourceId: `${A}-gardener` }, 'gardener'],
  [{ id: `${A}/script-2` }, '导演 · 创意写手'],
  [{ id: `${A}/topic:safe` }, '导演'],
  [{ id: `${A}/topic/script/ep-001` }, '导演 · 创意写手 · ep-001'],
  [{ id: `${B}/script` }, undefined],
  [{ resourceId: `${A}_canvas` }, '画布'],
  [{ resourceId: `${A}_legacy` }, '旧版对话'],
  [{ resourceId: 'trip_canvas' }, '画布'],
  [{ resourceId: 'trip' }, undefined],
])('a thread of %j is called %s', (fields, title) => {
  // The expected names are the Chinese ones, so the language has to be set before the title is
  // derived.
  setUiLanguage('zh');
  expect(deriveThreadTitle(thread(fields))).toBe(title);
});

test('threads stand by project, in the order of the first ones, and are found by the name of their project', () => {
  // The threads stand in neither date nor count order, so a list that was not sorted at all could
  // not pass.
  const threads = [
    thread({ id: 'old', updatedAt: '2026-01-01', messageCount: 9 }),
    thread({ id: 'new', resourceId: `${B}_canvas`, updatedAt: '2026-03-01', messageCount: 2 }),
    thread({ id: 'middle', updatedAt: '2026-02-01', messageCount: 2 }),
  ];
  // Flattens the rows to short strings: a thread becomes its key, a heading the first character of
  // its project and the number of its threads. Only A has a name here; B is shown by its id.
  const list = (search: string, sort: 'date' | 'count') =>
    toThreadRows(
      groupThreadsByProject(threads, { search, sort, nameOf: (id) => (id === A ? 'Harbour' : id) }),
    ).map((row) => ('thread' in row ? row.key : `${row.project.slice(0, 1)}: ${row.count}`));
  // By date B leads, since its one thread is from March; within A February comes before January.
  expect(list('', 'date')).toEqual(['2: 1', 'new', '1: 2', 'middle', 'old']);
  // By count A leads through the 9 messages of "old". The 2 in its heading counts threads, not
  // messages.
  expect(list('', 'count')).toEqual(['1: 2', 'old', 'middle', '2: 1', 'new']);
  // The word is found in the project's name whatever its case; no id or title of these threads
  // contains it, yet both threads of A stay.
  expect(list('HARB', 'date')).toEqual(['1: 2', 'middle', 'old']);
  // A leading UUID is the key whatever follows it, and other ids end at their first underscore.
  // The short form keeps 8 characters at the front and 4 at the end, so a text of 12 characters
  // stays whole.
  expect([
    threadProjectKey(`${A}-x_y`),
    threadProjectKey('trip_a_b'),
    shortKey(A),
    shortKey('twelve signs'),
  ]).toEqual([A, 'trip', '11111111…1111', 'twelve signs']);
});

test('stored messages are read as the agents write them, and others as they are', () => {
  const parts = [{ type: 'text', text: 'a' }, { type: 'image' }, { type: 'text', text: 'b' }];
  const calls = [{ toolName: 'read' }];
  // Text parts are joined by a line break and the image between them leaves no gap.
  expect(parseStoredMessageContent(JSON.stringify({ parts, toolInvocations: calls }))).toEqual({
    text: 'a\nb',
    toolInvocations: calls,
  });
  // Content with parts but no text gives an empty text, not the raw JSON.
  expect(parseStoredMessageContent('{"parts":[{"type":"image"}]}').text).toBe('');
  // "42" and {"other":1} are valid JSON too, but hold no parts, so they must come back just as
  // they were typed.
  for (const typed of ['just words', '42', '{"other":1}']) {
    expect(parseStoredMessageContent(typed).text).toBe(typed);
  }
  // JSON.stringify throws on a BigInt, so that object is only named. The 79 letters make 81
  // characters with their quotes; 80 are kept, which costs the closing quote.
  expect([null, { a: 1n }, 'x'.repeat(79)].map((value) => abbreviateJson(value))).toEqual([
    'null',
    '[Object]',
    `"${'x'.repeat(79)}…`,
  ]);
});

test('only what takes room has a share and a colour', () => {
  // The ids are the places in the list, so the result shows which items were dropped.
  const items = [0, 30, 0, 10].map((sizeBytes, place) => ({ id: `${place}`, label: '', sizeBytes }));
  const shares = buildStorageSlices(items).map(({ id, percent, colour }) => [id, percent, colour]);
  // Of 40 bytes, 30 are 75 percent and 10 are 25. Colours are numbered after the empty items are
  // gone, so item 3 gets the second one.
  expect(shares).toEqual([
    ['1', 75, 'var(--share-1)'],
    ['3', 25, 'var(--share-2)'],
  ]);
  // With a total of 80 given, the same 30 bytes are 37.5 percent and the shares no longer add up
  // to 100.
  expect(buildStorageSlices(items, 80)[0]?.percent).toBe(37.5);
  const database = (fileBytes: number, count: number) => ({
    memoryDb: { path: '', fileBytes, categories: [{ id: 'threads' as const, sizeBytes: 0, count }] },
  });
  // A file of 0 bytes counts as disconnected even with a thread counted; a file with bytes but no
  // threads is noData.
  const states = [null, database(0, 1), database(9, 0), database(9, 1)].map(memoryDbConnectionStatus);
  expect(states).toEqual(['disconnected', 'disconnected', 'noData', 'connected']);
});

test('the node of a task is named by the open canvas, else by the task', () => {
  const task = { nodeId: A, projectId: 'p', label: 'Tide', queueType: 'generate-image' as const };
  const nodes = [{ id: A, data: { label: 'Shot 3' } }] as never;
  // By default the open project is the task's own, "p"; passing "q" stands for another canvas
  // being open.
  const labelOf = (change: Partial<typeof task>, active = 'p') =>
    mediaTaskNodeLabel({ ...task, ...change }, nodes, active);
  // The nodes count only while the task's project is open. After them comes the task's label,
  // then, if that is blank, the first 8 characters of the node id. Without a node id there is a
  // dash, although the label is still "Tide".
  expect([labelOf({}), labelOf({}, 'q'), labelOf({ label: ' ' }, 'q'), labelOf({ nodeId: '' })]).toEqual([
    'Shot 3',
    'Tide',
    '11111111…',
    '—',
  ]);
  // The month of a Date counts from 0, so 2 is March.
  expect(formatMonthDayTime(new Date(2026, 2, 5, 14, 7).getTime())).toBe('03/05 14:07');
});
