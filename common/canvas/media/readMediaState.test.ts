/*
 * Checks how a small canvas is read into the state of its media, what these wait for, and what one
 * press for the film makes or leaves. Nodes and links go through `canvasOf`, which records with
 * `sourcesOf` what finished media were made from and lays the changes over them afterwards, so
 * that a case turns on the difference between record and canvas. `readMediaState` reads the
 * result, with facts such as held-up nodes or the cast where a case needs them, and
 * `readFilmPress` works on that reading. Some tests alter their canvas and read it again, so the
 * order of their steps counts.
 */
import { expect, test } from 'vitest';
import { normalizeCharacter } from '../../series';
import { sourcesOf } from './madeFrom';
import { readFilmPress } from './readFilmPress';
import { type HeldUp, type MediaFacts, readMediaState } from './readMediaState';

/**
 * The key is the node's id and, unless the data bring a label, its label too, which is why the
 * expected names below look like ids.
 */
type Nodes = Record<string, [type: string, data: Record<string, unknown>]>;

/** What lies on it was made from what is there now, unless `changes` are made afterwards. */
function canvasOf(nodes: Nodes, links: [string, string, string?][], changes: Record<string, object> = {}) {
  // The spread gives each node a data object of its own, so the assignments below do not reach
  // constants such as `face`, which several tests share. It is shallow: arrays inside are still
  // the caller's.
  const all = Object.entries(nodes).map(([id, [type, data]]) => ({ id, type, data: { label: id, ...data } }));
  const edges = links.map(([source, target, sourceHandle]) => ({ source, target, sourceHandle }));
  for (const { id, data } of all) {
    // Any field such as `resultImageUrl` counts as a finished medium. A node without one gets
    // neither a record nor a status here.
    const isMade = Object.keys(data).some((field) => field.startsWith('result'));
    if (isMade) Object.assign(data, { madeFrom: sourcesOf(id, { nodes: all, edges }), status: 'done' });
  }
  // This needs a loop of its own: a change made before all records are taken would get into them,
  // and nothing would look outdated. A change may also replace the status "done".
  for (const { id, data } of all) Object.assign(data, changes[id]);
  return { nodes: all, edges };
}

/**
 * Media that wait for nothing are dropped, so an exact comparison also proves that no other node
 * waits.
 */
const findWaiting = (canvas: Parameters<typeof readMediaState>[0], facts?: MediaFacts) =>
  new Map(
    [...readMediaState(canvas, facts)].flatMap(([id, { waitsFor }]) =>
      waitsFor.length > 0 ? [[id, waitsFor] as const] : [],
    ),
  );
const waitingIn = (...canvas: Parameters<typeof canvasOf>) =>
  Object.fromEntries(findWaiting(canvasOf(...canvas)));

const face = { prompt: 'A face', resultImageUrl: 'face.png' };
const voice = { prompt: 'Hello', resultAudioPath: 'voice.mp3' };
const shot = { prompt: 'She waits', resultImageUrl: 'shot.png' };
const film = { prompt: 'She goes', sourceImageUrls: ['shot.png'], resultVideoUrl: 'film.mp4' };
const talk = { sourceImageUrl: 'face.png', sourceAudioPath: 'voice.mp3', resultVideoUrl: 'talk.mp4' };
/**
 * `talk` and `clone` have no links at all. They depend on the voice only because their addresses
 * match its result, "voice.mp3".
 */
const made: Nodes = {
  face: ['aiImage', face],
  voice: ['aiAudio', voice],
  shot: ['aiImage', shot],
  film: ['aiVideo', film],
  talk: ['digitalHuman', talk],
  clone: ['aiVoiceClone', { prompt: 'Hi', sourceAudioPath: 'voice.mp3', resultAudioPath: 'clone.mp3' }],
  sharp: ['aiVideoUpscale', { sourceVideoUrl: 'film.mp4', resultVideoUrl: 'sharp.mp4' }],
};
const links: [string, string][] = [
  ['face', 'shot'],
  ['shot', 'film'],
  // Films use no voice.
  ['voice', 'film'],
];

// The names expected are those where the work begins, not the nearest source: with the face in
// work, `sharp` waits for "face", although it is made from the film. The changed node itself is
// not listed.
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
  // `one` is missing here because its only source has an empty prompt, so nobody has written it
  // and waiting would never end.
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
  const made: string[] = [];
  // Three rounds are enough for three pictures. The other two show that closing the circle does
  // not make the first one outdated again.
  for (const _ of [1, 2, 3, 4, 5]) {
    const { media } = readFilmPress(readMediaState(canvas));
    for (const { id } of media.filter(({ waitsFor }) => waitsFor.length === 0)) {
      const { data } = canvas.nodes.find((node) => node.id === id)!;
      // Taken before the result is stored, as an order would do it. For the first picture the
      // source has no address yet.
      const madeFrom = sourcesOf(id, canvas);
      // `push` returns the new length, so "b" gets "job-1", "c" gets "job-2" and "a" gets "job-3".
      Object.assign(data, { madeFrom, resultImageUrl: `${id}.png`, madeBy: `job-${made.push(id)}` });
    }
  }
  expect(made).toEqual(['b', 'c', 'a']);
});

test('a chain of thousands waits for its beginning', () => {
  // Long enough that a reading which calls itself once for each link would risk running out of
  // stack.
  const ids = Array.from({ length: 5000 }, (_, at) => `n${at}`);
  const nodes = Object.fromEntries(
    ids.map((id): [string, Nodes[string]] => [id, ['aiImage', { prompt: id }]]),
  );
  // Each is made from the next.
  const links = ids.slice(1).map((id, at): [string, string] => [id, `n${at}`]);
  // `slice(1)` shifts the index by one, so "n1" leads to "n0" and "n4999" has no source. The last
  // id is thus the beginning.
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
  // "Ann Lee" is in the cast each time, though not in the shot: her node must not be taken for
  // Ann's because the names begin alike.
  const waitFor = (...characters: ReturnType<typeof card>[]) =>
    findWaiting(canvas, {
      cast: { characters: [card('Ann Lee'), ...characters], locations: [] },
    }).get('shot');
  // Bo has no node on the canvas; his picture is in work in the cast, so he is named by his card.
  expect(waitFor(card('Ann'), card('Bo', { anchorStatus: 'generating' }))).toEqual(['Bo', 'GLOBAL Ann']);
  // Nobody makes the picture of somebody who was seen in a removed shot alone.
  Object.assign(canvas.nodes[2]!.data, { removedShot: 's0' });
  // `nodes[2]` is "GLOBAL Ann", by the order of the keys above. The mark stays on the canvas for
  // the last check as well.
  expect(waitFor(card('Ann'))).toBe(undefined);
  expect(
    waitFor(card('Ann', { anchorStatus: 'ready', anchorImageUrl: 'asset://p/ann.png' }), card('Bo')),
  ).toBe(undefined);
});

const image = { resultImageUrl: 'a.png' };
test.each<[string, string, Record<string, unknown>, string | undefined]>([
  ['without a medium, though done', 'aiImage', { prompt: 'Sea', status: 'done' }, 'missing'],
  ['whose button was refused', 'aiImage', { ...image, prompt: 'Sea', status: 'error' }, 'done'],
  ['that was set back', 'aiImage', { ...image, prompt: 'Sea', status: 'idle' }, 'outdated'],
  ['that is made again', 'aiImage', { ...image, prompt: 'Sea', status: 'generating' }, 'generating'],
  ['that nobody has described', 'aiImage', {}, 'empty'],
  ['without lyrics', 'aiMusic', { caption: 'Piano' }, 'empty'],
  ['of nobody', 'digitalHuman', { sourceAudioPath: 'a.mp3' }, 'empty'],
  ['of a voice without words', 'aiAudio', {}, 'empty'],
])('a medium %s (%s)', (_, type, data, state) => {
  const shots = [{ id: 's1', dialogue: 'Hi' }];
  // The data come as changes to an empty node, so no `madeFrom` is recorded and the status of the
  // row stays as it is.
  const canvas = canvasOf({ board: ['storyboard', { shots }], n: [type, {}] }, [['board', 'n', 'shot-s1']], {
    n: data,
  });
  expect(readMediaState(canvas).get('n')?.state).toBe(state);
  // Where no film lacks it, it is no work yet.
  const alone = readMediaState({ nodes: canvas.nodes }).get('n')?.state;
  // Without the link to the board, an undescribed picture or voice is "blank", while music and a
  // talk remain "empty".
  expect(alone).toBe(state === 'empty' && /Image|Audio/.test(type) ? 'blank' : state);
  // The board still holds this very array, so the change reaches the canvas. A shot in which
  // nobody speaks needs no voice, and the reading has no state for it.
  shots[0]!.dialogue = '';
  expect(readMediaState(canvas).get('n')?.state).toBe(type === 'aiAudio' ? undefined : state);
});

/** A face, a picture and a film of a shot, a talk, music and a cover. */
function filmOf(changes: Record<string, object> = {}) {
  const nodes: Nodes = {
    board: ['storyboard', { shots: [{ id: 's1', dialogue: 'Hi' }] }],
    face: ['aiImage', { prompt: 'A face' }],
    shot: ['aiImage', { prompt: 'She waits' }],
    film: ['aiVideo', { prompt: 'She goes' }],
    voice: ['aiAudio', { prompt: 'Hi' }],
    talk: ['digitalHuman', {}],
    sharp: ['aiVideoUpscale', {}],
    cover: ['aiImage', { prompt: 'A title' }],
    notes: ['aiText', { prompt: 'A summary' }],
  };
  // `cover` and `notes` have no links, and no node has a result yet, so everything is open until a
  // row changes it.
  return canvasOf(
    nodes,
    [
      ['board', 'shot', 'shot-s1'],
      ['board', 'voice', 'shot-s1'],
      ['board', 'talk', 'shot-s1'],
      ['face', 'shot'],
      ['shot', 'film'],
      ['face', 'talk'],
      ['voice', 'talk'],
      ['film', 'sharp'],
    ],
    changes,
  );
}
const URLS: Record<string, object> = {
  shot: image,
  film: { resultVideoUrl: 'film.mp4' },
  voice: { resultAudioPath: 'voice.mp3' },
  talk: { resultVideoUrl: 'talk.mp4' },
};

// An unanswered face holds up all that follows from it, while a refused one stops the talk but not
// the shot, which can do without. `sharp` is in neither list, whatever the row.
test.each<[string, Record<string, HeldUp['why']>, Record<string, object>, string, string]>([
  ['all is open', {}, {}, 'face shot film voice talk cover', ''],
  ['the order of a face had no answer', { face: 'unanswered' }, {}, 'voice cover', 'face shot film talk'],
  ['a service does not want a face', { face: 'refused' }, {}, 'shot film voice cover', 'face talk'],
  [
    'a picture was made without the face that it does not want',
    { face: 'refused' },
    { shot: { ...image, status: 'done', madeFrom: { words: 'She waits', pictures: ['#face'] } } },
    ...(['film voice cover', 'face talk'] as const),
  ],
  ['there is no model for films', { film: 'noModel' }, {}, 'face shot voice talk cover', 'film'],
  ['a voice has no words', {}, { voice: { prompt: '' } }, 'face shot film cover', 'voice talk'],
  // Its own button makes the cover.
  ['only a cover is open', {}, { face: { ...image, status: 'done' }, ...URLS }, '', ''],
])('what one press makes for a film, and what it leaves, when %s', (_, why, changes, makes, leaves) => {
  const heldUp = Object.fromEntries(Object.entries(why).map(([id, one]) => [id, { why: one }]));
  const { media, texts, left } = readFilmPress(readMediaState(filmOf(changes), { heldUp }));
  const idsOf = (all: readonly { id: string }[]) => all.map(({ id }) => id).join(' ');
  // The ids are joined in the order of the lists, so this checks the order too.
  expect([idsOf(media), idsOf(left)]).toEqual([makes, leaves]);
  // For a text alone nobody begins a run.
  expect(idsOf(texts)).toBe(makes && 'notes');
});

test('a picture is not made again for the sake of one that no service makes', () => {
  const canvas = canvasOf(made, links, { face: { prompt: 'An old face' } });
  const heldUp = { face: { why: 'refused' as const } };
  // The new prompt makes the face outdated, but with the face held up, nothing that follows from
  // it is ordered.
  expect(readFilmPress(readMediaState(canvas, { heldUp })).media).toEqual([]);
  // Now the shot differs from its own record, "She waits", which is reason enough to make it, and
  // the film after it, with the face still refused.
  Object.assign(canvas.nodes.find(({ id }) => id === 'shot')!.data, { prompt: 'She sits' });
  const { media } = readFilmPress(readMediaState(canvas, { heldUp }));
  expect(media.map(({ id }) => id)).toEqual(['shot', 'film']);
});

test('what was set back is made again, and so is what was made from it', () => {
  // The shot keeps its result and its record; the status alone makes it outdated. The film is
  // drawn in through its source, though its own words and addresses are unchanged.
  const canvas = canvasOf(made, links, { shot: { status: 'idle' } });
  const { media } = readFilmPress(readMediaState(canvas));
  expect(media.map(({ id }) => id)).toEqual(['shot', 'film']);
});
