/*
 * Sends project requests the way a window does and compares the answers with the files and
 * database rows they leave behind. Each test starts in a fresh home folder, while the in-memory
 * database, the service mocks and the registered handlers serve the whole run. Some tests hold the
 * project lock or replace a single function, to bring about collisions and failures that are
 * otherwise hard to time. Opening a project starts watchers, so these are stopped once at the end.
 */
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import type { ProjectRecord } from '../../common/project';
import { openDatabase } from '../../platform/database';
import { ipc } from '../../platform/desktop';
import { ask, dataOf } from '../../tests/askAsWindow';
import { makeProject, plainWorkspaceFiles, putFile, readText, useFreshHome } from '../../tests/projects';
import { getProjectsDir } from '../folders';
import {
  exportSync,
  fileWatcher,
  finishRemovals,
  getProjectDir,
  readProjectById,
  readVisualSpec,
  registerProjectHandlers,
  setCompositionLinter,
  withProjectLock,
  writeProjectJson,
} from '.';
import * as removedFolders from './removedFolders';

const database = openDatabase(':memory:');
// Rows are tied to a project by project_id alone, so this column is enough to see which rows a
// deletion takes.
database.script(
  'CREATE TABLE chat_sessions (project_id TEXT); CREATE TABLE workflow_run_index (project_id TEXT)',
);
const forgetAgentWork = vi.fn(async (_projectId: string) => {});
const closeStudios = vi.fn(async (_projectId: string) => {});
const services = {
  files: plainWorkspaceFiles,
  deleteRenderWorkDirs: async () => ({ deletedBytes: 0, deletedDirCount: 0 }),
  database: () => database,
  forgetAgentWork,
  closeStudios,
};
// Registered once, so a test changes the behaviour of a mock instead of passing other services.
registerProjectHandlers(services);

/**
 * Keeps the order of the answer, so comparing with toEqual checks the sorting too.
 */
const list = async () => (await dataOf(ask('project:list'))).map(({ id }) => id);
const open = (projectId: string) => dataOf(ask('project:open', { projectId }));

// void drops the return value, because Vitest would run a returned function as cleanup after the
// test.
beforeEach(() => void useFreshHome());
afterAll(() => {
  fileWatcher.stopAll();
  exportSync.stopAll();
});

test('what is created is listed and opens', async () => {
  const created = await dataOf(ask('project:create', { topic: 'Tea', aspectRatio: '9:16' }));
  expect(await list()).toEqual([created.id]);
  const opened = await open(created.id);
  expect(opened).toMatchObject({ topic: 'Tea', visualSpecAspectRatio: '9:16' });
  // Timestamps are compared as text; equal ones pass, as creating and opening can fall into the
  // same moment.
  expect(opened.updatedAt >= created.updatedAt).toBe(true);
  // Whoever breaks this file can mend it only in the open project.
  putFile(created.id, 'visual-spec.json', '{');
  // The spec can no longer be parsed, yet opening succeeds and still answers with the ratio chosen
  // at creation.
  expect((await open(created.id)).visualSpecAspectRatio).toBe('9:16');
  const status = await dataOf(
    ask('project:getMigrationStatus', { projectId: created.id, scopeKey: 'project' }),
  );
  expect(status).toMatchObject({ status: 'completed' });
  // An unknown project has no status, which is answered with null and not with an error.
  expect(await dataOf(ask('project:getMigrationStatus', { projectId: 'other' }))).toBeNull();
});

test('the list is newest first and passes over what is broken or in the bin', async () => {
  await makeProject({ id: 'old', updatedAt: '2025' });
  await makeProject({ id: 'new', updatedAt: '2026', projectType: undefined });
  // Without updatedAt the creation date takes its place, so 2024 puts this one behind 2026 and
  // 2025.
  await makeProject({ id: 'created', updatedAt: undefined, createdAt: '2024' });
  await makeProject({ id: 'binned' });
  // This file marks a project as being in the bin; the folder and its record stay where they are.
  putFile('binned', '.deleted');
  putFile('damaged', 'project.json', '{');
  // It could not be sent to the window, and the others not with it.
  putFile('deep', 'project.json', `{"id": "deep", "pipeline": ${'['.repeat(5000)}${']'.repeat(5000)}}`);
  mkdirSync(getProjectDir('empty'));
  // A private file that happens to have an id is no project's record.
  const file = putFile('linked', 'project.json');
  writeFileSync(join(process.env.HOME!, 'token.json'), '{"id": "linked", "token": "secret"}');
  // A link cannot be made where a file exists, so putFile is used just to create the folder.
  rmSync(file);
  symlinkSync(join(process.env.HOME!, 'token.json'), file);
  expect(await list()).toEqual(['new', 'old', 'created']);
  expect(readText('new', 'project.json')).toContain('"projectType": "general"');
});

test('a title without an end reaches windows in short, and stays whole', async () => {
  await makeProject({ topic: 'x'.repeat(2000) });
  putFile('p1', 'index.html');
  const asked = { projectId: 'p1' };
  // The update names only the description. Were the shortened title written back with it, the
  // record read below would hold 500 characters and not 2000.
  const records = [
    (await dataOf(ask('project:list')))[0]!,
    await open('p1'),
    await dataOf(ask('project:update', { ...asked, updates: { description: 'New' } })),
    await dataOf(ask('project:read', asked)),
  ];
  expect(records.map(({ topic }) => topic.length)).toEqual([500, 500, 500, 500]);
  expect((await readProjectById('p1'))?.topic).toHaveLength(2000);
});

test('a project from somewhere else asks before it acts, until the user tells it not to', async () => {
  // A missing autoApprove counts as false here, so the comparison names every listed project.
  const approves = async () =>
    Object.fromEntries((await dataOf(ask('project:list'))).map(({ id, autoApprove }) => [id, !!autoApprove]));
  await makeProject({ id: 'own', autoApprove: true });
  // This listing has to come between the two projects: "own" exists before the first listing in
  // this home and keeps its approval, while "received" turns up afterwards and does not bring one
  // along.
  expect(await approves()).toEqual({ own: true });
  await makeProject({ id: 'received', autoApprove: true });
  // Whatever its file says, which nobody may be able to change.
  expect(await readProjectById('received')).not.toHaveProperty('autoApprove');
  expect(await approves()).toEqual({ own: true, received: false });
  expect(readText('received', 'project.json')).not.toContain('autoApprove');

  // Both directions are tried, and "own" must keep its approval while the other one changes.
  for (const autoApprove of [true, false]) {
    await dataOf(ask('project:update', { projectId: 'received', updates: { autoApprove } }));
    expect(await approves()).toEqual({ own: true, received: autoApprove });
  }
});

test('a folder named after its title moves to its id; a copy is not a second project', async () => {
  await makeProject({ id: 'p1' });
  // The record still says p1, so the listing has to find the project by its id and rename the
  // folder back.
  renameSync(getProjectDir('p1'), getProjectDir('my-trip'));
  expect(await list()).toEqual(['p1']);
  expect(readdirSync(getProjectsDir())).toEqual(['p1']);

  // The copy holds the id p1 while a folder p1 exists, so it can neither be listed nor take that
  // name.
  putFile('p1 copy', 'project.json', readText('p1', 'project.json'));
  // Used as a folder name, this id would lead out of the projects folder.
  putFile('trap', 'project.json', JSON.stringify({ id: '../outside' }));
  expect(await list()).toEqual(['p1']);
  await dataOf(ask('project:delete', { id: 'p1' }));
  // The deleted p1 still has its folder, in the bin. The copy must not step into its place under
  // the same id.
  expect(await list()).toEqual([]);
});

test('an update changes what it names, and never who the project is', async () => {
  const project = await makeProject();
  // The first three are fields that a window may not set; they are passed over without an error,
  // and the topic beside them is still saved.
  const updates = { id: 'x', slug: 'x', createdAt: 'x', topic: 'New', description: undefined };
  const updated = await dataOf(ask('project:update', { projectId: 'p1', updates }));
  expect(updated).toMatchObject({ id: 'p1', slug: project.slug, createdAt: project.createdAt, topic: 'New' });
  expect(updated.updatedAt > project.updatedAt).toBe(true);
  // An update does not create a record that is missing.
  await expect(dataOf(ask('project:update', { projectId: 'gone', updates }))).rejects.toThrow('ENOENT');
});

test('neither opening nor an update loses an episode that is being added', async () => {
  const project = await makeProject({}, 1);
  putFile('p1', 'episodes/ep-001/index.html');
  // Holds the lock from reading the record to writing it back whole. An update that did not wait
  // would either be overwritten by this older copy or drop ep-002 with its own.
  const adding = withProjectLock('p1', async () => {
    const known = await readProjectById('p1');
    // Leaves the update and the opening time to arrive while the record is about to change.
    await new Promise((done) => setTimeout(done, 30));
    const second = { ...project.episodes![0]!, id: 'ep-002', episodeNumber: 2 };
    await writeProjectJson({ ...known!, episodes: [...known!.episodes!, second] });
  });
  const update = dataOf(ask('project:update', { projectId: 'p1', updates: { topic: 'New' } }));
  await Promise.all([adding, update, open('p1')]);
  expect(await readProjectById('p1')).toMatchObject({
    topic: 'New',
    episodes: [{ id: 'ep-001' }, { id: 'ep-002' }],
  });
});

test('a frame that is chosen while the project opens stays', async () => {
  await makeProject();
  putFile('p1', 'index.html');
  // The first opening gets its work done beforehand, so that the spec read next is complete and
  // the second opening is the one that competes.
  await open('p1');
  const spec = await readVisualSpec('p1');
  const opening = withProjectLock('p1', async () => {
    const opened = open('p1');
    await new Promise((done) => setTimeout(done, 30));
    putFile('p1', 'visual-spec.json', JSON.stringify({ ...spec, aspectRatio: '1:1' }));
    // Wrapped in an object because an async function waits for a promise that it returns. The lock
    // would then be held until the opening ends, while the opening may be waiting for the lock.
    return { opened };
  });
  // The inner await ends with the lock, the outer one with the opening itself.
  expect(await (await opening).opened).toMatchObject({ visualSpecAspectRatio: '1:1' });
});

test('a series opens with an episode, and cannot without one', async () => {
  // The series has only two episodes, so ep-009 points to none and is left out of the answer.
  await makeProject({ activeEpisodeId: 'ep-009' }, 2);
  putFile('p1', 'episodes/ep-001/index.html');
  expect(await open('p1')).not.toHaveProperty('activeEpisodeId');
  await makeProject({ id: 'bare', seriesMode: 'multi' });
  await expect(open('bare')).rejects.toThrow('episodeId is required for series workspace operations');
});

test('the window hears of changes in every episode of an open series', async () => {
  const sent = vi.spyOn(ipc, 'sendToAll').mockReturnValue();
  await makeProject({}, 2);
  for (const id of ['ep-001', 'ep-002']) putFile('p1', `episodes/${id}/index.html`);
  // A spy without a replacement calls the real function; it only lets the test see when watching
  // has begun.
  const watching = vi.spyOn(fileWatcher, 'startWatching');
  await open('p1');
  // A file written before the watcher is ready could go unnoticed, and the test would wait in
  // vain.
  await vi.waitFor(() => expect(watching).toHaveResolved()); // a moment after the answer
  putFile('p1', 'episodes/ep-002/canvas.json', '{}');
  // One notice can gather several scopes, so canvas needs only to be among them.
  const notice = { projectId: 'p1', scopes: expect.arrayContaining(['canvas']) };
  await vi.waitFor(() => expect(sent).toHaveBeenCalledWith('file:watcher:changed', notice));
});

test.each([
  ['canvas.json', ''],
  ['script.md', '# Tea\n\n## VERSION_002\n\nsecond'],
])('an old project whose %s is damaged opens as it is, and says so', async (name, text) => {
  await makeProject();
  putFile('p1', 'index.html');
  putFile('p1', name, text);
  expect((await open('p1')).migrationWarning).toContain(name);
  // Opening must not replace a damaged document with an empty one, since the user may still save
  // something from it.
  expect(readText('p1', name)).toBe(text);
  // Valid as a canvas, and as a script plain text without a version heading, so it mends both
  // cases.
  putFile('p1', name, '{"nodes":[],"edges":[]}');
  expect(await open('p1')).not.toHaveProperty('migrationWarning');
});

test('records that begin with a byte order mark are read', async () => {
  const project = await makeProject();
  putFile('p1', 'index.html');
  const spec = await readVisualSpec('p1');
  // JSON.parse refuses a leading byte order mark, so each reader has to take it off first.
  putFile('p1', 'project.json', `\uFEFF${JSON.stringify(project)}`);
  putFile('p1', 'visual-spec.json', `\uFEFF${JSON.stringify({ ...spec, aspectRatio: '1:1' })}`);
  putFile('p1', 'canvas.json', '\uFEFF{"nodes":[],"edges":[]}');
  expect(await list()).toEqual(['p1']);
  const opened = await open('p1');
  expect(opened).toMatchObject({ topic: 'A trip', visualSpecAspectRatio: '1:1' });
  expect(opened).not.toHaveProperty('migrationWarning');
});

test('an old project opens unchanged where compositions cannot be checked, and says so', async () => {
  // With a check that throws, the old variants cannot be taken over: they stay in the record, and
  // the message goes into the warning.
  setCompositionLinter(async () => {
    throw new Error('no renderer');
  });
  await makeProject({ variants: [{ id: 'a', compositionPath: 'a.html' }] } as Partial<ProjectRecord>);
  putFile('p1', 'a.html');
  expect((await open('p1')).migrationWarning).toContain('no renderer');
  expect(await readProjectById('p1')).toHaveProperty('variants');
});

test('deleting forgets the work at once and keeps the files, unless it is for good', async () => {
  // The slug is the id of the other project, so a deletion that went by slug would hit the wrong
  // folder.
  await makeProject({ id: 'p1', slug: 'p2' });
  await makeProject({ id: 'p2' });
  database.script(
    "INSERT INTO chat_sessions VALUES ('p1'), ('p2'); INSERT INTO workflow_run_index VALUES ('p1')",
  );
  await expect(dataOf(ask('project:delete', { id: 'gone' }))).rejects.toThrow('ENOENT');
  // The missing record must be noticed before any work is dropped.
  expect(forgetAgentWork).not.toHaveBeenCalledWith('gone');
  // Agent work that cannot be stopped does not hold up the deletion.
  forgetAgentWork.mockRejectedValueOnce(new Error('busy'));
  // Where both are given, id decides and projectId is not acted on.
  expect(await dataOf(ask('project:delete', { id: 'p1', projectId: 'p2' }))).toEqual({ projectId: 'p1' });
  expect(JSON.parse(readText('p1', '.deleted'))).toHaveProperty('deletedAt');
  expect(forgetAgentWork).toHaveBeenCalledWith('p1');
  expect(closeStudios).toHaveBeenCalledWith('p1');
  expect(database.execute('SELECT * FROM chat_sessions').rows).toEqual([{ project_id: 'p2' }]);

  // The slug may be another project's folder.
  await dataOf(ask('project:delete', { id: 'p1', projectId: 'p2', permanent: true }));
  // The folder is already gone, and a permanent deletion may still be repeated without an error.
  await dataOf(ask('project:delete', { id: 'p1', projectId: 'p2', permanent: true }));
  expect([existsSync(getProjectDir('p1')), existsSync(getProjectDir('p2'))]).toEqual([false, true]);
  // Although id decides, a projectId that is no valid name is refused.
  await expect(dataOf(ask('project:delete', { id: 'p2', projectId: '..' }))).rejects.toThrow(
    'Invalid projectId: ..',
  );
  await expect(dataOf(ask('project:delete', {}))).rejects.toThrow('Invalid projectId: empty');
});

test('a project goes whole, also where its rows find no room to go, or the program was killed', async () => {
  await makeProject({ id: 'full' });
  // Every statement fails from here on, so the rows cannot be removed; the folder has to go
  // nevertheless.
  const noRoom = vi.spyOn(database, 'execute').mockImplementation(() => {
    throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
  });
  expect(await dataOf(ask('project:delete', { id: 'full', permanent: true }))).toEqual({ projectId: 'full' });
  noRoom.mockRestore();
  expect(readdirSync(getProjectsDir())).toEqual([]);

  // Killed right after the folder had left its place. Others may have hidden folders of their own there.
  await makeProject({ id: 'killed' });
  // The form that marks a folder as set aside is the prefix with a UUID; ".removed-photos" has
  // only the prefix and must survive.
  const left = '.removed-0f8fad5b-d9cb-469f-a165-70867728950e';
  renameSync(getProjectDir('killed'), join(getProjectsDir(), left));
  mkdirSync(join(getProjectsDir(), '.removed-photos'));
  expect(await list()).toEqual([]);
  // Listing hides the folder but does not clear it away; that is left to finishRemovals.
  expect(readdirSync(getProjectsDir()).sort()).toEqual([left, '.removed-photos']);
  database.script("INSERT INTO chat_sessions VALUES ('killed')");
  await finishRemovals(services);
  expect(readdirSync(getProjectsDir())).toEqual(['.removed-photos']);
  // The folder name no longer tells the id, so it has to come from the record inside, before that
  // is deleted.
  expect(forgetAgentWork).toHaveBeenLastCalledWith('killed');
  expect(database.execute("SELECT * FROM chat_sessions WHERE project_id = 'killed'").rows).toEqual([]);
});

test('a project whose folder cannot leave its place stays as it was', async () => {
  await makeProject({ id: 'busy' });
  void fileWatcher.startWatching('busy', getProjectDir('busy'));
  // Forgets the calls of earlier tests, so that the last check speaks of this deletion alone.
  forgetAgentWork.mockClear();
  // As Windows answers while a file in it is open.
  const busy = Object.assign(new Error('EBUSY: resource busy'), { code: 'EBUSY' });
  // Setting the folder aside is the step that can fail, so nothing irreversible may happen before
  // it: the agent work is untouched and the project is still watched afterwards.
  const move = vi.spyOn(removedFolders, 'setAside').mockRejectedValue(busy);
  await expect(dataOf(ask('project:delete', { id: 'busy', permanent: true }))).rejects.toThrow('EBUSY');
  move.mockRestore();
  expect(await list()).toEqual(['busy']);
  expect(fileWatcher.isWatching('busy')).toBe(true);
  expect(forgetAgentWork).not.toHaveBeenCalled();
});
