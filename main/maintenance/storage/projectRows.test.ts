/*
 * Tests the storage handlers against a database and project folders on the disk, with requests
 * made as a window makes them. `work` and `note` fill the tables with texts of known length, so
 * that counts and sizes can be foretold, and `countAll` shows what a clean-up took or left. The
 * project folders are made once for all tests, while the tables are emptied before each, so a test
 * that renames a folder or adds a link has to undo it.
 */
import { existsSync, renameSync, rmSync, symlinkSync } from 'node:fs';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { AGENT_TABLES } from '../../../platform/agents';
import { ask, dataOf } from '../../../tests/askAsWindow';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { getProjectsDir, setProjectsDir } from '../../folders';
import { memory, memoryDbClient, startMemoryDatabase } from '../../memory';
import { getProjectDir, noteSeenProjects } from '../../projects';
import { clearAllTables } from './clearAllTables';
import { registerStorageHandlers } from './registerStorageHandlers';

const LIVE = '11111111-aaaa-4aaa-8aaa-111111111111';
const BINNED = '22222222-bbbb-4bbb-8bbb-222222222222';
/**
 * Never gets a folder of its own, unlike the two above.
 */
const GONE = '33333333-cccc-4ccc-8ccc-333333333333';

let stop: () => void;
beforeAll(async () => {
  useFreshHome();
  stop = startMemoryDatabase();
  // `work` writes to these two tables, so they must exist before the first test.
  memoryDbClient.script(`CREATE TABLE workflow_run_index (id TEXT PRIMARY KEY, project_id TEXT NOT NULL);
    CREATE TABLE background_tasks (args TEXT, result TEXT)`);
  registerStorageHandlers({ giveUpStoredRuns: async () => {} });
  for (const id of [LIVE, BINNED, 'trip-2']) await makeProject({ id });
  // The folder stays, but this marker keeps it out of the live projects.
  putFile(BINNED, '.deleted', '{}');
});
afterAll(() => stop());
beforeEach(() => void clearAllTables(memoryDbClient));

/** One row of each kind: a chat with a message, a remembered message, a run and its state, a deleted task. */
function work(projectId: string, resourceId = projectId): void {
  const { storage } = memory;
  storage.addMessage({ threadId: `${resourceId}/topic`, resourceId, role: 'user', content: 'four' });
  // Saved without a resource, so only its run in `workflow_run_index` leads to the project. The
  // next one is found by its resource, and each call thus adds two snapshots.
  storage.saveSnapshot({ workflowName: 'film', runId: `run of ${resourceId}` }, 'twelve signs');
  storage.saveSnapshot({ workflowName: 'loop', runId: resourceId, resourceId }, 'twelve signs');
  const run = (sql: string, args: string[]) => memoryDbClient.execute({ sql, args });
  run('INSERT INTO workflow_run_index VALUES (?, ?)', [`run of ${resourceId}`, projectId]);
  // The scan has no figure for tasks, but `countAll` includes them, so a purge that left them
  // behind would be noticed.
  run('INSERT INTO background_tasks VALUES (?, ?)', [JSON.stringify({ projectId }), '{"isDeleted":true}']);
  run("INSERT INTO chat_sessions (id, project_id, stage_id, thread_id) VALUES (?, ?, ?, 't')", [
    resourceId,
    projectId,
    resourceId,
  ]);
  run(
    "INSERT INTO chat_messages (id, session_id, role, content, timestamp, sort_order) VALUES (?, ?, 'user', 'four', '', 0)",
    [resourceId, resourceId],
  );
}

function note(threadId: string, resourceId: string): void {
  // Fills one of the columns whose bytes the scan adds up.
  const change = (row: object) => ({ ...row, activeObservations: 'five!' }) as never;
  memory.storage.changeObservations({ threadId, resourceId }, () => '{}', change);
}

const count = (table: string) =>
  memoryDbClient.execute<{ count: number }>(`SELECT COUNT(*) AS count FROM ${table}`).rows[0]!.count;
const countAll = () =>
  [
    ...Object.values(AGENT_TABLES),
    'chat_sessions',
    'chat_messages',
    'workflow_run_index',
    'background_tasks',
  ].map(count);
const scan = () => dataOf(ask('memory:getOrphanDataStats'));

test('rows of projects in the bin and of lost ones are measured and purged, those of others stay', async () => {
  work(LIVE);
  work(LIVE, `${LIVE}-editor`);
  work('trip-2');
  // Looks like the beginning of "trip-2", whose rows a deletion would take as well.
  work('trip');
  note(`${LIVE}/topic`, LIVE);
  // Taken before any orphan is added: the purge must lead back to exactly these counts.
  const kept = countAll();
  expect(await scan()).toMatchObject({ hasOrphans: false, projectCount: 0, estimatedBytes: 0 });

  work(BINNED);
  work(BINNED, `${BINNED}_canvas`);
  work(GONE);
  note(`${GONE}/topic`, GONE);
  // Its thread is gone, its project is not.
  note('lost', LIVE);
  // Leaves the observation without its thread, which makes it an orphan although its project
  // lives.
  memoryDbClient.execute(`DELETE FROM ${AGENT_TABLES.threads} WHERE id = 'lost'`);

  const before = await scan();
  // Three calls of `work` for two projects give three rows of most kinds and six snapshots. The
  // bytes are 6 × 4 for messages, 2 × 5 for observations and 6 × 12 for snapshots, 106 in all.
  expect(before).toMatchObject({
    projectCount: 2,
    folders: [getProjectsDir()],
    projectIds: [BINNED, GONE],
    chatSessions: 3,
    chatMessages: 3,
    memoryThreads: 3,
    memoryMessages: 3,
    observationalMemory: 2,
    workflowRuns: 3,
    workflowSnapshots: 6,
    detachedObservationalMemory: 1,
    estimatedBytes: 6 * 'four'.length + 2 * 'five!'.length + 6 * 'twelve signs'.length,
    hasOrphans: true,
  });
  expect(await dataOf(ask('memory:cleanupOrphanData'))).toEqual({
    deletedProjects: 2,
    deletedWorkflowSnapshots: 6,
    deletedDetachedObservationalMemory: 1,
    before: { ...before, scannedAt: expect.any(String) },
  });
  expect(countAll()).toEqual(kept);
  // The purge takes the rows of a project in the bin, not its folder.
  expect(existsSync(getProjectDir(BINNED))).toBe(true);
});

test('one project that cannot be cleared away keeps no other, and is told of', async () => {
  for (const id of [LIVE, GONE, 'lost']) work(id);
  // Makes the deletion fail for one project, whose session then stays and still names it to the
  // next scan.
  memoryDbClient.script(`CREATE TRIGGER stuck BEFORE DELETE ON chat_sessions WHEN old.project_id = 'lost'
    BEGIN SELECT RAISE(ABORT, 'stuck'); END`);
  // If the trigger stayed, emptying the tables before the next test would fail on the same row.
  onTestFinished(() => memoryDbClient.script('DROP TRIGGER stuck'));
  expect(await ask('memory:cleanupOrphanData')).toMatchObject({ success: false, error: 'stuck' });
  expect(await scan()).toMatchObject({ projectIds: ['lost'] });
});

test('a projects folder that cannot be read makes no project an orphan', async () => {
  work(LIVE);
  const kept = countAll();
  // The current projects folder must be readable, or scan and purge both fail before a row is
  // touched. Other folders are treated more mildly: an unreadable one just has no orphans.
  renameSync(getProjectsDir(), `${getProjectsDir()}-unplugged`);
  onTestFinished(() => renameSync(`${getProjectsDir()}-unplugged`, getProjectsDir()));
  expect(await ask('memory:getOrphanDataStats')).toMatchObject({ success: false });
  expect(await ask('memory:cleanupOrphanData')).toMatchObject({ success: false });
  expect(countAll()).toEqual(kept);
});

test('a project whose folder has another name, or is a link, is there', async () => {
  // The id in the project file still says `LIVE`, and that counts as well as the folder's name.
  const renamed = `${getProjectDir(LIVE)} by hand`;
  renameSync(getProjectDir(LIVE), renamed);
  onTestFinished(() => renameSync(renamed, getProjectDir(LIVE)));
  // No project file can be read through this link, but its name alone is enough to keep the
  // project.
  symlinkSync('/drive/that/is/away', getProjectDir(GONE));
  onTestFinished(() => rmSync(getProjectDir(GONE)));
  for (const id of [LIVE, GONE]) work(id);
  expect(await scan()).toMatchObject({ hasOrphans: false });
  for (const projectId of [LIVE, GONE]) {
    expect(await ask('memory:deleteProject', { projectId })).toMatchObject({ success: false });
  }
  expect(count('chat_sessions')).toBe(2);
});

test('projects of another folder are there, also while its drive is away', async () => {
  const old = getProjectsDir();
  onTestFinished(() => setProjectsDir(old));
  const films = `${old}-films`;
  const see = (id: string, folder: string) => noteSeenProjects(memoryDbClient, folder, [id]);
  for (const id of [LIVE, GONE]) {
    work(id);
    // Notes the old folder as the place where both were seen, so they are looked for there after
    // the switch.
    see(id, old);
  }
  setProjectsDir(films);
  // The new folder needs a project of its own: in a folder without any, nothing counts as gone,
  // and "lost" would not be found.
  await makeProject({ id: 'new' });
  work('new');
  work('lost');
  see('lost', films);
  // `GONE` is missing from the old folder, which still holds others, and "lost" from the new one.
  // `LIVE` is still in the old one.
  expect(await scan()).toMatchObject({ projectIds: [GONE, 'lost'], folders: [old, films] });

  const refused = await ask('memory:deleteProject', { projectId: LIVE });
  expect(refused).toMatchObject({ success: false, error: expect.any(String) });
  renameSync(old, `${old}-unplugged`);
  onTestFinished(() => renameSync(`${old}-unplugged`, old));
  // With the old folder away, `GONE` can no longer be told from a project on an absent drive, so
  // it is no orphan now.
  expect(await scan()).toMatchObject({ projectIds: ['lost'] });
  await dataOf(ask('memory:cleanupOrphanData'));
  // Of the four sessions, just that of "lost" went.
  expect(count('chat_sessions')).toBe(3);
});

test('a deleted project takes its rows along, and none of another', async () => {
  // The first three belong to "p_1". The others differ in case, have another letter where LIKE
  // would take "_" for any sign, or go on without "-" or "_".
  for (const id of ['p_1', 'p_1-notes', 'p_1_canvas', 'P_1-notes', 'pX1_canvas', 'p_12']) work(id);
  const remove = () => dataOf(ask('memory:deleteProject', { projectId: 'p_1' }));
  // Threads are matched by the id and what follows it after a sign, sessions by the exact project
  // id: hence three and one.
  expect(await remove()).toEqual({ success: true, deletedThreads: 3, deletedSessions: 1 });
  const { rows } = memoryDbClient.execute(`SELECT resourceId AS id FROM ${AGENT_TABLES.threads} ORDER BY id`);
  expect(rows).toEqual([{ id: 'P_1-notes' }, { id: 'pX1_canvas' }, { id: 'p_12' }]);
  expect(count(AGENT_TABLES.messages)).toBe(3);
  // An id that the database no longer knows counts as gone, so asking again succeeds with zeros.
  expect(await remove()).toMatchObject({ deletedThreads: 0, deletedSessions: 0 });
});

test('everything is cleared with the right word only, and a search index can be filled again', async () => {
  const { script, execute } = memoryDbClient;
  script("CREATE VIRTUAL TABLE sounds USING fts5(title); INSERT INTO sounds VALUES ('rain')");
  work(LIVE);
  expect(await ask('memory:clearAll', { confirmToken: 'clear' })).toEqual({
    success: false,
    error: 'Invalid confirmation token',
  });
  expect(count('chat_messages')).toBe(1);
  // Clearing everything must also remove this folder inside a live project, while the tables are
  // emptied.
  putFile(LIVE, '.talk/a.png', 'shown in a talk');
  await dataOf(ask('memory:clearAll', { confirmToken: 'CLEAR' }));
  expect(existsSync(`${getProjectDir(LIVE)}/.talk`)).toBe(false);
  expect(countAll().every((rows) => rows === 0)).toBe(true);

  const find = () => execute("SELECT title FROM sounds WHERE sounds MATCH 'rain'").rows;
  expect(find()).toEqual([]);
  // Shows that the index still works: had the tables behind it been emptied directly, it would be
  // broken.
  execute("INSERT INTO sounds VALUES ('heavy rain')");
  expect(find()).toEqual([{ title: 'heavy rain' }]);
});
