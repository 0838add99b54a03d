/*
 * Tests the storage handlers through their channels, against a real database and real files in a
 * fresh home, and `measureMemoryDb` directly. Handlers, database and scanners are shared by all
 * tests here, so each begins with cleared tables and a clean-up that makes the scanners forget.
 * File and snapshot contents have known lengths, from which the expected sizes follow.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { WorkflowSnapshotCleanupRequest } from '../../../bridge';
import { AGENT_LOOP_WORKFLOW, AGENT_TABLES } from '../../../platform/agents';
import { openDatabase } from '../../../platform/database';
import { ask, dataOf } from '../../../tests/askAsWindow';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { getAppDir, getProjectsDir, setProjectsDir } from '../../folders';
import { memory, memoryDbClient, startMemoryDatabase } from '../../memory';
import { clearAllTables } from './clearAllTables';
import { measureMemoryDb } from './memoryDbCategories';
import { registerStorageHandlers } from './registerStorageHandlers';

/**
 * Has the 36 characters and four hyphens by which the statistics recognise a project id at the
 * start of a resource.
 */
const PROJECT = '11111111-aaaa-4aaa-8aaa-111111111111';

const givenUp = vi.fn();
let stop: () => void;
// The fresh home comes first, so that the database and the handlers work in it.
beforeAll(() => {
  useFreshHome();
  stop = startMemoryDatabase();
  registerStorageHandlers({ giveUpStoredRuns: async () => void givenUp() });
});
afterAll(() => stop());
beforeEach(async () => {
  clearAllTables(memoryDbClient);
  // The figures of the test before are forgotten with this.
  await dataOf(ask('memory:cleanupWorkflowSnapshots', { scope: 'all' }));
});

function put(path: string, content: string): void {
  const file = join(getAppDir(), path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
}

/**
 * Each text has ten bytes, so expected sizes are ten times the count. The age is written
 * afterwards, and only to `createdAt`; `updatedAt` stays as saved.
 */
function saveSnapshot(runId: string, resourceId?: string, ageInDays = 0): void {
  memory.storage.saveSnapshot({ workflowName: 'film', runId, resourceId }, '0123456789');
  const createdAt = new Date(Date.now() - ageInDays * 86_400_000).toISOString();
  const sql = `UPDATE ${AGENT_TABLES.snapshots} SET createdAt = ? WHERE run_id = ?`;
  memoryDbClient.execute({ sql, args: [createdAt, runId] });
}

test('every file of the studio counts once, and a clean-up is followed by new figures', async () => {
  await makeProject({ id: PROJECT, topic: ' Tea ' });
  // Padding fixes the record at 10,000 bytes, whatever the project was created with; spaces after
  // the JSON do not hinder parsing.
  const record = 10_000;
  putFile(PROJECT, 'project.json', JSON.stringify({ topic: ' Tea ' }).padEnd(record));
  putFile(PROJECT, 'assets/film.mp4', '12345');
  putFile(PROJECT, '.zeravurarus/x.tmp-1', '1234567');
  putFile(PROJECT, 'renders/work-1/frame', '123');
  // A folder with nothing but this mark still counts as a project, with its two bytes and its own
  // name as topic.
  putFile('binned', '.deleted', '{}');
  put('skills/one/SKILL.md', '1');
  put('models/deep/a', '12');
  put('settings.json', '{}');
  // An empty settings file adds nothing to the count, which is why `settings` expects 1 and not 2.
  put('secrets.enc', '');
  put('chats/old.json', '1234');
  put('chats/deep/older.json', '12345');
  put('fonts/a', '123456');
  saveSnapshot('a', PROJECT);

  // The record, the film, the temporary file and the frame: 10,015 bytes. With the two of the
  // binned project, the category has 10,017.
  const size = record + 5 + 7 + 3;
  const breakdown = await dataOf(ask('memory:getStorageBreakdown'));
  expect(breakdown.appCategories).toEqual([
    { id: 'projects', sizeBytes: size + 2, count: 2 },
    { id: 'memoryDb', sizeBytes: breakdown.memoryDb.fileBytes },
    { id: 'skills', sizeBytes: 1, count: 1 },
    { id: 'models', sizeBytes: 2, count: 1 },
    { id: 'settings', sizeBytes: 2, count: 1 },
    { id: 'output', sizeBytes: 0, count: 0 },
    { id: 'legacyChats', sizeBytes: 9, count: 2, deprecated: true },
    { id: 'other', sizeBytes: 6 },
  ]);
  expect(breakdown.projectAssets).toEqual([
    { projectId: PROJECT, topic: 'Tea', sizeBytes: size },
    { projectId: 'binned', topic: 'binned', sizeBytes: 2 },
  ]);
  // Only `old.json` lies directly in `chats`; the breakdown above has 9, since it includes the
  // nested file.
  expect(await dataOf(ask('memory:getDiskUsage'))).toMatchObject({ chatsDirBytes: 4 });

  const stats = () => dataOf(ask('memory:getZeravurarusCacheStats'));
  expect(await stats()).toEqual(breakdown.zeravurarusCache);
  // Seven bytes of the temporary file and three of the rendered frame.
  expect(await stats()).toMatchObject({ totalBytes: 10, tempFileCount: 1, projectCount: 1 });
  const cleaned = await dataOf(ask('memory:cleanupZeravurarusCache', { scope: 'tempFiles' }));
  expect(cleaned).toMatchObject({ deletedBytes: 7, before: breakdown.zeravurarusCache });
  expect(await stats()).toMatchObject({ totalBytes: 3, tempFileCount: 0 });

  const home = getProjectsDir();
  // Makes the scanner hold a result for the present folder, so that the question after the move
  // shows whether it is wrongly reused.
  await dataOf(ask('memory:getStorageBreakdown'));
  setProjectsDir(`${home}-films`);
  onTestFinished(() => setProjectsDir(home));
  expect(await stats()).toMatchObject({ hasCache: false });
});

// Without a number of days the limit is 30, so 30.01 days is too old and 29.99 is not. A project's
// scope takes its id and the id with "-editor", but not the id with "x" appended. A project scope
// without an id, or an unknown scope, deletes nothing.
test.each<[WorkflowSnapshotCleanupRequest, string[]]>([
  [{ scope: 'unlinked' }, ['empty', 'free']],
  [{ scope: 'olderThan' }, ['empty', 'old']],
  [{ scope: 'olderThan', olderThanDays: 5 }, ['empty', 'old', 'recent']],
  [{ scope: 'project', projectId: PROJECT }, ['old', 'recent']],
  [{ scope: 'project' }, []],
  [{ scope: 'every' as never }, []],
  [{ scope: 'all' }, ['empty', 'free', 'old', 'other', 'recent']],
])('snapshots are deleted by %j', async (request, deleted) => {
  saveSnapshot('free');
  // An empty resource id counts as unlinked, just like none at all.
  saveSnapshot('empty', '', 40);
  saveSnapshot('old', PROJECT, 30.01);
  saveSnapshot('recent', `${PROJECT}-editor`, 29.99);
  saveSnapshot('other', `${PROJECT}x`);
  const list = () =>
    memoryDbClient
      .execute<{ id: string }>(`SELECT run_id AS id FROM ${AGENT_TABLES.snapshots}`)
      .rows.map(({ id }) => id);
  const all = list();

  const result = await dataOf(ask('memory:cleanupWorkflowSnapshots', request));
  const left = list();
  expect(all.filter((id) => !left.includes(id)).sort()).toEqual(deleted);
  // The bytes are a share by number: with 2 of 5 deleted, 50 × 2 / 5 gives 20.
  expect(result).toMatchObject({ deletedCount: deleted.length, deletedBytes: 10 * deleted.length });
  // Stale are `empty` and `old`. The top project has three, one more than its scope deletes,
  // because the statistics look only at the first 36 characters and so include `other`. The top
  // workflow leaves out the two unlinked ones.
  expect(result.before).toMatchObject({
    totalCount: 5,
    totalBytes: 50,
    unlinkedCount: 2,
    staleCount: 2,
    staleBytes: 20,
    topWorkflows: [{ workflowName: 'film', count: 3, sizeBytes: 30 }],
    topProjects: [{ projectId: PROJECT, count: 3, sizeBytes: 30 }],
    estimated: false,
  });
  expect(result.after).toMatchObject({ totalCount: left.length, hasSnapshots: left.length > 0 });
});

test('a run that works or waits keeps its state, unless all go', async () => {
  // The index is filled by hand: of these three runs, only the completed one no longer needs its
  // state.
  memoryDbClient.script(`CREATE TABLE IF NOT EXISTS workflow_run_index (id TEXT PRIMARY KEY, status TEXT);
    INSERT INTO workflow_run_index VALUES ('at work', 'running'), ('paused', 'suspended'), ('done', 'completed')`);
  for (const run of ['at work', 'paused', 'done']) saveSnapshot(run, PROJECT, 40);
  // A state of the agent loop is kept although the index does not list its run.
  const question = { workflowName: AGENT_LOOP_WORKFLOW, runId: 'question', resourceId: PROJECT };
  memory.storage.saveSnapshot(question, '{}');
  // All become equally old, so age cannot be the reason that three of them stay.
  memoryDbClient.execute(`UPDATE ${AGENT_TABLES.snapshots} SET createdAt = '2020-01-01'`);
  // The preparation before each test already asks for "all" and thereby calls this mock.
  givenUp.mockClear();

  const clean = (request: WorkflowSnapshotCleanupRequest) =>
    dataOf(ask('memory:cleanupWorkflowSnapshots', request));
  const { before, after } = await clean({ scope: 'olderThan' });
  // Four are stored, but only `done` is free to go, so it alone counts as stale and for the
  // project.
  expect(before).toMatchObject({ totalCount: 4, staleCount: 1, topProjects: [{ count: 1 }] });
  expect(after).toMatchObject({ totalCount: 3, staleCount: 0, topProjects: [] });
  await clean({ scope: 'project', projectId: PROJECT });
  expect(givenUp).not.toHaveBeenCalled();
  expect((await clean({ scope: 'all' })).deletedCount).toBe(3);
  expect(givenUp).toHaveBeenCalledOnce();

  // Saves a waiting state while the runs are being given up, which is after the time of asking; it
  // must survive.
  givenUp.mockImplementation(() =>
    memory.storage.saveSnapshot({ ...question, runId: 'asked meanwhile' }, '{}'),
  );
  // Otherwise the preparation of later tests would save this state again.
  onTestFinished(() => void givenUp.mockReset());
  expect((await clean({ scope: 'all' })).after.totalCount).toBe(1);
});

test('the disk gets back what deleted snapshots took', async () => {
  // Large enough that the shrinking of the file stands out from its other contents.
  memory.storage.saveSnapshot({ workflowName: 'film', runId: 'big' }, 'x'.repeat(2_000_000));
  const result = await dataOf(ask('memory:cleanupWorkflowSnapshots', { scope: 'all' }));
  expect(result.reclaimedFileBytes).toBeGreaterThan(1_900_000);
});

// The first row lies on the limits up to which texts are read: 100,000 messages of one byte and
// 500 snapshots of two leave 899,000 of the million as overhead. The second is one past both: the
// messages get 0 and the snapshots all the rest, as an estimate.
test.each([
  [100_000, 500, { chatMessages: 100_000, workflowSnapshots: 1000, metadataOverhead: 899_000 }],
  [100_001, 501, { chatMessages: 0, workflowSnapshots: 1_000_000, metadataOverhead: 0 }],
])('texts of %i messages and %i snapshots', (messageCount, snapshotCount, sizes) => {
  // Lets the database count from 1 to `count` and make the rows itself, instead of one insert for
  // each.
  const series = (count: number) =>
    `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${count})`;
  memoryDbClient.script(`
    INSERT INTO ${AGENT_TABLES.messages} (id, thread_id, role, content, createdAt) ${series(messageCount)} SELECT i, 't', 'user', 'x', '' FROM n;
    INSERT INTO ${AGENT_TABLES.snapshots} ${series(snapshotCount)} SELECT 'film', i, 'p', 'xx', '', '', NULL FROM n;`);
  // The file size is given here, not measured, so the remainder is exact.
  const { categories, workflowSnapshots } = measureMemoryDb(memoryDbClient, 1_000_000);
  const measured = Object.fromEntries(categories.map(({ id, sizeBytes }) => [id, sizeBytes]));
  expect(measured).toMatchObject(sizes);
  expect(categories.find(({ id }) => id === 'chatMessages')).toMatchObject({ count: messageCount });
  expect(workflowSnapshots).toMatchObject({ totalCount: snapshotCount, estimated: snapshotCount > 500 });
});

test('tables that are not there yet hold nothing', () => {
  // A new database in memory has no tables, so all 100 bytes must fall to the overhead.
  const { categories, workflowSnapshots } = measureMemoryDb(openDatabase(':memory:'), 100);
  expect(categories.filter(({ sizeBytes, count }) => sizeBytes || count)).toEqual([
    { id: 'metadataOverhead', sizeBytes: 100 },
  ]);
  expect(workflowSnapshots.hasSnapshots).toBe(false);
});
