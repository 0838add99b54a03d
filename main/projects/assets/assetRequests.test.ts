/*
 * Sends asset requests through `ask`, as a window does, and checks the answers against real files
 * in a temporary home. The handlers are registered once, while a new home and a project with two
 * episodes are made before each test. Small helpers fill in the project id and unwrap the answer,
 * so a refused request reaches the test as a rejected promise. Most tests put files down, send a
 * request, then look at the answer or the disk. What agents get to hear of is asked from the
 * project functions directly.
 */
import { existsSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import type { AskOf } from '../../../bridge';
import { ask, dataOf } from '../../../tests/askAsWindow';
import { makeProject, putFile, readText, useFreshHome } from '../../../tests/projects';
import { getProjectDir, listBroughtFiles, listUploadedMedia, noteAgentFile, registerAssetHandlers } from '..';

// Has to run before the first `ask`. The project comes with each request, so a new home needs no
// new registration.
registerAssetHandlers();
const projectId = 'p1';
/**
 * Previewing and deleting are asked with the same fields here: a file name, narrowed by a path or
 * an episode where one name fits several files.
 */
type Request = Omit<AskOf<'asset:preview'>, 'projectId'>;
const preview = async (request: Request) =>
  (await dataOf(ask('asset:preview', { projectId, ...request }))).path;
const remove = (request: Request) => dataOf(ask('asset:delete', { projectId, ...request }));
const upload = (request: Omit<AskOf<'asset:upload'>, 'projectId'>) =>
  dataOf(ask('asset:upload', { projectId, ...request }));
/**
 * Answers carry absolute paths in a home that changes with each test. Cutting the project folder
 * and the one separator after it leaves "assets/images/a.png", which can be compared with plain
 * text.
 */
const list = async (request: Omit<AskOf<'asset:list'>, 'projectId'> = {}) =>
  (await dataOf(ask('asset:list', { projectId, ...request }))).map(({ path }) =>
    path.slice(getProjectDir(projectId).length + 1),
  );

// The home comes first, because the project is made inside it. No id is given, so `projectId`
// above must match the one `makeProject` falls back to.
beforeEach(async () => {
  useFreshHome();
  await makeProject({}, 2);
});

test('the list holds anchors and episodes, each file once', async () => {
  const images = [
    'assets/images/a.png',
    'assets/anchors/characters/b.jpg',
    'episodes/ep-001/assets/images/c.png',
  ];
  // `._a.png` has the ending of a picture and still must not count as one. Of these three, one
  // joins the three pictures in the full list, which makes 4.
  const others = ['assets/video/old.mov', 'assets/analysis/beats.json', 'assets/images/._a.png'];
  for (const path of [...images, ...others]) putFile(projectId, path);
  // Sorting both sides leaves the order open, but a picture found twice would still make the
  // lengths differ.
  expect((await list({ type: 'image' })).sort()).toEqual([...images].sort());
  // Naming an episode leaves out the files of the project itself, anchors included.
  expect(await list({ type: 'image', episodeId: 'ep-001' })).toEqual([images[2]]);
  expect(await list({ type: 'all' })).toHaveLength(4);
});

test('a folder that is linked to another place hides itself alone, and says why when nothing else is there', async () => {
  const elsewhere = mkdtempSync(join(tmpdir(), 'elsewhere-'));
  writeFileSync(join(elsewhere, 'own.png'), 'x');
  const picture = putFile(projectId, 'assets/images/a.png');
  // One link to a folder and one to a single file: both lead out of the project, so neither may
  // add to the list.
  symlinkSync(elsewhere, join(getProjectDir(projectId), 'assets/footage'));
  symlinkSync(join(elsewhere, 'own.png'), join(getProjectDir(projectId), 'assets/own.png'));
  expect(await list()).toEqual(['assets/images/a.png']);
  // With the only real picture gone, an empty list would not tell why nothing is shown. The
  // request fails instead and names the linked folder.
  rmSync(picture);
  await expect(list()).rejects.toThrow('assets/footage 通过链接指向了项目之外');
});

test('a file bears the name of the node that shows it', async () => {
  putFile(projectId, 'assets/images/node-17.png');
  putFile(projectId, 'episodes/ep-001/assets/videos/node-18.mp4');
  // Nodes get the ids n0, n1 and so on. Each has the type `aiImage`, even the one with a film, so
  // the name has to be found through the address in its data.
  const canvasOf = (...data: object[]) =>
    JSON.stringify({ nodes: data.map((data, at) => ({ id: `n${at}`, type: 'aiImage', data })), edges: [] });
  // The line break in the label comes out as a space in the node name. The address leaves out the
  // `assets` folder that the path on disk has.
  const picture = { label: 'Fog\nover the pier', resultImageUrl: 'asset://p1/images/node-17.png' };
  writeFileSync(putFile(projectId, 'canvas.json'), canvasOf({ label: 'No medium' }, picture));
  const film = { label: 'Ferry', resultVideoUrl: 'asset://p1/episodes/ep-001/videos/node-18.mp4' };
  writeFileSync(putFile(projectId, 'episodes/ep-001/canvas.json'), canvasOf(film));
  // One unreadable canvas must not cost the list its files or the names found in the other
  // canvases.
  writeFileSync(putFile(projectId, 'episodes/ep-002/canvas.json'), '{ damaged');
  const assets = await dataOf(ask('asset:list', { projectId }));
  expect(assets.map(({ name, nodeName }) => [name, nodeName]).sort()).toEqual([
    ['node-17.png', 'Fog over the pier'],
    ['node-18.mp4', 'Ferry'],
  ]);
});

test('a name alone is looked for in the usual places', async () => {
  const old = putFile(projectId, 'assets/video/old.mov');
  const anchor = putFile(projectId, 'assets/anchors/locations/b.jpg');
  const second = putFile(projectId, 'episodes/ep-002/assets/audio/v.wav');
  expect([await preview({ fileName: 'old.mov' }), await preview({ fileName: 'b.jpg' })]).toEqual([
    old,
    anchor,
  ]);
  // No episode is named, yet the file is found in the second one: the search goes on into the
  // episodes.
  expect(await preview({ fileName: 'v.wav' })).toBe(second);
  await expect(preview({ fileName: 'gone.png' })).rejects.toThrow('Asset not found: gone.png');
  // Parent folder, separator and blank are refused as names, before they could become part of a
  // path. The second argument of `expect` shows which name failed.
  for (const fileName of ['..', 'a/b.png', ' ']) {
    await expect(preview({ fileName }), fileName).rejects.toThrow('Invalid file name');
  }
  // The type of `preview` leaves out the project id, so a bad one has to be sent with `ask`
  // itself.
  const request = { projectId: '../p1', fileName: 'b.jpg' };
  await expect(dataOf(ask('asset:preview', request))).rejects.toThrow('Invalid project slug');
});

test('of two files with one name, the one that is meant is deleted', async () => {
  // The folder "." stands for the project, so the third file lies in its own `assets/images`.
  const [first, second, third] = ['episodes/ep-001', 'episodes/ep-002', '.'].map((folder) =>
    putFile(projectId, `${folder}/assets/images/shot-1.png`),
  );
  await remove({ fileName: 'shot-1.png', path: second });
  // The file of ep-002 is already gone. A second request for it must do nothing, rather than fall
  // back on the file of the same name in ep-001 or in the project.
  await remove({ fileName: 'shot-1.png', episodeId: 'ep-002' });
  expect([first!, second!, third!].map((path) => existsSync(path))).toEqual([true, false, true]);
  await remove({ fileName: 'shot-1.png', episodeId: 'ep-001' });
  expect([existsSync(first!), existsSync(third!)]).toEqual([false, true]);
  // Relative to the folder of the assets, not to wherever the program was started.
  expect(await preview({ fileName: 'shot-1.png', path: 'images/shot-1.png' })).toBe(third);
  // Lying in the project is not enough. Name and path agree here, but the record of the project is
  // no asset and must survive the request.
  const record = join(getProjectDir(projectId), 'project.json');
  await expect(remove({ fileName: 'project.json', path: record })).rejects.toThrow('Invalid asset path');
});

test('a slide deck lies in the root of its project, and is listed, found and deleted there', async () => {
  const deck = putFile(projectId, 'Harbour.pptx');
  // A PDF beside the deck stays out of the list: the root is not listed as a whole.
  putFile(projectId, 'notes.pdf');
  expect(await list()).toEqual(['Harbour.pptx']);
  expect(await preview({ fileName: 'Harbour.pptx' })).toBe(deck);
  await remove({ fileName: 'Harbour.pptx', path: deck });
  expect(existsSync(deck)).toBe(false);
});

test('deleting by name reaches the root of the assets and never fails for a missing file', async () => {
  putFile(projectId, 'assets/notes.txt');
  await remove({ fileName: 'notes.txt' });
  // The second request finds nothing and must still succeed, so a caller may repeat a deletion.
  await remove({ fileName: 'notes.txt' });
  expect(existsSync(join(getProjectDir(projectId), 'assets/notes.txt'))).toBe(false);
});

test('an upload answers the file it wrote', async () => {
  putFile(projectId, 'assets/images/a.png');
  const bytes = new TextEncoder().encode('new');
  // The project already has an `a.png`, but the upload goes to an episode, so it keeps its name.
  // The text "new" is three bytes, hence the size of 3.
  const written = await upload({ fileName: 'a.png', data: bytes, episodeId: 'ep-001' });
  expect(written).toMatchObject({ name: 'a.png', type: 'image', size: 3 });
  expect(readText(projectId, 'episodes/ep-001/assets/images/a.png')).toBe('new');

  const picked = join(mkdtempSync(join(tmpdir(), 'picked-')), 'x.mp4');
  writeFileSync(picked, 'film');
  // The wished name decides, not the `x.mp4` of the source. Without an episode the film goes to
  // the `videos` folder of the project.
  expect((await upload({ fileName: 'b.mp4', sourcePath: picked })).path).toBe(
    join(getProjectDir(projectId), 'assets/videos/b.mp4'),
  );
  await expect(upload({ fileName: 'notes.txt', data: bytes })).rejects.toThrow(
    'Unsupported asset type: notes.txt',
  );
  await expect(upload({ fileName: 'a.png' })).rejects.toThrow('No upload data provided');
  await expect(upload({ fileName: 'a.png', data: bytes, episodeId: '..' })).rejects.toThrow(
    'Invalid episode id',
  );
  // This id is well formed, unlike "..", but the project has only two episodes. The upload fails
  // rather than making a folder for a third.
  await expect(upload({ fileName: 'a.png', data: bytes, episodeId: 'ep-009' })).rejects.toThrow(
    'invalidEpisodeRoute',
  );
  const gone = { projectId: 'deleted', fileName: 'a.png', data: bytes };
  await expect(dataOf(ask('asset:upload', gone))).rejects.toThrow('找不到该项目的文件夹');
  // A late upload must not bring back the folder of a project that is gone.
  expect(existsSync(getProjectDir('deleted'))).toBe(false);
});

test('agents hear of the media that the user has put there himself', async () => {
  // Of these ten, three come back at the end: the bottle, the pouring film and the spoken line.
  // The others drop out by their name, their folder or the node that shows them.
  const pictures = [
    'assets/images/瓶子.png',
    'assets/images/node-1718000000-2.png',
    'assets/images/1718000000000-0a1b2c3d-0000.png',
    'assets/anchors/characters/char-a.jpg',
    'assets/images/cat.png',
    'assets/videos/pouring.mp4',
    'assets/videos/reference.mp4',
    'assets/videos/S01.mp4',
    'assets/audio/line.mp3',
    'assets/audio/sfx-rain.mp3',
  ];
  for (const path of pictures) putFile(projectId, path);
  putFile(projectId, 'episodes/ep-001/assets/images/dog.png');
  const cat = {
    id: 'cat',
    type: 'aiImage',
    position: { x: 0, y: 0 },
    data: { resultImageUrl: 'asset://p1/images/cat.png' },
  };
  const film = { ...cat, id: 'S01', type: 'aiVideo', data: { resultVideoUrl: 'asset://p1/videos/S01.mp4' } };
  // His own film in a shot is still his.
  const own = { resultVideoUrl: 'asset://p1/videos/pouring.mp4', madeBy: 'user' };
  const pouring = { ...film, id: 'S02', data: own };
  // Only the canvas of ep-001 shows this picture, so the canvases of episodes have to be read too.
  const dog = { ...cat, data: { resultImageUrl: 'asset://p1/episodes/ep-001/images/dog.png' } };
  putFile(projectId, 'canvas.json', JSON.stringify({ nodes: [cat, film, pouring], edges: [] }));
  putFile(projectId, 'episodes/ep-001/canvas.json', JSON.stringify({ nodes: [dog], edges: [] }));
  const media = (await listUploadedMedia(projectId)).map(({ name, type, address }) => ({
    name,
    type,
    address,
  }));
  // One file of each type is left, so sorting by type gives a fixed order. Addresses are
  // percent-encoded, names are not.
  expect(media.sort((one, other) => one.type.localeCompare(other.type))).toEqual([
    { name: 'line.mp3', type: 'audio', address: 'asset://p1/audio/line.mp3' },
    { name: '瓶子.png', type: 'image', address: 'asset://p1/images/%E7%93%B6%E5%AD%90.png' },
    { name: 'pouring.mp4', type: 'video', address: 'asset://p1/videos/pouring.mp4' },
  ]);
});

test('before a file goes its project is searched for what needs it', async () => {
  await makeProject({ projectType: 'short-drama', seriesMode: 'multi' }, 2);
  const image = 'assets/images/小猫 1.png';
  const path = putFile('p1', image);
  // The same picture in its encoded spelling, with %20 for the space. The page below writes the
  // path plainly, so the search has to know both.
  const url = 'asset://p1/images/%E5%B0%8F%E7%8C%AB%201.png';
  putFile('p1', 'episodes/ep-001/index.html', `<img src="../../${image}">`);
  // This name ends like the one sought but belongs to another file, so the article must not show
  // up among the uses.
  putFile('p1', 'episodes/ep-002/article.md', '![](assets/images/other小猫 1.png)');
  const node = (id: string, data: object) => ({ id, type: 'aiImage', position: { x: 0, y: 0 }, data });
  const nodes = [node('a', { label: '封面', sourceImageUrls: [url] }), node('b', { label: '别的' })];
  putFile('p1', 'episodes/ep-002/canvas.json', JSON.stringify({ nodes, edges: [] }));
  putFile(
    'p1',
    'characters/char-a.json',
    JSON.stringify({ id: 'char-a', name: '阿猫', anchorStatus: 'ready', anchorImageUrl: url }),
  );

  expect(await dataOf(ask('asset:findUses', { projectId: 'p1', path }))).toEqual([
    { kind: 'film' },
    { kind: 'node', name: '封面' },
    { kind: 'character', name: '阿猫' },
  ]);
  await dataOf(ask('asset:delete', { projectId: 'p1', fileName: '小猫 1.png', path }));
  // Deleting also updates the character that used the picture: its anchor goes from ready to
  // missing.
  expect(JSON.parse(readText('p1', 'characters/char-a.json'))).toMatchObject({ anchorStatus: 'missing' });
});

test('a clip that an agent has cut is no upload, until the user puts another in its place', async () => {
  for (const path of [
    'assets/videos/clip.mp4',
    'assets/videos/own-node-1.mp4',
    'assets/documents/notes.pdf',
  ]) {
    putFile(projectId, path);
  }
  await noteAgentFile(projectId, join(getProjectDir(projectId), 'assets/videos/clip.mp4'));
  // Hides the outer `list` within this test and reduces each kind of file to its names.
  const list = async () => {
    const files = Object.entries(await listBroughtFiles(projectId));
    return Object.fromEntries(
      files.map(([kind, found]) => [kind, found.map(({ name }: { name: string }) => name)]),
    );
  };
  const documents = ['notes.pdf'];
  // `own-node-1.mp4` has "node-1" within its name and still counts as the user's.
  expect(await list()).toEqual({ media: ['own-node-1.mp4'], ofAgents: ['clip.mp4'], documents });
  // The path stays the same and only the content changes, so an agent's note must not hold for
  // whatever lies at that path later.
  putFile(projectId, 'assets/videos/clip.mp4', 'his own');
  expect(await list()).toMatchObject({ media: expect.arrayContaining(['clip.mp4']), ofAgents: [] });
});
