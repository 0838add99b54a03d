/*
 * Checks how the state of a film follows from its canvas, its page, its media and the rendered
 * file. The step is "none" for an empty template, "behind" when the canvas holds something the
 * last cut has not taken up, "cut" when the page or its files are newer than the film, and "film"
 * when nothing is left to do. Each test starts in a fresh home with a finished film, changes
 * something and reads the step again. The last two tests compare two pages directly.
 */
import { mkdtempSync, rmSync, statSync, symlinkSync, utimesSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Place } from '../../../common/project';
import { makeProject, putFile, readText, useFreshHome } from '../../../tests/projects';
import { runFfmpeg } from '../../media';
import { patchVisualSpec } from '../../projects';
import { taskQueueService } from '../../tasks';
import { compareCuts } from './compareCuts';
import { keepFilmSources, readFilmSources } from './filmSources';
import { beginCut, readFilmState } from './readFilmState';

const place: Place = { scope: 'single', projectId: 'p' };
/**
 * One video for each name; without names it gives an empty root, which some tests fill by
 * replacing the closing tag.
 */
const page = (...films: string[]) =>
  `<div data-composition-id="a" data-duration="1" data-width="2" data-height="2">${films
    .map((name) => `<video src="asset://p/videos/${name}"></video>`)
    .join('')}</div>`;
const board = (dialogue: string) => ({
  id: 'board',
  type: 'storyboard',
  position: { x: 0, y: 0 },
  data: { shots: [{ id: 's1', dialogue }] },
});
/**
 * The length of the voice, which putCanvas reads when it writes. It must be set before that call
 * to have an effect.
 */
let spoken = 1;
const putCanvas = (dialogue: string, ...films: string[]) => {
  // Each film has its file name as id and prompt, so the tests can look for "c.mp4" in what is
  // left out.
  const nodes = films.map((name) => ({
    id: name,
    type: 'aiVideo',
    position: { x: 0, y: 0 },
    data: { prompt: name, status: 'done', resultVideoUrl: `asset://p/videos/${name}` },
  }));
  const voice = {
    id: 'voice',
    type: 'aiAudio',
    position: { x: 0, y: 0 },
    data: { status: 'done', resultAudioPath: 'asset://p/audio/voice.mp3', resultDuration: spoken },
  };
  // No edges are written, so none of these media belongs to a shot; tests that need a link write
  // the canvas themselves.
  putFile('p', 'canvas.json', JSON.stringify({ nodes: [board(dialogue), voice, ...nodes], edges: [] }));
};
const step = async () => (await readFilmState(place)).step;
let workspace: string;

/** As an editor and a renderer leave it. */
async function makeFilm(): Promise<void> {
  // The first call begins a cut and gives back the function that ends it. Calling both at once is
  // an editor who looks at the canvas and leaves the page alone.
  await (await beginCut(place))();
  const sources = await readFilmSources(workspace);
  // The fingerprint of the page goes into the content of the film, so films of different pages
  // differ in their bytes.
  await keepFilmSources(workspace, putFile('p', 'exports/final.mp4', `film of ${sources.page}`), sources);
}

beforeEach(async () => {
  useFreshHome();
  spoken = 1;
  await makeProject({ id: 'p' });
  putFile('p', 'assets/videos/a.mp4', 'sea');
  putFile('p', 'assets/videos/b.mp4', 'fog');
  putCanvas('Hi', 'a.mp4', 'b.mp4');
  // What putFile returns is the path of the page; without its last part it is the workspace. The
  // media and the canvas must be there before makeFilm, which records their state.
  workspace = putFile('p', 'index.html', page('a.mp4', 'b.mp4')).slice(0, -'/index.html'.length);
  await makeFilm();
});

// Each row names a change, makes it and gives the step that must follow. A medium with new content
// asks for a new rendering, one that is gone asks for the editor, and the same bytes written again
// change nothing, though the file is newer.
test.each<[string, () => void, string]>([
  ['nothing', () => {}, 'film'],
  ['the page', () => putFile('p', 'index.html', page('a.mp4')), 'cut'],
  ['a film that the page names', () => putFile('p', 'assets/videos/a.mp4', 'new'), 'cut'],
  [
    'a film that the page names, which is gone,',
    () => rmSync(join(workspace, 'assets/videos/a.mp4')),
    'behind',
  ],
  [
    'the page, which names a photo that is gone,',
    () =>
      putFile('p', 'index.html', page('a.mp4').replace('</div>', '<img src="assets/images/gone.jpg"></div>')),
    'behind',
  ],
  ['the same file, written once more,', () => putFile('p', 'assets/videos/a.mp4', 'sea'), 'film'],
  ['a line', () => putCanvas('Bye', 'a.mp4', 'b.mp4'), 'behind'],
  [
    'the length of a voice, as much as one hears,',
    () => {
      // Set before the canvas is written, so the voice grows from 1 to 1.4 while its file stays
      // the same.
      spoken = 1.4;
      putCanvas('Hi', 'a.mp4', 'b.mp4');
    },
    'behind',
  ],
  ['the number of shots', () => putCanvas('Hi', 'a.mp4'), 'behind'],
  [
    'the page, to the empty template,',
    () => putFile('p', 'index.html', 'Default composition is ready'),
    'none',
  ],
])('%s has changed since the film was made: %s', async (_, change, expected) => {
  change();
  expect(await step()).toBe(expected);
});

test('an episode that kept its frame is not behind, whatever the series gets next', async () => {
  await makeProject({ id: 's', aspectRatio: '16:9', activeEpisodeId: 'ep-002' }, 2);
  const episode: Place = { scope: 'episode', projectId: 's', episodeId: 'ep-001' };
  const data = { prompt: 'sea', status: 'done', resultVideoUrl: 'asset://s/videos/a.mp4' };
  const film = { id: 'film', type: 'aiVideo', data: { ...data, width: 1280, height: 720 } };
  const edges = [{ id: 'e', source: 'board', target: 'film', sourceHandle: 'shot-s1' }];
  // The film records 1280 × 720, so the episode has a medium made in the old frame; that is what
  // lets it keep 16:9 when the series moves on.
  putFile('s', 'episodes/ep-001/canvas.json', JSON.stringify({ nodes: [board('Hi'), film], edges }));
  putFile('s', 'assets/videos/a.mp4', 'sea');
  // The helper's page measures 2 × 2, so its size is replaced to make it a true 16:9 page.
  const wide = page().replace('width="2"', 'width="1280"').replace('height="2"', 'height="720"');
  putFile('s', 'episodes/ep-001/index.html', wide);
  const stepIn = async (aspectRatio: '16:9' | '9:16' | '1:1') => {
    await patchVisualSpec('s', { aspectRatio }, { source: 'user' });
    return (await readFilmState(episode)).step;
  };
  await (await beginCut(episode))();
  // "cut" is the best step to be had here, since this episode was never rendered; "behind" would
  // mean that the new frame of the series had reached it.
  expect(await stepIn('9:16')).toBe('cut');
  // A word of it is changed meanwhile.
  await (await beginCut(episode))();
  // This cut was ended while the series stood at 9:16. Neither another frame nor the way back to
  // 16:9 may put the episode behind.
  expect(await stepIn('1:1')).toBe('cut');
  expect(await stepIn('16:9')).toBe('cut');
});

test('a film whose shots are charts, or the clips of the user, needs no media', async () => {
  const clip = { id: 'clip', type: 'video', data: { videoUrl: 'asset://p/videos/a.mp4' } };
  const put = (...shotTypes: string[]) => {
    const shots = shotTypes.map((shotType, at) => ({ id: `s${at + 1}`, shotType }));
    // The clip is linked to the first shot alone, however many shots there are. A second shot must
    // therefore draw itself, or it lacks a medium.
    const edges = [{ id: 'e', source: 'board', target: 'clip', sourceHandle: 'shot-s1' }];
    const nodes = [{ id: 'board', type: 'storyboard', data: { shots } }, clip];
    putFile('p', 'canvas.json', JSON.stringify({ nodes, edges }));
  };
  put('A-roll', 'Graphic');
  expect(await readFilmState(place)).toMatchObject({ needsNoMedia: true });
  // Nothing of it is made anew for a new frame, but its page is laid out for the old one.
  await makeFilm();
  expect(await step()).toBe('film');
  await patchVisualSpec('p', { aspectRatio: '9:16' }, { source: 'user' });
  expect(await step()).toBe('behind');
  // The page is the same as before, so it is the cut ended under the new frame that settles the
  // matter, not a new layout.
  await makeFilm();
  expect(await step()).toBe('film');
  // The third shot is neither a chart nor linked to a clip, so the film does need media now.
  put('A-roll', 'Graphic', 'A-roll');
  expect(await readFilmState(place)).not.toHaveProperty('needsNoMedia');
});

test('a chart whose numbers have changed on the canvas is still to be cut in', async () => {
  const put = (shotType: string, description: string) => {
    const shots = [{ id: 's1', shotType, description }];
    putFile(
      'p',
      'canvas.json',
      JSON.stringify({ nodes: [{ id: 'board', type: 'storyboard', data: { shots } }] }),
    );
  };
  // Makes a film with one description, then changes the description alone. For a chart the numbers
  // are what the viewer sees, so the film falls behind; for other footage the text is no part of
  // the picture.
  const changeIn = async (shotType: string) => {
    put(shotType, '42.7 %');
    await makeFilm();
    expect(await step()).toBe('film');
    put(shotType, '43.1 %');
    return step();
  };
  expect([await changeIn('Graphic'), await changeIn('A-roll')]).toEqual(['behind', 'film']);
});

test('a medium that another machine makes, or an older file speaks of, is not made here', async () => {
  // The queue is open and empty, so a node that calls itself "generating" has no task here to
  // prove it.
  vi.spyOn(taskQueueService, 'isOpen', 'get').mockReturnValue(true);
  const queue = vi.spyOn(taskQueueService, 'getQueue').mockReturnValue([]);
  onTestFinished(() => void vi.restoreAllMocks());
  const put = (data: object) => {
    const film = {
      id: 'c',
      type: 'aiVideo',
      data: { prompt: 'rain', model: 'm', status: 'generating', ...data },
    };
    putFile('p', 'canvas.json', JSON.stringify({ nodes: [film], edges: [] }));
  };
  const media = async () => (await readFilmState(place)).media;
  put({});
  expect(await media()).toMatchObject({ generating: 0, missing: 1 });
  // With a record of its order the node is no longer missing but left unanswered: it may have been
  // ordered already, so it is not simply counted as still to be made.
  put({ orderedFrom: { words: 'rain' } });
  expect(await media()).toMatchObject({ generating: 0, missing: 0, left: [{ id: 'c', why: 'unanswered' }] });
  // A running task for the same project and node is what makes the medium count as generating.
  queue.mockReturnValue([{ status: 'running', args: { projectId: 'p', nodeId: 'c' } }] as never);
  expect(await media()).toMatchObject({ generating: 1, left: [] });
});

test('a film of an earlier version is old once a medium of its page is newer', async () => {
  // Without the record of fingerprints only the times of the files are left to judge by.
  rmSync(join(workspace, 'exports/.made-from.json'));
  for (const name of ['index.html', 'assets/videos/a.mp4', 'assets/videos/b.mp4']) {
    utimesSync(join(workspace, name), 1, 1);
  }
  // Times are in seconds: the page and its media stand at 1 and the film at 10, so the film is
  // newer. Moving one medium to 20 makes the film old.
  utimesSync(join(workspace, 'exports/final.mp4'), 10, 10);
  expect(await step()).toBe('film');
  utimesSync(join(workspace, 'assets/videos/a.mp4'), 20, 20);
  expect(await step()).toBe('cut');
});

test('a new medium is offered to the editor once; what he leaves out stays out', async () => {
  putFile('p', 'assets/videos/c.mp4', 'rain');
  putCanvas('Hi', 'a.mp4', 'b.mp4', 'c.mp4');
  expect(await step()).toBe('behind');
  // The editor ends without taking in the third film. No shot leads to it, so having seen it is
  // enough and it is not offered again.
  await (await beginCut(place))();
  expect(await step()).toBe('film');
});

test('a cut is done, though nothing can be kept where its films lie', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  rmSync(join(workspace, 'exports'), { recursive: true });
  // The exports folder becomes a link to a folder outside the workspace. Ending the cut must still
  // resolve, with nothing named as left out, instead of failing with the record.
  symlinkSync(mkdtempSync(join(tmpdir(), 'disk-')), join(workspace, 'exports'));
  expect(await (await beginCut(place))()).toEqual([]);
});

test('a picture that no shot leads to changes nothing, made or not; one of a shot does', async () => {
  const canvas = JSON.parse(readText('p', 'canvas.json'));
  putFile('p', 'assets/images/cover.png', 'sun');
  const put = (data: object, edges: object[] = []) => {
    const cover = { id: 'cover', type: 'aiImage', position: { x: -380, y: 0 }, data };
    putFile('p', 'canvas.json', JSON.stringify({ nodes: [...canvas.nodes, cover], edges }));
  };
  const made = { prompt: 'sun', status: 'done', resultImageUrl: 'asset://p/images/cover.png' };
  const link = { id: 'e', source: 'board', target: 'cover', sourceHandle: 'shot-s1' };
  // Still to be made, but not linked to a shot: it is not counted as missing. The same data with
  // the link, further down, counts as one.
  put({ prompt: 'sun', model: 'm', status: 'idle' });
  expect(await readFilmState(place)).toMatchObject({ step: 'film', media: { missing: 0 } });
  put(made);
  expect(await step()).toBe('film');
  put({ prompt: 'sun', model: 'm', status: 'idle' }, [link]);
  expect(await readFilmState(place)).toMatchObject({ media: { missing: 1 } });
  // The picture is done and linked, but the last cut was made without it, so the editor has work
  // again.
  put(made, [link]);
  expect(await step()).toBe('behind');
});

test.each([
  ['video', 'videoUrl'],
  ['audio', 'audioUrl'],
])(
  "the user's own %s of a shot belongs to the cut, and one that lies beside it does not",
  async (type, field) => {
    const canvas = JSON.parse(readText('p', 'canvas.json'));
    for (const name of ['old', 'new']) putFile('p', `assets/videos/${name}.mp4`, name);
    // Without shots the footage merely lies on the canvas; with a shot's id an edge ties it to
    // that shot.
    const put = (name: string, ...shots: string[]) => {
      const data = { [field]: `asset://p/videos/${name}.mp4` };
      const footage = { id: 'footage', type, position: { x: 0, y: 0 }, data };
      const edges = shots.map((id) => ({
        id,
        source: 'board',
        target: 'footage',
        sourceHandle: `shot-${id}`,
      }));
      putFile('p', 'canvas.json', JSON.stringify({ nodes: [...canvas.nodes, footage], edges }));
    };
    put('old');
    expect(await step()).toBe('film');
    const { total } = (await readFilmState(place)).media;
    put('old', 's1');
    // A video of the user raises the total of media by one, while a sound leaves it as it was.
    // Both put the film behind.
    const counted = total + (type === 'video' ? 1 : 0);
    expect(await readFilmState(place)).toMatchObject({ step: 'behind', media: { total: counted } });
    putFile('p', 'index.html', page('a.mp4', 'b.mp4', 'old.mp4'));
    await makeFilm();
    expect(await step()).toBe('film');
    // The shot stays linked, but to another file, which neither the page nor the last cut knows.
    put('new', 's1');
    expect(await step()).toBe('behind');
  },
);

test('a film that only waits for what may be paid for is complete: a cover beside it is made by itself', async () => {
  putCanvas('Hi', 'a.mp4', 'b.mp4', 'c.mp4');
  const { nodes } = JSON.parse(readText('p', 'canvas.json'));
  const idle = { prompt: 'sun', model: 'm', status: 'idle' };
  const canvas = {
    nodes: [
      ...nodes.map((node: { id: string }) => (node.id === 'c.mp4' ? { ...node, data: idle } : node)),
      { id: 'cover', type: 'aiImage', position: { x: -380, y: 0 }, data: idle },
    ],
    edges: [{ id: 'e', source: 'board', target: 'c.mp4', sourceHandle: 'shot-s1' }],
  };
  putFile('p', 'canvas.json', JSON.stringify(canvas));
  // Both idle nodes are missing here: the film of the shot and the cover beside it.
  expect(await readFilmState(place)).toMatchObject({ media: { missing: 2, left: [] } });
  const args = { projectId: 'p', nodeId: 'c.mp4' };
  // A failed task that still carries the time of its order may have been paid for, so its film
  // moves from missing to left. The cover is as idle as before, yet missing drops from 2 to 0: by
  // itself it does not hold up the film.
  const order = { args, status: 'failed', result: { orderedAt: '2027-01-01' } };
  const isOpen = vi.spyOn(taskQueueService, 'isOpen', 'get').mockReturnValue(true);
  const getQueue = vi.spyOn(taskQueueService, 'getQueue').mockReturnValue([order] as never);
  onTestFinished(() => [isOpen, getQueue].forEach((spy) => void spy.mockRestore()));
  expect(await readFilmState(place)).toMatchObject({
    media: { missing: 0, left: [{ name: 'c.mp4', why: 'unanswered' }] },
  });
});

test('a cover that is made like the picture of a shot changes nothing either', async () => {
  const picture = (id: string, url?: string) => ({
    ...{ id, type: 'aiImage', position: { x: 0, y: 0 } },
    data: { prompt: 'sun', status: url ? 'done' : 'idle', resultImageUrl: url },
  });
  const still = picture('still', 'asset://p/images/still.png');
  // The second edge leads from the shot's picture to the cover, so the cover hangs on the shot
  // only indirectly. It is there even while the canvas has no cover node.
  const edges = [
    { id: 'e1', source: 'board', target: 'still', sourceHandle: 'shot-s1' },
    { id: 'e2', source: 'still', target: 'cover' },
  ];
  const put = (...nodes: object[]) =>
    putFile('p', 'canvas.json', JSON.stringify({ nodes: [board('Hi'), still, ...nodes], edges }));
  putFile('p', 'assets/images/still.png', 'shore');
  putFile('p', 'assets/images/cover.png', 'sun');
  putFile('p', 'index.html', page().replace('</div>', '<img src="asset://p/images/still.png"></div>'));
  put();
  await makeFilm();
  // First the cover is idle, then done. Neither may count as a missing medium or as news for the
  // cut.
  put(picture('cover'));
  expect(await readFilmState(place)).toMatchObject({ step: 'film', media: { missing: 0 } });
  put(picture('cover', 'asset://p/images/cover.png'));
  expect(await step()).toBe('film');
});

test('what an editor who changes nothing leaves out of a shot is named, and stays to be cut', async () => {
  putFile('p', 'assets/videos/c.mp4', 'rain');
  putCanvas('Hi', 'a.mp4', 'b.mp4', 'c.mp4');
  const canvas = JSON.parse(readText('p', 'canvas.json'));
  const link = { id: 'e', source: 'board', target: 'c.mp4', sourceHandle: 'shot-s1' };
  putFile('p', 'canvas.json', JSON.stringify({ ...canvas, edges: [link] }));
  // Unlike a medium that lies beside the shots, one that is linked to a shot is not settled by
  // having been seen: it is named, and the film stays behind.
  expect(await (await beginCut(place))()).toEqual(['c.mp4']);
  expect(await step()).toBe('behind');
  // The shot of this one was removed.
  const nodes = canvas.nodes.map((node: { id: string; data: object }) =>
    node.id === 'b.mp4' ? { ...node, data: { ...node.data, removedShot: 's2' } } : node,
  );
  putFile('p', 'canvas.json', JSON.stringify({ nodes, edges: [link] }));
  expect(await (await beginCut(place))()).toEqual(['c.mp4', 'b.mp4']);
  // The cut begins before the page changes and ends after it. A page that was changed in between
  // counts as the editor's decision, so nothing is named, and only the rendering remains.
  const keep = await beginCut(place);
  // He has looked at the page, and wants it so.
  putFile('p', 'index.html', page('b.mp4', 'a.mp4'));
  expect(await keep()).toEqual([]);
  expect(await step()).toBe('cut');
});

test('a longer recording under the name of the old one is cut anew', async () => {
  const file = putFile('p', 'assets/audio/own.wav');
  // Overwrites the same file, so the address on the canvas and on the page never changes, only the
  // length of the sound.
  const record = (seconds: number) =>
    runFfmpeg(['-y', '-f', 'lavfi', '-i', `sine=duration=${seconds}`, file]);
  await record(1);
  const canvas = JSON.parse(readText('p', 'canvas.json'));
  const data = { audioUrl: 'asset://p/audio/own.wav' };
  const own = { id: 'own', type: 'audio', position: { x: 0, y: 0 }, data };
  const edges = [{ id: 'e', source: 'board', target: 'own' }];
  putFile('p', 'canvas.json', JSON.stringify({ nodes: [...canvas.nodes, own], edges }));
  putFile('p', 'index.html', `${page('a.mp4', 'b.mp4')}<audio src="assets/audio/own.wav"></audio>`);
  await makeFilm();
  expect(await step()).toBe('film');
  await record(2);
  // A new length may shift the whole cut, so this is "behind", where a replaced film under its old
  // name gives "cut".
  expect(await step()).toBe('behind');
});

test('of a film from elsewhere its time tells, and the newest counts', async () => {
  const film = putFile('p', 'exports/final.webm', 'another');
  // Milliseconds become seconds, the unit in which utimesSync takes its times.
  const at = statSync(film).mtimeMs / 1000;
  // The second film has no record of its sources. Five seconds ahead it is the newest film, so its
  // time decides; a page dated four seconds later makes it old.
  utimesSync(film, at + 5, at + 5);
  expect(await step()).toBe('film');
  utimesSync(putFile('p', 'index.html', page('a.mp4')), at + 9, at + 9);
  expect(await step()).toBe('cut');
});

test('a new cut tells which media come in and which go', async () => {
  for (const file of ['audio/voice.mp3', 'audio/tune.mp3', 'images/cup.png'])
    putFile('p', `assets/${file}`, file);
  const cut = (body: string) => `<div data-composition-id="a" data-duration="1">${body}</div>`;
  // One file, named once for its picture and once for its sound: it counts as a single film.
  const sea = '<video src="assets/videos/a.mp4"></video><audio src="assets/videos/a.mp4"></audio>';
  // The voice has its name from the canvas node that holds it. The picture has no file, and the
  // expected list has no place for it.
  const first = cut(`${sea}<audio src="asset://p/audio/voice.mp3"></audio><img src="gone.png">`);
  expect(await compareCuts(workspace, cut(sea), first)).toMatchObject({ added: ['voice'] });
  // The voice is named by another address here but is the same file, so it neither comes nor goes.
  // The tune is on no node and is called plain audio, and the cup is found in a style.
  const next = cut(
    '<audio src="assets/audio/voice.mp3"></audio><audio src="assets/audio/tune.mp3"></audio>' +
      '<p style="background: url(assets/images/cup.png)"></p>',
  );
  expect(await compareCuts(workspace, first, next)).toMatchObject({
    added: ['audio', 'picture'],
    addedFiles: ['tune.mp3', 'cup.png'],
    removed: ['film'],
  });
  // Empty lists are left out of the result, so a page compared with itself has no such field at
  // all.
  expect(await compareCuts(workspace, next, next)).not.toHaveProperty('added');
});

test('among many like ones the user learns by name which go, unless the program has named them', async () => {
  const names = ['IMG #213.jpg', 'node-1-image.png', '雨.jpg'];
  for (const name of names) putFile('p', `assets/images/${name}`, name);
  // Names are encoded because a bare "#" would begin a fragment and cut the address short.
  const page = (...shown: string[]) =>
    shown.map((name) => `<img src="assets/images/${encodeURIComponent(name)}">`).join('');
  // Two pictures go, but one file is named: "node-1-image.png" is the kind of name the program
  // gives, which would tell the user nothing.
  expect(await compareCuts(workspace, page(...names), page('雨.jpg'))).toMatchObject({
    removed: ['picture', 'picture'],
    removedFiles: ['IMG #213.jpg'],
  });
});
