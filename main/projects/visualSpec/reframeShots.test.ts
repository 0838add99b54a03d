/*
 * Checks how `patchVisualSpec` carries a new frame over to the canvases of a project. Each test
 * writes canvas text, and where needed the prints of the look that its documents came from, into a
 * fresh home. It then patches the spec and reads the files back. Nothing is mocked between patch
 * and file, so the rules of the shot canvas built by `canvas` and read by `sizesIn` decide the
 * outcome. In a series the result hangs on which episode is at work, which episodes have finished
 * media, and who patches.
 */
import { beforeEach, expect, test } from 'vitest';
import { readMediaState } from '../../../common/canvas';
import { emptyShot } from '../../../common/storyboard';
import { makeProject, putFile, readText, useFreshHome } from '../../../tests/projects';
import { patchVisualSpec, printOfLook, readOrigins, readVisualSpec } from '..';

// Vitest would run a function returned from here as cleanup; `void` makes sure that it gets none.
beforeEach(() => void useFreshHome());

/**
 * Only a link from the board names a shot: `link('board', 'first', 's1')` gets the handle
 * `shot-s1`, and that is what ties a picture to its shot.
 */
const link = (source: string, target: string, shot?: string) => ({
  id: `${source}-${target}`,
  source,
  target,
  ...(shot && { sourceHandle: `shot-${shot}` }),
});
const wide = { width: 1280, height: 720 };

/** Two shots, the second with a picture that was drawn after its first one; a portrait and a cover. */
function canvas(made: object = {}): string {
  // Pictures keep their size as one string, films as two numbers, so a new frame has to be written
  // in both forms. `data` comes last, so that `day` can replace the usual 1280x720.
  const picture = (id: string, data: object = {}) => ({
    id,
    type: 'aiImage',
    data: { prompt: id, size: '1280x720', ...data },
  });
  const film = (id: string, data: object) => ({ id, type: 'aiVideo', data: { prompt: id, ...data } });
  const shots = ['s1', 's2'].map((id, at) => ({ ...emptyShot(at + 1), id }));
  // The board has to stay first, because `sizesIn` drops the first node as the one without a size.
  const nodes = [
    { id: 'board', type: 'storyboard', data: { shots } },
    picture('portrait'),
    picture('cover'),
    picture('first', made),
    picture('day', { size: '1920x1080' }),
    picture('night'),
    film('sharp', wide),
    film('small', { width: 853, height: 480 }),
    film('square', { width: 720, height: 720 }),
    // The picture of its shot was deleted, and another one linked.
    film('left', wide),
    picture('own'),
  ];
  // `cover` and `night` are both drawn after a shot's picture, but only `night` has films made
  // from it. The first test expects a new frame for `night` and none for `cover`.
  const edges = [
    ...[
      link('board', 'first', 's1'),
      link('portrait', 'first'),
      link('first', 'sharp'),
      link('first', 'cover'),
    ],
    ...[link('board', 'day', 's2'), link('day', 'night'), link('night', 'small'), link('night', 'square')],
    link('own', 'left'),
  ];
  return JSON.stringify({ nodes, edges });
}

/**
 * Gives one "WIDTHxHEIGHT" for each node, whether it holds `size` or a width and a height, so that
 * pictures and films can be compared in one object.
 */
function sizesIn(path: string): Record<string, string> {
  const { nodes } = JSON.parse(readText('p1', path));
  return Object.fromEntries(
    nodes
      .slice(1)
      .map(({ id, data }: { id: string; data: Record<string, unknown> }) => [
        id,
        data.size ?? `${data.width}x${data.height}`,
      ]),
  );
}

test('a new frame of the project is that of its shots, and a finished one is out of date', async () => {
  await makeProject({ aspectRatio: '16:9' });
  // This matches the node `first` as built above: its prompt, its size and the portrait linked to
  // it. A changed size is then the one thing that can make the picture out of date.
  const madeFrom = { words: 'first', size: '1280x720', pictures: ['#portrait'] };
  putFile('p1', 'canvas.json', canvas({ status: 'done', resultImageUrl: 'a.png', madeFrom }));
  await patchVisualSpec('p1', { aspectRatio: '9:16' }, { source: 'user' });
  // Sides are swapped, not set to a standard size: 1920x1080 becomes 1080x1920 and 853x480 becomes
  // 480x853. `square` never had the old frame, so it keeps its shape.
  expect(sizesIn('canvas.json')).toEqual({
    ...{ portrait: '1280x720', cover: '1280x720', first: '720x1280', day: '1080x1920', night: '720x1280' },
    ...{ sharp: '720x1280', small: '480x853', square: '720x720', left: '720x1280', own: '720x1280' },
  });
  const stateOf = () => readMediaState(JSON.parse(readText('p1', 'canvas.json'))).get('first')?.state;
  expect(stateOf()).toBe('outdated');
  // He has changed his mind: nothing is to be paid for.
  await patchVisualSpec('p1', { aspectRatio: '16:9' }, { source: 'agent' });
  // Going back must restore the exact numbers. Had 853 been rounded on the way, or 1280x720 come
  // back otherwise, the picture would stay out of date.
  expect([stateOf(), sizesIn('canvas.json').small]).toEqual(['done', '853x480']);

  // What picture models make of 4:3 has no exact shape.
  await patchVisualSpec('p1', { aspectRatio: '4:3' }, { source: 'user' });
  // 1536x1024 is 3:2, yet it has to count as a 4:3 picture and come back as such after a detour
  // through 9:16.
  const size = '1536x1024';
  const inexact = { words: 'first', size, pictures: ['#portrait'] };
  putFile('p1', 'canvas.json', canvas({ size, status: 'done', resultImageUrl: 'a.png', madeFrom: inexact }));
  await patchVisualSpec('p1', { aspectRatio: '9:16' }, { source: 'user' });
  expect(stateOf()).toBe('outdated');
  await patchVisualSpec('p1', { aspectRatio: '4:3' }, { source: 'user' });
  expect(stateOf()).toBe('done');
});

test('in a series finished media of other episodes stay as they are', async () => {
  await makeProject({ aspectRatio: '16:9', activeEpisodeId: 'ep-002' }, 4);
  const made = canvas({ status: 'done', resultImageUrl: 'a.png' });
  // The second episode is at work, the third has no finished media, and the fourth cannot be
  // parsed. That last one must neither make the patch fail nor keep the others from their frame.
  const canvases = [made, made, canvas(), '{'];
  canvases.forEach((text, at) => void putFile('p1', `episodes/ep-00${at + 1}/canvas.json`, text));
  const from = { 'visual-spec.json': printOfLook(await readVisualSpec('p1')) };
  // The print is taken before the patch, so the canvas of the first episode is recorded as made
  // from the old look.
  putFile('p1', 'episodes/ep-001/.plan-origins.json', JSON.stringify({ 'canvas.json': { own: 'x', from } }));
  await patchVisualSpec('p1', { aspectRatio: '9:16' }, { source: 'user' });
  const sizes = [1, 2, 3].map((episode) => sizesIn(`episodes/ep-00${episode}/canvas.json`).first);
  expect(sizes).toEqual(['1280x720', '720x1280', '720x1280']);
  // Nor does its bar offer to bring it up to date.
  const now = printOfLook(await readVisualSpec('p1'));
  // The canvas kept its old sizes, but its recorded print moves on to the new look all the same.
  expect((await readOrigins('p1', 'ep-001'))['canvas.json']!.from).toEqual({ 'visual-spec.json': now });
});

test('an episode that kept its frame gets the new one when an agent names that for it', async () => {
  await makeProject({ aspectRatio: '16:9', activeEpisodeId: 'ep-002' }, 2);
  const look = { aspectRatio: '16:9' } as const;
  const made = canvas({ status: 'done', resultImageUrl: 'a.png' });
  for (const id of ['ep-001', 'ep-002']) putFile('p1', `episodes/${id}/canvas.json`, made);
  const sizes = () => ['ep-001', 'ep-002'].map((id) => sizesIn(`episodes/${id}/canvas.json`).first);
  await patchVisualSpec('p1', { aspectRatio: '9:16' }, { source: 'user' });
  // The first episode has finished media and is not at work, so it stays 16:9 while the spec now
  // says 9:16. The steps below start from this difference.
  expect(sizes()).toEqual(['1280x720', '720x1280']);
  // Who saves other words of the look has not asked for it.
  await patchVisualSpec('p1', { aspectRatio: '9:16', notes: 'Rain' }, { source: 'user' });
  // An agent that names a frame starts the reframing even if the spec already has it. Without an
  // episode id, though, this means the one at work, which is 9:16 already.
  await patchVisualSpec('p1', { aspectRatio: '9:16' }, { source: 'agent' });
  expect(sizes()).toEqual(['1280x720', '720x1280']);
  // The spec goes from 9:16 to 9:16 here, so it cannot tell what to replace. The old frame is
  // found on the canvas, where most shots are 16:9.
  await patchVisualSpec('p1', { aspectRatio: '9:16' }, { source: 'agent', episodeId: 'ep-001' });
  expect(sizes()).toEqual(['720x1280', '720x1280']);
  // Now the roles are swapped: the first episode is the one meant, and the second keeps 9:16
  // because of its finished picture.
  await patchVisualSpec('p1', look, { source: 'agent', episodeId: 'ep-001' });
  expect(sizes()).toEqual(['1280x720', '720x1280']);
});

test('a finished film whose picture was deleted keeps its episode from a new frame', async () => {
  await makeProject({ aspectRatio: '16:9', activeEpisodeId: 'ep-002' }, 2);
  const path = 'episodes/ep-001/canvas.json';
  const { nodes } = JSON.parse(canvas());
  const data = { width: 1280, height: 720, prompt: 'sea', status: 'done', resultVideoUrl: 'a.mp4' };
  const film = { id: 'film', type: 'aiVideo', data };
  // With no edges the film hangs on no shot at all, and its result alone has to count as finished
  // media.
  putFile('p1', path, JSON.stringify({ nodes: [nodes[0], film], edges: [] }));
  await patchVisualSpec('p1', { aspectRatio: '9:16' }, { source: 'user' });
  expect(sizesIn(path).film).toBe('1280x720');
});

test('a shot that an episode got after it kept its frame does not hide the old one', async () => {
  await makeProject({ aspectRatio: '9:16', activeEpisodeId: 'ep-001' }, 2);
  const path = 'episodes/ep-001/canvas.json';
  const { nodes, edges } = JSON.parse(canvas({ status: 'done', resultImageUrl: 'a.png' }));
  const late = { id: 'late', type: 'aiVideo', data: { prompt: 'late', width: 720, height: 1280 } };
  // Writes the mixed canvas: the shots are 16:9 from an earlier time, and only `late` has the 9:16
  // of the series.
  const put = () => putFile('p1', path, JSON.stringify({ nodes: [...nodes, late], edges }));
  put();
  await patchVisualSpec('p1', { aspectRatio: '9:16' }, { source: 'agent', episodeId: 'ep-001' });
  expect(sizesIn(path)).toMatchObject({ first: '720x1280', late: '720x1280', square: '720x720' });
  // The mixture is put back, since the agent's patch has just evened it out. From 9:16 to 1:1 both
  // old frames must be followed: that of the spec for `late`, and the one most shots have for
  // `first`.
  put();
  await patchVisualSpec('p1', { aspectRatio: '1:1' }, { source: 'user' });
  expect(sizesIn(path)).toMatchObject({ first: '720x720', late: '720x720' });
});

test('prompts without a canvas follow the new frame: that gets it when it is built', async () => {
  await makeProject({ aspectRatio: '16:9' });
  const look = printOfLook(await readVisualSpec('p1'));
  const origin = { own: 'x', from: { 'visual-spec.json': look } };
  putFile('p1', '.plan-origins.json', JSON.stringify({ 'assets-prompts.md': origin }));
  // The patched spec also has a higher revision, so the prints can agree only if the revision does
  // not count in them.
  const now = printOfLook(await patchVisualSpec('p1', { aspectRatio: '9:16' }, { source: 'user' }));
  expect((await readOrigins('p1'))['assets-prompts.md']!.from).toEqual({ 'visual-spec.json': now });
});
