/*
 * Checks which media findWaiting holds back, and under which names, on small canvases that
 * canvasOf sets up. For nodes that have a result, canvasOf first records what they were made from
 * and then lays the changes over them, so a test gives the finished canvas and what happened to it
 * since. The later tests start from media that are still to be made: unwritten pictures, circles,
 * a long chain, and shots with people of a series.
 */
import { expect, test } from 'vitest';
import { normalizeCharacter } from '../../series';
import { findWaiting } from './findWaiting';
import { findMediaToMake, sourcesOf } from './madeFrom';

type Nodes = Record<string, [type: string, data: Record<string, unknown>]>;

/** What lies on it was made from what is there now, unless `changes` are made afterwards. */
function canvasOf(nodes: Nodes, links: [string, string, string?][], changes: Record<string, object> = {}) {
  // With the id as label, the names in the expected lists can be read as ids. The spread also
  // copies the data, so the constants that several cases share are not changed by the two loops
  // below.
  const all = Object.entries(nodes).map(([id, [type, data]]) => ({ id, type, data: { label: id, ...data } }));
  const edges = links.map(([source, target, sourceHandle]) => ({ source, target, sourceHandle }));
  for (const { id, data } of all) {
    const isMade = Object.keys(data).some((field) => field.startsWith('result'));
    if (isMade) Object.assign(data, { madeFrom: sourcesOf(id, { nodes: all, edges }), status: 'done' });
  }
  // This has to come after the loop above: with a new prompt already in place, madeFrom would
  // record that one, and the medium would count as up to date. It also lets a change put another
  // status over `done`.
  for (const { id, data } of all) Object.assign(data, changes[id]);
  return { nodes: all, edges };
}

const waitingIn = (...canvas: Parameters<typeof canvasOf>) =>
  Object.fromEntries(findWaiting(canvasOf(...canvas)));

const face = { prompt: 'A face', resultImageUrl: 'face.png' };
const voice = { prompt: 'Hello', resultAudioPath: 'voice.mp3' };
const shot = { prompt: 'She waits', resultImageUrl: 'shot.png' };
const film = { prompt: 'She goes', sourceImageUrls: ['shot.png'], resultVideoUrl: 'film.mp4' };
const talk = { sourceImageUrl: 'face.png', sourceAudioPath: 'voice.mp3', resultVideoUrl: 'talk.mp4' };
const made: Nodes = {
  face: ['aiImage', face],
  voice: ['aiAudio', voice],
  shot: ['aiImage', shot],
  film: ['aiVideo', film],
  talk: ['digitalHuman', talk],
  clone: ['aiVoiceClone', { prompt: 'Hi', sourceAudioPath: 'voice.mp3', resultAudioPath: 'clone.mp3' }],
  sharp: ['aiVideoUpscale', { sourceVideoUrl: 'film.mp4', resultVideoUrl: 'sharp.mp4' }],
};
/**
 * The shot names no source picture, so it needs the link from the face. Talk, clone and sharp are
 * tied to their sources by the address alone, and the film by link and address.
 */
const links: [string, string][] = [
  ['face', 'shot'],
  ['shot', 'film'],
  // Films use no voice.
  ['voice', 'film'],
];

// Each row has the changes and then, by node, the names of what comes first. A name is handed
// down: the shot waits for `face`, the film takes over what the shot waits for, and `sharp` what
// the film waits for, so all three say `face` and not their nearest source.
test.each<[string, Record<string, object>, Record<string, string[]>]>([
  ['all is made', {}, {}],
  ['a line is written anew', { voice: { prompt: 'Bye' } }, { talk: ['voice'], clone: ['voice'] }],
  ['a voice is being made again', { voice: { status: 'generating' } }, { talk: ['voice'], clone: ['voice'] }],
  [
    'a face is being made again, from which a picture, its film and the sharper one follow',
    { face: { status: 'generating' } },
    { shot: ['face'], film: ['face'], talk: ['face'], sharp: ['face'] },
  ],
  ['a voice was set back', { voice: { status: 'idle' } }, { talk: ['voice'], clone: ['voice'] }],
  ['a picture shows something else', { shot: { prompt: 'She sits' } }, { film: ['shot'], sharp: ['shot'] }],
])('what waits when %s', (_, changes, waiting) => {
  expect(waitingIn(made, links, changes)).toEqual(waiting);
});

test('a picture waits for those that are to be made first, as long as somebody has written them', () => {
  // Once `two` also leads to `first`, the link that closes the circle is left out at `two`. It
  // begins, and `first` waits for it; if both links counted, neither could begin.
  const nodes: Nodes = {
    first: ['aiImage', { prompt: 'The first' }],
    blank: ['aiImage', { prompt: '' }],
    two: ['aiImage', { prompt: 'Two' }],
    one: ['aiImage', { prompt: 'One' }],
    own: ['aiVideo', { prompt: 'A film', sourceImageUrls: ['own.png'] }],
  };
  const all: [string, string][] = [
    ['first', 'two'],
    ['blank', 'one'],
    // It has a picture of its own.
    ['first', 'own'],
  ];
  expect(waitingIn(nodes, all)).toEqual({ two: ['first'] });
  // In a circle one has to begin.
  expect(waitingIn(nodes, [...all, ['two', 'first']])).toEqual({ first: ['two'] });
});

test('pictures that lead to each other in a circle are made once, one after the other', () => {
  const picture = (): Nodes[string] => ['aiImage', { prompt: 'Tea' }];
  const canvas = canvasOf({ a: picture(), b: picture(), c: picture() }, [
    ['a', 'b'],
    ['b', 'c'],
    ['c', 'a'],
  ]);
  // A round makes what is wanted and was not waiting when the round began: b, then c, then a.
  // Rounds four and five would add further ids here if the new picture of a made b out of date
  // again.
  const made: string[] = [];
  for (const _ of [1, 2, 3, 4, 5]) {
    const { missing, outdated } = findMediaToMake(canvas);
    const waiting = findWaiting(canvas);
    for (const id of [...missing, ...outdated].filter((one) => !waiting.has(one))) {
      const { data } = canvas.nodes.find((node) => node.id === id)!;
      const madeFrom = sourcesOf(id, canvas);
      Object.assign(data, { madeFrom, resultImageUrl: `${id}.png`, madeBy: `job-${made.push(id)}` });
    }
  }
  expect(made).toEqual(['b', 'c', 'a']);
});

test('a chain of thousands waits for its beginning', () => {
  const ids = Array.from({ length: 5000 }, (_, at) => `n${at}`);
  const nodes = Object.fromEntries(
    ids.map((id): [string, Nodes[string]] => [id, ['aiImage', { prompt: id }]]),
  );
  // Each is made from the next.
  const links = ids.slice(1).map((id, at): [string, string] => [id, `n${at}`]);
  // Just n4999 has no source and can begin. Each of the others takes over the name that its source
  // waits for, so a single name reaches n0. A search that called itself for each link would go
  // thousands of calls deep here.
  expect(findWaiting(canvasOf(nodes, links)).get('n0')).toEqual(['n4999']);
});

test('the picture of a shot waits for the people in it, wherever their pictures are made', () => {
  const shots = [
    { id: 's1', description: 'Both at the door', customFields: { characterRef: 'char-ann, char-bo' } },
  ];
  const nodes: Nodes = {
    board: ['storyboard', { shots }],
    'GLOBAL Ann Lee': ['aiImage', { prompt: 'Her sister' }],
    'GLOBAL Ann': ['aiImage', { prompt: 'Ann' }],
    shot: ['aiImage', { prompt: 'Both' }],
  };
  const canvas = canvasOf(nodes, [['board', 'shot', 'shot-s1']]);
  const card = (name: string, more: object = {}) =>
    normalizeCharacter({ id: `char-${name.toLowerCase()}`, name, ...more });
  // Ann Lee belongs to each cast, so the label with her full name counts for her and not for Ann,
  // whose name it contains too.
  const waitFor = (...characters: ReturnType<typeof card>[]) =>
    findWaiting(canvas, { characters: [card('Ann Lee'), ...characters], locations: [] }).get('shot');
  // People whose pictures are being made for the series are listed before nodes, so Bo comes
  // first, under the name on his card. Ann has no picture there, and the node labelled with her
  // name stands in.
  expect(waitFor(card('Ann'), card('Bo', { anchorStatus: 'generating' }))).toEqual(['Bo', 'GLOBAL Ann']);
  // Nobody makes the picture of somebody who was seen in a removed shot alone.
  Object.assign(canvas.nodes[2]!.data, { removedShot: 's0' });
  expect(waitFor(card('Ann'))).toBe(undefined);
  // Ann now has a picture in the series, so no node is looked up for her. Bo has no picture, no
  // node and none being made, which leaves nothing to wait for.
  expect(
    waitFor(card('Ann', { anchorStatus: 'ready', anchorImageUrl: 'asset://p/ann.png' }), card('Bo')),
  ).toBe(undefined);
});
