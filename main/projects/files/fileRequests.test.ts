/*
 * Sends file requests as a window does and checks both the answers and what is left on disk. `ask`
 * yields the raw answer, while `dataOf` unwraps it or throws its error, so a refusal shows up as a
 * rejected promise. The handlers are registered once, but the home folder and the project `p1` are
 * made anew before each test, so tests cannot see one another's files. State that must not come
 * through the handlers is put on disk directly, and the file manager, the folder chooser and
 * messages to windows are replaced where a test needs them.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { AskOf } from '../../../bridge';
import { placeFields, wholeSeries } from '../../../common/project';
import { dialogs, ipc, system } from '../../../platform/desktop';
import { putInPlace } from '../../../platform/files';
import { ask, dataOf } from '../../../tests/askAsWindow';
import { makeProject, putFile, readText, useFreshHome } from '../../../tests/projects';
import { getProjectsDir } from '../../folders';
import { fileWatcher, getProjectDir, registerFileHandlers, withCanvasLock } from '..';

registerFileHandlers({ getAssetServerUrl: () => 'http://files' });
const projectId = 'p1';
/** What the project's own folder holds. */
const own = placeFields(wholeSeries(projectId));
/**
 * `more` is spread last, so it can add `episodeId` or `base` and can also replace the project, as
 * the save to `deleted` does.
 */
const save = (path: string, content: string, more = {}) =>
  dataOf(ask('file:save', { ...own, path, content, ...more }));

let home: string;
// The home must be set before the project is made, since the projects folder lies below it.
beforeEach(async () => {
  home = useFreshHome();
  await makeProject({}, 1);
});

test('documents are saved and read where they belong', async () => {
  const { path } = await save('notes/a.md', 'A');
  expect(path).toBe(join(getProjectDir(projectId), 'notes/a.md'));
  await save('script.md', 'E', { episodeId: 'ep-001' });
  expect(readText(projectId, 'episodes/ep-001/script.md')).toBe('E');
  const read = await dataOf(ask('file:readFile', { ...own, path: 'script.md', episodeId: 'ep-001' }));
  expect(read.content).toBe('E');
  // The four bytes are 灯塔 in GB18030 and are not valid UTF-8. The other text has a byte order mark
  // and a Windows line end, and both must survive reading.
  const [gb18030, marked] = [Buffer.from('b5c6cbfe', 'hex'), '\ufeffA\r\n'];
  for (const [bytes, text] of [
    [gb18030, '灯塔'],
    [marked, marked],
  ] as const) {
    // Written past the handler, because a save takes text and could not put these raw bytes on
    // disk.
    writeFileSync(path, bytes);
    expect((await dataOf(ask('file:readFile', { ...own, path: 'notes/a.md' }))).content).toBe(text);
  }
  // With `resolveOnly` nothing is read, so a missing file is no failure and its content is empty.
  expect((await dataOf(ask('file:open', { ...own, path: 'gone.md', resolveOnly: true }))).content).toBe('');
  await expect(save('../x.md', '')).rejects.toThrow('Path traversal detected');
  await expect(save('visual-spec.json', '{}')).rejects.toThrow('must be updated via visual-spec:patch');
  // The same file in another spelling: the refusal must go by the resolved place, not by the text
  // of the request.
  await expect(save('./visual-spec.json', '{}')).rejects.toThrow('must be updated via visual-spec:patch');
  await expect(save('a.md', '', { projectId: 'deleted' })).rejects.toThrow('找不到该项目的文件夹');
});

test('letters that could not be read are still in a copy beside the saved text', async () => {
  // A Greek text, cut off in the midst of what would be a Chinese letter.
  const unreadable = Buffer.from('c1c2c3ffe1', 'hex');
  // The byte ff occurs neither in UTF-8 nor as the second byte of a GB18030 pair, so these bytes
  // fit neither encoding.
  putFile(projectId, 'old.md', unreadable);
  putFile(projectId, 'chinese.md', Buffer.from('b5c6cbfe', 'hex'));
  // The first save replaces the old bytes, the second replaces text that can be read. So `old.md`
  // must get one copy, not two, and `chinese.md` none, as its letters could be read.
  for (const name of ['old.md', 'chinese.md']) {
    await save(name, 'first');
    await save(name, 'second');
  }
  expect(readFileSync(join(getProjectDir(projectId), 'old (2).md'))).toEqual(unreadable);
  const copies = readdirSync(getProjectDir(projectId)).filter((name) => name.includes('('));
  expect(copies).toEqual(['old (2).md']);
});

test('saves and deletions of a file are done in the order of their requests', async () => {
  const at = { ...own, path: 'a.md' };
  // A wrong order may come out right by luck, hence many rounds. Each ends with the file deleted,
  // so the next starts without it.
  for (let round = 0; round < 50; round++) {
    const saves = ['1', '2', '3'].map((text) => save('a.md', text));
    await Promise.all(saves);
    expect(readText(projectId, 'a.md')).toBe('3');
    // The deletion is sent while the save is still under way. If it overtook the save, the file
    // would be back with the text 4.
    await Promise.all([save('a.md', '4'), dataOf(ask('file:delete', at))]);
    expect((await dataOf(ask('file:exists', at))).exists).toBe(false);
  }
});

test("the window's own canvas save is no news to it", async () => {
  const suppress = vi.spyOn(fileWatcher, 'suppressChange');
  // The canvas belongs to an episode, yet the watcher is told to keep quiet under the project's
  // id.
  await save('canvas.json', '{}', { episodeId: 'ep-001' });
  expect(suppress).toHaveBeenCalledWith(projectId, 600);
});

test('a canvas is saved with what others have changed since the window last saw it', async () => {
  const node = (id: string, data: object) => ({ id, type: 'aiImage', data, position: { x: 0, y: 0 } });
  const canvasOf = (...nodes: object[]) => JSON.stringify({ nodes, edges: [] });
  // What the window last saw. The merge compares both the disk and the window's content with it to
  // tell who has changed what.
  const base = canvasOf(node('a', { prompt: 'old' }));
  // On disk the prompt is still as in `base`, but a label and the node `b` have been added since.
  putFile(projectId, 'canvas.json', canvasOf(node('a', { prompt: 'old', label: 'theirs' }), node('b', {})));
  const content = canvasOf(node('a', { prompt: 'mine' }));
  const saved = await dataOf(ask('file:save', { ...own, path: 'canvas.json', content, base }));
  expect(saved.content).toBe(readText(projectId, 'canvas.json'));
  // The prompt differs from `base` only in the window's content, so `mine` wins. The label and `b`
  // are missing from `base`, so their absence from the content is not taken for a deletion.
  expect(JSON.parse(saved.content!).nodes).toMatchObject([
    { id: 'a', data: { prompt: 'mine', label: 'theirs' } },
    { id: 'b' },
  ]);
});

test('a canvas that is being saved brings no deleted episode back', async () => {
  let saved: Promise<unknown> | undefined;
  // The lock is held here while the save is sent, so the save has to wait until the episode has
  // been taken out of the project.
  await withCanvasLock(projectId, async () => {
    saved = save('canvas.json', '{}', { episodeId: 'ep-001' });
    // Keeps a rejection that comes before the `expect` below from counting as unhandled. `saved`
    // itself still rejects.
    saved.catch(() => undefined);
    // It has found its place by now, and waits.
    await new Promise((resolve) => setTimeout(resolve, 50));
    const project = JSON.parse(readText(projectId, 'project.json'));
    putFile(projectId, 'project.json', JSON.stringify({ ...project, seriesMode: 'multi', episodes: [] }));
  });
  // The place found before the wait is no longer valid, so the save must look at the project again
  // once it has the lock. Otherwise writing would make the episode's folder anew.
  await expect(saved).rejects.toThrow('invalidEpisodeRoute');
  expect(existsSync(join(getProjectDir(projectId), 'episodes/ep-001'))).toBe(false);
});

test("another's canvas change right after that is", async () => {
  const sent = vi.spyOn(ipc, 'sendToAll').mockReturnValue();
  // Registered before watching starts, so the watcher is stopped even if the test fails midway.
  onTestFinished(() => fileWatcher.stopAll());
  await fileWatcher.startWatching(projectId, getProjectDir(projectId));
  await save('canvas.json', '{}');
  // This write follows the window's own save at once. The silence kept for that save must not
  // swallow it.
  await withCanvasLock(projectId, async () => putFile(projectId, 'canvas.json', '{"nodes": []}'));
  const notice = { projectId, scopes: expect.arrayContaining(['canvas']) };
  // The watcher reports some time after the write, so the check is repeated until the notice is
  // there. Other scopes may come with it.
  await vi.waitFor(() => expect(sent).toHaveBeenCalledWith('file:watcher:changed', notice));
});

test('without a project only files in the projects folder are read', async () => {
  // Inside the home but outside the projects folder, which lies deeper, in `.tessaloom/projects`.
  const outside = join(home, 'secret.txt');
  writeFileSync(outside, 's');
  // Hides the outer `own`: here it is the absolute path of a file, and the requests below name no
  // project.
  const own = putFile(projectId, 'a.md', 'A');
  expect((await dataOf(ask('file:readFile', { path: own }))).content).toBe('A');
  for (const channel of ['file:readFile', 'file:open', 'file:delete', 'file:resolvePath'] as const) {
    const error = expect.stringContaining('Path traversal detected');
    expect(await ask(channel, { path: outside }), channel).toEqual({ success: false, error });
  }
  await expect(dataOf(ask('file:readDirTree', { path: home }))).rejects.toThrow('Path traversal detected');
  // This channel takes a path from anywhere. The single letter s becomes `cw==`, and as the name
  // is not an image's, the type is the general one.
  const picture = await dataOf(ask('file:readFileAsBase64', { filePath: outside }));
  expect(picture).toEqual({ base64: 'cw==', mimeType: 'application/octet-stream', filename: 'secret.txt' });
});

test('a copy goes into the folder the user picks', async () => {
  putFile(projectId, 'assets/images/a b.png', 'P');
  const folder = join(home, 'exports');
  // `useChooser` gives back a function that ends the replacement, which runs when the test is
  // over.
  onTestFinished(dialogs.useChooser(async () => [folder]));
  const copy = {
    path: 'a.png',
    sourcePath: `asset://${projectId}/images/a%20b.png`,
    promptForDirectory: true,
  };
  // The name comes from the source, with `%20` decoded to a space, and not from `path`, which says
  // `a.png`.
  expect(await dataOf(ask('file:save', copy))).toEqual({ path: join(folder, 'a b.png') });
  expect(await dataOf(ask('file:save', copy))).toEqual({ path: join(folder, 'a b (2).png') });
  // Other programs refuse a JPEG that is called a PNG.
  writeFileSync(putFile(projectId, 'assets/images/j.png', ''), Buffer.from('ffd8ffe0', 'hex'));
  const jpeg = { ...copy, sourcePath: `asset://${projectId}/images/j.png` };
  expect(await dataOf(ask('file:save', jpeg))).toEqual({ path: join(folder, 'j.jpg') });
  // Taken away so that the folder holds just the two copies of P when the copies are counted
  // below.
  rmSync(join(folder, 'j.jpg'));
  // Another picture of the same name at the same moment has its own copy, too.
  const sourcePath = putFile(projectId, 'episodes/ep-001/assets/images/a b.png', 'E');
  const nowhere = { ...copy, promptForDirectory: false };
  // Without a dialog `path` itself is the target, and `a.png` without a project is not absolute.
  await expect(dataOf(ask('file:save', nowhere))).rejects.toThrow('Not an absolute path');
  await Promise.all([copy, { ...copy, sourcePath }].map((each) => dataOf(ask('file:save', each))));
  const copies = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'));
  // Two copies of P from before, and one each of P and E from the pair sent at once. Had both
  // taken the same free name, one would be missing.
  expect(copies.sort()).toEqual(['E', 'P', 'P', 'P']);
  expect(await dataOf(ask('file:pickDirectory'))).toEqual({ path: folder });

  // The user's own notes may have the name that a text is given.
  const text = { path: 'result.md', content: 'made', promptForDirectory: true };
  writeFileSync(join(folder, 'result.md'), 'own');
  expect(await dataOf(ask('file:save', text))).toEqual({ path: join(folder, 'result (2).md') });
  expect(['result.md', 'result (2).md'].map((name) => readFileSync(join(folder, name), 'utf8'))).toEqual([
    'own',
    'made',
  ]);

  // An empty choice is what a cancelled dialog gives.
  onTestFinished(dialogs.useChooser(async () => []));
  await expect(dataOf(ask('file:save', copy))).rejects.toThrow('Export cancelled');
  await expect(dataOf(ask('file:pickDirectory'))).rejects.toThrow('Directory selection cancelled');
});

test('folders open and files are shown in the file manager', async () => {
  const openPath = vi.spyOn(system, 'openPath').mockResolvedValue();
  const showInFolder = vi.spyOn(system, 'showInFolder').mockResolvedValue();
  await dataOf(ask('file:open', { ...own, path: '.', reveal: true }));
  expect(openPath).toHaveBeenCalledWith(getProjectDir(projectId));
  // This place does not exist and belongs to no project. It is still handed on, since revealing
  // without a project does not resolve the path.
  await dataOf(ask('file:open', { path: '/anywhere/a.mp4', reveal: true }));
  await dataOf(ask('file:open', { path: '/anywhere/b.mp4', reveal: true, resolveOnly: true }));
  // `b.mp4` is absent because `resolveOnly` wins over `reveal`. The project's folder is absent
  // too, as a folder is opened instead.
  expect(showInFolder.mock.calls).toEqual([['/anywhere/a.mp4']]);
});

test('removing asks for a project and spares its folder', async () => {
  const file = putFile(projectId, 'temp/a/b.txt');
  const remove = async (request: AskOf<'file:exists'>) =>
    (await dataOf(ask('file:exists', { remove: true, ...request }))).exists;
  // Without a project nothing is removed, whatever the path.
  await remove({ path: file });
  await remove({ path: '.', ...own });
  // Leads out of the project's folder and back to it, so it names the same folder as `.` does.
  await remove({ path: '../p1', ...own });
  expect(existsSync(file)).toBe(true);
  // The answer tells whether the file is there afterwards, so false means that the folder went
  // with all it held.
  expect(await remove({ path: 'temp', ...own })).toBe(false);
  expect(existsSync(file)).toBe(false);
  expect(await remove({ path: 'project.json', ...own })).toBe(true);
  // A path out of the project is answered as not existing here, not as a failure.
  expect(await dataOf(ask('file:exists', { path: '../..', ...own }))).toEqual({ exists: false });
});

test('neither renaming nor moving replaces a file', async () => {
  putFile(projectId, 'a.txt', 'A');
  putFile(projectId, 'b.txt', 'B');
  putFile(projectId, 'folder/a.txt', 'F');
  const rename = (path: string, newName: string) => dataOf(ask('file:rename', { projectId, path, newName }));
  const move = (sourcePath: string, targetDirPath?: string) =>
    dataOf(ask('file:move', { projectId, sourcePath, targetDirPath }));
  await expect(rename('a.txt', 'b.txt')).rejects.toThrow('already exists');
  await expect(move('a.txt', 'folder')).rejects.toThrow('already exists');
  await expect(rename('a.txt', '../c.txt')).rejects.toThrow('Invalid file name');
  await expect(rename('Project.JSON', 'c.txt')).rejects.toThrow('cannot be renamed');
  // An empty path is the project's own folder.
  await expect(rename('', 'p2')).rejects.toThrow('cannot be renamed');
  await expect(move('project.json', 'folder')).rejects.toThrow('cannot be moved');
  putFile(projectId, 'episodes/ep-001/episode.json', '{}');
  await expect(move('episodes', 'folder')).rejects.toThrow('cannot be moved');
  await expect(rename('episodes', 'old')).rejects.toThrow('cannot be renamed');
  expect(await dataOf(ask('file:exists', { ...own, path: 'episodes', remove: true }))).toEqual({
    exists: true,
  });
  await expect(move('gone.txt')).rejects.toThrow('Source file not found');
  await expect(move('a.txt', 'b.txt')).rejects.toThrow('Target is not a valid directory');
  await expect(move('folder', 'folder')).rejects.toThrow('into its own subdirectory');

  // The refusals above must have left `a.txt` in its place, or this rename would find no source.
  expect((await rename('a.txt', 'c.txt')).newPath).toBe(join(getProjectDir(projectId), 'c.txt'));
  await move('c.txt', 'folder');
  expect(readText(projectId, 'folder/c.txt') + readText(projectId, 'b.txt')).toBe('AB');

  putFile(projectId, 'other/b.txt', 'O');
  // Both want `folder/b.txt`. `allSettled` is needed because one of them has to fail.
  const atOnce = await Promise.allSettled([move('b.txt', 'folder'), move('other/b.txt', 'folder')]);
  // Either may come first; the other stays where it was.
  expect(atOnce.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
  const places = ['b.txt', 'other/b.txt', 'folder/b.txt'].filter((path) =>
    existsSync(join(getProjectDir(projectId), path)),
  );
  // Both texts must still exist, each once, whichever move came first.
  expect(places.map((path) => readText(projectId, path)).sort()).toEqual(['B', 'O']);
});

test('system files and folders are not deleted', async () => {
  const remove = (path: string) => dataOf(ask('file:delete', { projectId, path }));
  putFile(projectId, 'a/b.txt');
  // No such file has been made, so the name alone is refused, in any case of its letters.
  await expect(remove('Topic.MD')).rejects.toThrow('cannot be deleted');
  await expect(remove('a')).rejects.toThrow('Directories cannot be deleted.');
  expect(await remove('a/b.txt')).toEqual({ deleted: true });
  // Deleting what is already gone succeeds, so a repeated request does no harm.
  expect(await remove('a/b.txt')).toEqual({ deleted: true });
});

test('the tree shows folders first and survives a link that leads back up', async () => {
  for (const path of ['b.txt', 'a.txt', 'z/deep/x.txt', '.hidden/x.txt']) putFile(projectId, path);
  symlinkSync(getProjectDir(projectId), join(getProjectDir(projectId), 'loop'));
  // Both requests are sent before either is answered, so that the second meets the running walk.
  const [answer, same] = await Promise.all([1, 2].map(() => dataOf(ask('file:readDirTree', { projectId }))));
  // The link counts as a folder and stands before `z`; `.hidden` is left out.
  expect(answer?.tree.map(({ name }) => name)).toEqual(['loop', 'z', 'a.txt', 'b.txt', 'project.json']);
  expect(answer?.tree[1]?.children?.[0]?.children?.[0]).toMatchObject({ path: 'z/deep/x.txt', depth: 2 });
  // The very same object, not an equal one: entries get random ids, so a second walk would differ.
  expect(same?.tree).toBe(answer?.tree);

  const all = await dataOf(ask('file:readDir', { ...own, recursive: true }));
  expect(all.entries.slice(1, 4).map(({ path }) => path)).toEqual(['z', 'z/deep', 'z/deep/x.txt']);
  // Without `recursive` the project's `exports` folder is listed, and it has not been made yet.
  await expect(dataOf(ask('file:readDir', { ...own }))).rejects.toThrow('ENOENT');
  mkdirSync(join(getProjectDir(projectId), 'exports'));
  utimesSync(putFile(projectId, 'exports/old.mp4'), 1, 1);
  putFile(projectId, 'exports/new.mp4');
  const exported = await dataOf(ask('file:readDir', { ...own }));
  expect(exported.entries.map(({ name }) => name)).toEqual(['new.mp4', 'old.mp4']);
});

test('the tree does not show a file that is being written', async () => {
  const tree = async () => {
    const { tree } = await dataOf(ask('file:readDirTree', { projectId }));
    return tree.map(({ name }) => name);
  };
  let meanwhile: string[] = [];
  // The tree is read between the start of writing and the moment the file takes its final name.
  await putInPlace(join(getProjectDir(projectId), 'clip.mp4'), async (temporary) => {
    writeFileSync(temporary, 'half');
    meanwhile = await tree();
  });
  expect([meanwhile, await tree()]).toEqual([['project.json'], ['clip.mp4', 'project.json']]);
});

test('documents are listed, episodes included, newest first', async () => {
  // Each is left out for its own reason: a skipped folder, a skipped folder further down, a hidden
  // folder and a wrong ending.
  for (const path of ['assets/a.md', 'x/compositions/a.md', '.zeravurarus/x.md', 'a.md.tmp']) {
    putFile(projectId, path);
  }
  utimesSync(putFile(projectId, 'Notes.MD'), 1, 1);
  utimesSync(putFile(projectId, 'episodes/ep-001/script.md'), 2, 2);
  putFile(projectId, 'visual-spec.json');
  const { documents, fileTimestamps } = await dataOf(ask('file:listMarkdownDocuments', { projectId }));
  expect(documents).toEqual([
    { relativePath: 'episodes/ep-001/script.md', updatedAt: '1970-01-01T00:00:02.000Z' },
    { relativePath: 'Notes.MD', updatedAt: '1970-01-01T00:00:01.000Z' },
  ]);
  // Of the timed files only this one exists; the others get no key.
  expect(Object.keys(fileTimestamps)).toEqual(['visual-spec.json']);
});

test('where local files are served', async () => {
  const appDir = join(home, '.tessaloom');
  expect(await dataOf(ask('file:getAssetServerUrl'))).toEqual({ baseUrl: 'http://files', appDir });
  expect(getProjectsDir()).toBe(join(appDir, 'projects'));
});
