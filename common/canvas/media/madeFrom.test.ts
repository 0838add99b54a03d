/*
 * Checks when a finished medium counts as out of date, and how edits to shots and voices are
 * carried over to the nodes tied to them. Many tests go the same way: sourcesOf records in
 * madeFrom what a node is made from, the node or one of its sources is changed, and readMediaState
 * is asked for the states. That order matters, since a record taken after the change would agree
 * with it. Other tests compare a canvas before and after an edit through findSameMedia,
 * followShots or followVoice, or put the result of a job into its node with withTaskResult.
 */
import { expect, test } from 'vitest';
import { normalizeCanvasNode } from '../canvasText';
import { followVoice } from '../nodes/followLines';
import { followShots } from '../nodes/followShots';
import { withTaskResult } from '../withTaskResult';
import { findSameMedia, sourcesOf } from './madeFrom';
import { type MediumState, readMediaState } from './readMediaState';

const idsOf = (state: MediumState, canvas: Parameters<typeof readMediaState>[0]) =>
  [...readMediaState(canvas).values()].flatMap((medium) => (medium.state === state ? medium.id : []));
/**
 * Goes through readMediaState, so the tests see the state that a medium ends up with. It takes a
 * canvas and gives one set, unlike the function of the same name in findOutdated.ts.
 */
const findOutdated = (canvas: Parameters<typeof readMediaState>[0]) => new Set(idsOf('outdated', canvas));

/**
 * The result of the face and the source of the film share this address, which ties the two even
 * where a test leaves the link out. Within this module the name hides the global URL class.
 */
const URL = 'asset://p/images/face.png';

/** A face, a film that starts from it, and its voice, all made. */
function made() {
  // The job is part of what tells one picture from the next: a new file may come under the same
  // address, and then madeBy alone differs.
  const face = { prompt: 'A face', size: '1280x720', resultImageUrl: URL, madeBy: 'job-1', status: 'done' };
  const film = { prompt: 'She smiles', duration: 5, sourceImageUrls: [URL], resultVideoUrl: 'film.mp4' };
  const voice = { prompt: 'Hello', voice: 'calm', resultAudioPath: 'a.mp3' };
  const nodes = Object.entries({ face, film, voice }).map(([id, data]) => ({
    id,
    type: { face: 'aiImage', film: 'aiVideo', voice: 'aiAudio' }[id]!,
    position: { x: 0, y: 0 },
    data: { ...data } as Record<string, unknown>,
  }));
  const edges = [{ id: 'e', source: 'face', target: 'film' }];
  // Runs once all nodes and the edge exist, because sourcesOf looks the sources of a node up in
  // the whole canvas.
  for (const node of nodes) node.data.madeFrom = sourcesOf(node.id, { nodes, edges });
  return { nodes, edges };
}

// Each row has the node, its change and the ids then out of date, in order. A picture made again
// by job-2 leaves the face itself up to date, as its own words are the same, but not the film that
// showed the old file. A film of 5 seconds can be cut to 3 and cannot be stretched to 8. With its
// words cleared a voice has nothing to be made from anew, so it stays.
test.each<[string, string, object, string[]]>([
  ['nothing is', 'face', {}, []],
  ['a prompt is, and what was made from its picture', 'face', { prompt: 'An old face' }, ['face', 'film']],
  ['a picture is to be upright', 'face', { size: '720x1280' }, ['face', 'film']],
  ['a picture is made again under its name', 'face', { madeBy: 'job-2' }, ['film']],
  ['a film is to be longer', 'film', { duration: 8 }, ['film']],
  ['a film is to be shorter', 'film', { duration: 3 }, []],
  ['another picture is chosen', 'film', { sourceImageUrls: ['asset://p/images/b.png'] }, ['film']],
  ['a picture is taken away', 'film', { sourceImageUrls: [] }, []],
  ['a line is', 'voice', { prompt: 'Good day' }, ['voice']],
  ['somebody else speaks', 'voice', { voice: 'bright' }, ['voice']],
  ['words are cleared', 'voice', { prompt: '' }, []],
  ['it is being made again', 'voice', { prompt: 'Good day', status: 'generating' }, []],
  ['an earlier version has made it', 'voice', { prompt: 'Good day', madeFrom: undefined }, []],
])('what is out of date when %s', (_, id, change, outdated) => {
  const canvas = made();
  Object.assign(canvas.nodes.find((node) => node.id === id)!.data, change);
  expect([...findOutdated(canvas)]).toEqual(outdated);
});

test.each(['aiVideo', 'aiImage'])(
  '%s that was made without its picture is out of date once that is there',
  (type) => {
    const { nodes, edges } = made();
    const [face, film] = nodes;
    Object.assign(face!.data, { resultImageUrl: '', status: 'error' });
    // The new data has no sourceImageUrls, so the picture can reach this node through the link
    // alone. Both result fields are filled so that the same data counts as made for either type.
    Object.assign(film!, { type, data: { prompt: 'Smile', resultVideoUrl: 'a', resultImageUrl: 'a' } });
    film!.data.madeFrom = sourcesOf('film', { nodes, edges });
    expect(findOutdated({ nodes, edges }).size).toBe(0);
    // The face gets its picture after the film was recorded without it. Its own madeFrom is
    // cleared, so the face is not judged and the film alone is reported.
    Object.assign(face!.data, { resultImageUrl: URL, status: 'done', madeFrom: undefined });
    expect([...findOutdated({ nodes, edges })]).toEqual(['film']);
    // One that is linked later changes nothing that is made.
    film!.data.madeFrom = sourcesOf('film', { nodes, edges: [] });
    // Recorded without edges, the film knows nothing of the face, so the link counts as added
    // later and the finished film stays up to date.
    expect(findOutdated({ nodes, edges }).size).toBe(0);
  },
);

test('a picture that was linked later makes an older film of it no different', () => {
  const { nodes } = made();
  const canvas = { nodes, edges: [] };
  nodes[1]!.data = { prompt: 'Rain', resultImageUrl: 'rain.png' };
  nodes[1]!.type = 'aiImage';
  // Recorded while no edge exists. The link in the last line is therefore newer than this picture,
  // and the changed face does not pull it along, as it does the film in the table above.
  nodes[1]!.data.madeFrom = sourcesOf('film', canvas);
  nodes[0]!.data.prompt = 'An old face';
  expect([...findOutdated({ nodes, edges: [{ source: 'face', target: 'film' }] })]).toEqual(['face']);
});

// The three signs for he, she and it sound the same in Mandarin, so swapping them changes nothing
// in a voice. Another verb is heard, and for a picture the written words count as they are.
test.each([
  ['aiAudio', '她来了，它也来了', '他来了，他也来了', false],
  ['aiVoiceClone', '她来了', '他来了', false],
  ['aiVoiceClone', '她来了', '他走了', true],
  ['aiImage', '她来了', '他来了', true],
])('%s says "%s", and then "%s"', (type, before, after, isOutdated) => {
  const data: Record<string, unknown> = { prompt: before, resultAudioPath: 'a.mp3', resultImageUrl: 'a.png' };
  const nodes = [{ id: 'n', type, data }];
  // The node holds this same data object, so the record has to be taken before the prompt is
  // replaced in the next line.
  data.madeFrom = sourcesOf('n', { nodes });
  data.prompt = after;
  expect(findOutdated({ nodes }).size).toBe(isOutdated ? 1 : 0);
});

// The last column is the status that findSameMedia gives back. `done` undoes the setting back,
// because the new words sound like the old ones. Undefined leaves the voice idle, also in the last
// row: there nothing was changed, so setting it back can only mean that it is wanted once more.
test.each([
  ['他来了', 'calm', 'done'],
  ['她走了', 'calm', undefined],
  ['他来了', 'bright', undefined],
  // Once more, please.
  ['她来了', 'calm', undefined],
])(
  'an agent that sets a voice back to say "%s" (%s) has it made again only when that is heard',
  (prompt, voice, status) => {
    const nodes = (data: object) => [
      { id: 'n', type: 'aiAudio', data: { resultAudioPath: 'a.mp3', ...data } },
    ];
    const before = { nodes: nodes({ prompt: '她来了', voice: 'calm', status: 'done' }) };
    const after = { nodes: nodes({ prompt, voice, status: 'idle' }) };
    expect(findSameMedia(before, after).get('n')?.status).toBe(status);
  },
);

// After the first edit the picture is idle and upright. The second brings back the size that it
// was made with, so it is `done` again, although the canvas just before that edit already had it
// idle. A comparison with the previous edit alone would miss this.
test.each<[string, object[], string]>([
  ['upright, and back', [{ size: '720x1280' }, { size: '1280x720' }], 'done'],
  ['upright', [{ size: '720x1280' }], 'idle'],
  [
    'upright, and back with other words',
    [{ size: '720x1280' }, { size: '1280x720', prompt: 'A cat' }],
    'idle',
  ],
  ['once more', [{}], 'idle'],
])('a picture that an agent wants %s', (_, edits, status) => {
  const canvas = made();
  for (const edit of edits) {
    // The edits change the canvas in place, so the state before needs a deep copy; a plain
    // reference would show the edit on both sides.
    const before = structuredClone(canvas);
    Object.assign(canvas.nodes[0]!.data, edit, { status: 'idle' });
    // Where findSameMedia has nothing for the face, get returns undefined, which Object.assign
    // skips, and the status stays idle.
    Object.assign(canvas.nodes[0]!.data, findSameMedia(before, canvas).get('face'));
  }
  expect(canvas.nodes[0]!.data.status).toBe(status);
});

test('a song counts as missing once it can be made', () => {
  const data = { caption: 'Piano', lyrics: '' };
  const nodes = [{ id: 'song', type: 'aiMusic', position: { x: 0, y: 0 }, data }];
  expect(idsOf('empty', { nodes })).toEqual(['song']);
  // The node refers to this object, so the canvas changes with it. Without lyrics the song is
  // `empty`, since it cannot be made yet; with them it is `missing`.
  data.lyrics = '[Instrumental]';
  expect(idsOf('missing', { nodes })).toEqual(['song']);
});

test('a film that was made sharper is out of date with its source', () => {
  const { nodes, edges } = made();
  const data = { sourceVideoUrl: 'film.mp4', resultVideoUrl: 'sharp.mp4' };
  const sharp = { id: 'sharp', type: 'aiVideoUpscale', position: { x: 0, y: 0 }, data };
  const canvas = { nodes: [...nodes, sharp], edges };
  // The canvas has to hold the sharper film before its sources can be read. No edge leads to it:
  // film.mp4 is found as the result of the node `film`.
  Object.assign(data, { madeFrom: sourcesOf('sharp', canvas) });
  expect(findOutdated(canvas).size).toBe(0);
  // The film keeps its address and its words, so it stays up to date itself. The new job alone
  // tells that film.mp4 holds another file than the one that was sharpened.
  nodes[1]!.data.madeBy = 'job-9';
  expect([...findOutdated(canvas)]).toEqual(['sharp']);
});

test('who speaks a line is out of date with its voice', () => {
  const { nodes, edges } = made();
  const data = { sourceImageUrl: URL, sourceAudioPath: 'a.mp3', resultVideoUrl: 'talk.mp4' };
  const talk = { id: 'talk', type: 'digitalHuman', position: { x: 0, y: 0 }, data };
  const canvas = { nodes: [...nodes, talk], edges };
  Object.assign(data, { madeFrom: sourcesOf('talk', canvas) });
  expect(findOutdated(canvas).size).toBe(0);
  // The sound file is still the old one, yet the voice is due to be made again, and so is what was
  // made from it. Both are reported, the voice first.
  nodes[2]!.data.prompt = 'Good day';
  expect([...findOutdated(canvas)]).toEqual(['voice', 'talk']);
});

/** A face, and a film of eight seconds that shows it behind some words. */
function planned(type: string, data: Record<string, unknown>) {
  const face = made().nodes[0]!;
  // Normalized before its sources are recorded, so the values that this fills in stand on both
  // sides of a later comparison and do not look like a change.
  const node = normalizeCanvasNode({ id: 'n', type, data: { ...data, ...RESULTS } });
  const canvas = { nodes: [face, node] };
  node.data = { ...node.data, madeFrom: sourcesOf('n', canvas) };
  // The file keeps what it was made from.
  canvas.nodes[1] = normalizeCanvasNode(JSON.parse(JSON.stringify(node)));
  return canvas;
}
/**
 * One set for several kinds of node, with a film and a sound among the results. It is declared
 * below the function that reads it, which works because planned is first called when the tests
 * run.
 */
const RESULTS = { resultVideoUrl: 'a.mp4', resultAudioPath: 'a.mp3', status: 'done' };

/**
 * The words take 0 to 96 and the face 96 to 192. Over 8 seconds that makes 24 frames a second, the
 * same pace as in the cases below with 216 frames for 9 seconds and 72 for 3.
 */
const words = { id: 'a', type: 'text', start: 0, length: 96, prompt: 'Fog' };
const face = { id: 'b', type: 'image', start: 96, length: 96, prompt: '', assetUrl: URL };
const sound = { id: 'c', type: 'audio', start: 0, length: 192, trimStart: 0, assetUrl: 'a.mp3' };
const tracks = { global_prompt: 'Sea', segments: [words, face], audioSegments: [sound] };
const timeline = { duration_seconds: 8, timelineData: tracks };
/**
 * A case lays its change over the top level of the data, so it has to bring the whole
 * timelineData; otherwise the other tracks would be lost and count as changed too.
 */
const laid = (change: object) => ({ timelineData: { ...tracks, ...change } });

const image = (assetUrl: string) => ({ assetUrl, kind: 'image' });
const studio = { mode: 'i2v', prompt: 'Wave', images: [image(URL), image('b.png')], length: 81 };

const cast = [
  { characterId: 'x', name: 'Ann', speakerIndex: 1, referenceAudioUrl: 'ann.wav' },
  { characterId: 'y', name: 'Bo', speakerIndex: 2, referenceAudioUrl: 'bo.wav' },
];
const song = { caption: 'A waltz', lyrics: '[Instrumental]', tags: ['piano'] };
const dialogue = { scriptText: '[s1] Hi\n[s2] Yes', cast };

// The last column says whether the change makes the node out of date: what is seen or heard does,
// and names, views and notes do not. Segments in another order in the file keep their `start`, so
// the film is the same. The tempo 110 equals '110'. A negative prompt counts once useDefaultNeg is
// false. With the voices swapped, Ann gets bo.wav and Bo gets ann.wav, so the same script sounds
// different.
test.each<[string, string, object, object, boolean]>([
  ['a prompt', 'ltxDirector', timeline, laid({ global_prompt: 'Lake' }), true],
  [
    'the words of a part',
    'ltxDirector',
    timeline,
    laid({ segments: [{ ...words, prompt: 'Sun' }, face] }),
    true,
  ],
  [
    'the place of a part',
    'ltxDirector',
    timeline,
    laid({ segments: [words, { ...face, start: 120 }] }),
    true,
  ],
  ['a sound', 'ltxDirector', timeline, laid({ audioSegments: [] }), true],
  ['the pace', 'ltxDirector', timeline, { frame_rate: 30 }, true],
  ['a longer film', 'ltxDirector', timeline, { duration_seconds: 9, duration_frames: 216 }, true],
  ['a shorter film', 'ltxDirector', timeline, { duration_seconds: 3, duration_frames: 72 }, false],
  [
    'a view',
    'ltxDirector',
    timeline,
    { display_mode: 'frames', label: 'X', ...laid({ propHeight: 9 }) },
    false,
  ],
  [
    'a name, a wave, the order in the file',
    'ltxDirector',
    timeline,
    laid({
      segments: [{ ...face, fileName: 'x', guideStrength: 1, _sSecs: 4 }, words],
      audioSegments: [{ ...sound, id: 'z', waveformPeaks: [1] }],
    }),
    false,
  ],
  ['a mode', 'quorvelStudio', studio, { mode: 'r2v' }, true],
  ['the order of pictures', 'quorvelStudio', studio, { images: [image('b.png'), image(URL)] }, true],
  ['what to avoid', 'quorvelStudio', studio, { useDefaultNeg: false, negativePrompt: 'Rain' }, true],
  ['what other modes use', 'quorvelStudio', studio, { source: { assetUrl: 'c', kind: 'video' } }, false],
  ['a name', 'quorvelStudio', studio, { label: 'X', promptBeforeEnhance: 'W', negativePrompt: 'R' }, false],
  ['a line', 'aiMultiDialogue', dialogue, { scriptText: '[s1] Hi\n[s2] No' }, true],
  [
    'the sign for "she"',
    'aiMultiDialogue',
    { ...dialogue, scriptText: '[s1] 她' },
    { scriptText: '[s1] 他' },
    false,
  ],
  ['the tags', 'aiMusic', song, { tags: ['piano', 'calm'] }, true],
  ['the tempo', 'aiMusic', song, { bpm: 90 }, true],
  ['the metre', 'aiMusic', song, { timesignature: '3' }, true],
  ['the language', 'aiMusic', song, { language: 'en' }, true],
  ['a name', 'aiMusic', { ...song, bpm: 110 }, { label: 'Waltz', bpm: '110' }, false],
  [
    'who speaks it',
    'aiMultiDialogue',
    dialogue,
    { cast: cast.map((one, at) => ({ ...one, referenceAudioUrl: cast[1 - at]!.referenceAudioUrl })) },
    true,
  ],
  [
    'a note and a name',
    'aiMultiDialogue',
    dialogue,
    { scriptText: '(Night)\n[s1] Hi\n[s2] Yes', cast: [{ ...cast[0]!, name: 'Anna' }, cast[1]!] },
    false,
  ],
])('a change of %s in a node of the kind %s', (_, type, data, change, isOutdated) => {
  const canvas = planned(type, { ...data });
  // Shows that saving and reading the node changes nothing by itself, so what is found below comes
  // from the change.
  expect(findOutdated(canvas).size).toBe(0);
  const node = canvas.nodes[1]!;
  canvas.nodes[1] = normalizeCanvasNode({ ...node, data: { ...node.data, ...change } });
  expect([...findOutdated(canvas)]).toEqual(isOutdated ? ['n'] : []);
  // Of what earlier versions have made nobody can tell.
  canvas.nodes[1]!.data.madeFrom = undefined;
  expect(findOutdated(canvas).size).toBe(0);
});

test.each([
  ['ltxDirector', timeline],
  ['quorvelStudio', studio],
])(
  'a film of the kind %s is out of date with its picture, and not when only the node of that is gone',
  (kind, data) => {
    const canvas = planned(kind, data);
    const [picture, film] = canvas.nodes;
    // With the face gone, the film still names the address of its picture, and nobody can say that
    // the file there is another.
    expect(findOutdated({ nodes: [film] }).size).toBe(0);
    picture!.data.madeBy = 'job-2';
    expect([...findOutdated(canvas)]).toEqual(['n']);
  },
);

test('a change during the job is seen at its end, and a failure leaves what was known', () => {
  const [, , voice] = made().nodes;
  // Three wordings meet here: the existing sound says Hello, the running job was ordered with Hi,
  // and the prompt has become Bye meanwhile. A finished job turns orderedFrom into madeFrom, so Hi
  // is compared with Bye and the voice is out of date. After a failure the old sound is still
  // there, and so is the record of Hello.
  const ordered = { ...voice!, data: { ...voice!.data, orderedFrom: { words: 'Hi' }, prompt: 'Bye' } };
  const done = withTaskResult(ordered, { status: 'done', resultAudioPath: 'b.mp3', madeBy: 'job-3' });
  expect(done.data).toMatchObject({ madeFrom: { words: 'Hi' }, madeBy: 'job-3' });
  expect([...findOutdated({ nodes: [done] })]).toEqual(['voice']);
  const failed = withTaskResult(ordered, { status: 'error', errorMessage: 'No credit' });
  expect(failed.data.madeFrom).toEqual({ words: 'Hello', voice: 'calm' });
});

test('a voice follows the line of its shot, unless it says something of its own', () => {
  const board = (dialogue: string) => ({
    id: 'board',
    type: 'storyboard',
    data: {
      shots: [
        { id: 's1', dialogue },
        { id: 's2', dialogue: 'Rain.' },
      ],
    },
  });
  // A voice follows as long as its words are those of its shot. `linked` repeats the line of s1,
  // `other` that of s2, which stays the same, and `own` has words that differ from its shot.
  const voices = [
    { id: 'linked', type: 'aiAudio', data: { prompt: 'Rain.' } },
    { id: 'other', type: 'aiAudio', data: { prompt: 'Rain.' } },
    { id: 'own', type: 'aiAudio', data: { text: 'Fog.' } },
  ];
  const edges = [
    { source: 'board', sourceHandle: 'shot-s1', target: 'linked' },
    { source: 'board', sourceHandle: 'shot-s2', target: 'other' },
    { source: 'board', sourceHandle: 'shot-s1', target: 'own' },
  ];
  const lines = followShots(
    { nodes: [board('Rain.'), ...voices], edges },
    { nodes: [board('Snow.'), ...voices], edges },
  );
  expect([...lines]).toEqual([['linked', { prompt: 'Snow.' }]]);

  // And the caption says what is heard.
  const canvas = { nodes: [board('Rain.'), ...voices], edges };
  // Passes the voice as it was and as it is now, since the old words decide whether it spoke the
  // line of the shot. If it did, the new words go back to the board.
  const speak = (id: string, data: object) =>
    followVoice(
      voices.find((voice) => voice.id === id),
      { id, type: 'aiAudio', data: { ...data } },
      canvas,
    );
  expect([...speak('linked', { prompt: 'Hail.' })]).toEqual([['board', board('Hail.').data]]);
  expect(speak('own', { text: 'Hail.' }).size).toBe(0);
});

// The last two columns are what the picture and the film receive, undefined meaning nothing. The
// description is replaced inside the prompt and the rest is kept: `Sea，ink` becomes `Snow，ink`.
// The length concerns the film alone, which is reached through its picture.
test.each<[string, object, object | undefined, object | undefined]>([
  ['is described otherwise', { description: 'Snow' }, { prompt: 'Snow，ink' }, { prompt: 'Snow | A gull' }],
  ['is not described any more', { description: '' }, { prompt: '，ink' }, { prompt: '| A gull' }],
  ['is longer', { duration: 4 }, undefined, { duration: 4 }],
  ['has another camera', { cameraMovement: 'Pan' }, undefined, undefined],
])('what picture and film take from a shot that %s', (_, change, picture, film) => {
  const shot = { id: 's1', description: 'Sea', duration: 2 };
  const board = (now: object) => ({
    id: 'board',
    type: 'storyboard',
    data: { shots: [{ ...shot, ...now }] },
  });
  const media = [
    { id: 'picture', type: 'aiImage', data: { prompt: 'Sea，ink' } },
    { id: 'wide', type: 'aiImage', data: { prompt: 'Wide，Sea；ink' } },
    { id: 'film', type: 'aiVideo', data: { prompt: 'Sea | A gull', duration: 2 } },
    // In words of its own.
    { id: 'other', type: 'aiImage', data: { prompt: 'Seaside' } },
  ];
  const edges = [
    { source: 'board', sourceHandle: 'shot-s1', target: 'picture' },
    { source: 'board', sourceHandle: 'shot-s1', target: 'wide' },
    { source: 'board', sourceHandle: 'shot-s1', target: 'other' },
    { source: 'picture', target: 'film' },
  ];
  const before = { nodes: [board({}), ...media], edges };
  const found = followShots(before, { nodes: [board(change), ...media], edges });
  expect([found.get('picture'), found.get('film'), found.get('other')]).toEqual([picture, film, undefined]);
  const isNew = 'description' in change && change.description !== '';
  // In this prompt the description stands in the middle. It is exchanged for a new one, but stays
  // when the shot has none any more.
  expect(found.get('wide')).toEqual(isNew ? { prompt: 'Wide，Snow；ink' } : undefined);
  // Whoever takes it back has what he had.
  const nodes = media.map((node) => ({ ...node, data: { ...node.data, ...found.get(node.id) } }));
  // Goes the opposite way, from the changed board to the first one, with the media as the first
  // pass left them. `，ink` has to become `Sea，ink` again, so a cleared description returns to its
  // old place.
  const back = followShots({ nodes: [board(change)], edges }, { nodes: [board({}), ...nodes], edges });
  expect(nodes.map((node) => ({ ...node, data: { ...node.data, ...back.get(node.id) } }))).toEqual(media);
});

test('a shot whose picture leads to those of others changes only what is made for itself', () => {
  const board = (duration: number) => ({
    id: 'board',
    type: 'storyboard',
    data: { shots: ['s1', 's2'].map((id) => ({ id, duration: id === 's1' ? duration : 4 })) },
  });
  const media = ['1', '2'].flatMap((at) => [
    { id: `picture${at}`, type: 'aiImage' },
    { id: `film${at}`, type: 'aiVideo', data: { duration: 4 } },
  ]);
  // A walk from s1 along the links also reaches film2, through picture1 and picture2. That film
  // belongs to s2 and has to keep its 4 seconds, while film1 goes down to 2.
  const edges = [
    ...['1', '2'].flatMap((at) => [
      { source: 'board', sourceHandle: `shot-s${at}`, target: `picture${at}` },
      { source: `picture${at}`, target: `film${at}` },
    ]),
    { source: 'picture1', target: 'picture2' },
  ];
  const canvas = (duration: number) => ({ nodes: [board(duration), ...media], edges });
  expect([...followShots(canvas(4), canvas(2))]).toEqual([['film1', { duration: 2 }]]);
});
