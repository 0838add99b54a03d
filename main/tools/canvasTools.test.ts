/*
 * Drives the tools with which agents write, patch and repair a canvas, and then checks the answers
 * and what stands in the project's files. Before each test there is a fresh home with a project
 * `p1`. `put` lays a canvas down directly, past the checks, as a stand for what was there before
 * or what the user did, while `write` and `patch` go through the tools. Steps within a test build
 * on each other, since the tools compare a new write with the file and with what was recorded at
 * earlier ones.
 */
import { beforeEach, expect, test } from 'vitest';
import { sourcesOf } from '../../common/canvas';
import { DEFAULT_TTS_VOICES } from '../../common/settings';
import { emptyShot, type StoryboardShot } from '../../common/storyboard';
import { callTool } from '../../tests/callTool';
import { makeProject, putFile, readText, useFreshHome } from '../../tests/projects';
import { listUserWords, validateCanvasIntegrity } from '../canvas';
import { changeCanvasNode } from '../projects';
import { refreshVoiceCatalogContext, takeOwnVoices } from '../settings';
import {
  createPatchCanvasJsonTool,
  createReadJsonErrorContextTool,
  createRepairJsonFileTool,
  createWriteCanvasJsonTool,
  isDelegationProof,
} from '.';

/**
 * The `planExecutionId` makes this a planning run, whose changes are answered with a proof. Other
 * runs leave it out.
 */
const planning = { projectId: 'p1', planExecutionId: 'plan-1' };
/**
 * The run is copied for the call, so that nothing a tool adds to it stays in the shared
 * `planning`.
 */
const write = (input: object, run: object = planning) =>
  callTool(createWriteCanvasJsonTool(), input, { ...run });
const patch = (operations: object[], run: object = planning) =>
  callTool(createPatchCanvasJsonTool(), { operations }, { ...run });
const repair = (relativePath = 'canvas.json') =>
  callTool(createRepairJsonFileTool(), { relativePath }, planning);
const canvas = (path = 'canvas.json') => JSON.parse(readText('p1', path));
const text = (id: string, prompt = 'Tea') => ({ id, type: 'aiText', data: { prompt } });
/**
 * Replaces the whole file without any check, so a canvas may hold nodes here that the tools would
 * refuse.
 */
const put = (nodes: unknown[], edges: unknown[] = []) =>
  putFile('p1', 'canvas.json', JSON.stringify({ nodes, edges, viewport: { zoom: 2 } }));

beforeEach(async () => {
  useFreshHome();
  await makeProject();
});

test('a canvas is created, added to and replaced, each time with its proof', async () => {
  // There is no canvas yet, so the proof says `create` although the mode is `replace`.
  const created = await write({ mode: 'replace', nodes: [text('a')] });
  expect(created).toMatchObject({
    success: true,
    nodeCount: 1,
    edgeCount: 0,
    message: '已写入 canvas.json（1 nodes, 0 edges）',
    delegationProof: {
      operation: 'create',
      artifact: { primitiveId: 'assetGraphBuilder', runId: 'plan-1', toolCallId: 'call-1' },
    },
  });
  expect(isDelegationProof(created.delegationProof)).toBe(true);
  const added = await write({ nodes: [text('b')], edges: [{ id: 'e', source: 'a', target: 'b' }] });
  // The hash from before this write equals the hash after the last one, which links the proofs
  // into a chain.
  expect(added.delegationProof).toMatchObject({
    operation: 'append',
    paths: [{ beforeSha256: created.delegationProof.paths[0].sha256 }],
  });
  // Adding refuses an id that is taken; it does not overwrite the node.
  expect(await write({ nodes: [text('a')] })).toMatchObject({
    success: false,
    message: 'merge_conflict',
    errorSummary: expect.stringContaining('nodeId conflict: a'),
  });
  const again = { mode: 'replace', nodes: [text('c')] };
  expect((await write(again)).delegationProof.operation).toBe('replace');
  // The same content once more succeeds but changes nothing, and what changes nothing carries no
  // proof, as the next line shows.
  expect(await write(again)).toMatchObject({ success: true, nodeCount: 1 });
  expect((await write(again)).delegationProof).toBeUndefined();
});

test('what is added without a place lies clear of the plan, what it is made from before it', async () => {
  put([{ ...text('plan'), position: { x: 0, y: 0 } }]);
  const picture = (id: string) => ({ id, type: 'aiImage', data: { prompt: id } });
  const film = { id: 'film', type: 'aiVideo', data: { prompt: 'a | b' } };
  const link = { id: 'e', source: 'cat', target: 'film' };
  const inGroup = { ...picture('inner'), parentId: 'group' };
  const placed = { ...picture('placed'), position: { x: 500, y: 80 } };
  // The film is named before the picture it is made from, so the order on the canvas has to come
  // from the link and not from the list.
  await write({ nodes: [film, picture('cat'), inGroup, placed], edges: [link] });
  await patch([{ op: 'appendNodes', nodes: [picture('dog')] }]);
  const placeOf = Object.fromEntries(
    canvas().nodes.map(({ id, position }: { id: string; position: object }) => [id, position]),
  );
  // A node within a group starts at 0, 0, and one that brings its own position keeps it.
  expect(placeOf).toMatchObject({ plan: { x: 0 }, inner: { x: 0, y: 0 }, placed: { x: 500, y: 80 } });
  // From left to right: the dog that was added last, the cat, the film made from it, and the old
  // plan, which stays at 0.
  const order = ['dog', 'cat', 'film', 'plan'].map((id) => placeOf[id].x);
  // `slice(1)` shifts the index, so `order[at]` is the left neighbour of `x`. With the plan at 0
  // the film must lie left of -260, the cat left of -520 and the dog left of -780.
  for (const [at, x] of order.slice(1).entries()) expect(x - order[at]).toBeGreaterThan(260);
});

test('a link may name the nodes as the user sees them', async () => {
  const picture = (id: string, label: string) => ({ id, type: 'aiImage', data: { label, prompt: id } });
  // Two nodes share one label, so a link by label needs a rule for which of them is meant.
  put([picture('old', 'Cat'), picture('new', 'Cat')]);
  // The new node is called `Cat` as well, but it is the target and cannot be its own source. The
  // last of the others, `new`, is taken.
  await write({ nodes: [picture('above', 'Cat')], edges: [{ id: 'e1', source: 'Cat', target: 'above' }] });
  const edges = [{ id: 'e2', source: 'Cat', target: 'Café.png' }];
  // The link writes é as one character, the label as e with a combining accent. They have to match
  // all the same. `Cat` now means `above`, the latest node of that name.
  await patch([{ op: 'appendNodes', nodes: [picture('dog', 'Cafe\u0301.png')], edges }]);
  expect(canvas().edges).toMatchObject([
    { source: 'new', target: 'above' },
    { source: 'above', target: 'dog' },
  ]);
  const unknown = { nodes: [picture('bird', 'Bird')], edges: [{ id: 'e3', source: 'Fish', target: 'bird' }] };
  // The refusal offers the labels to choose from, each once, though three nodes are called `Cat`.
  const refusal = { success: false, pictures: ['Cat', 'Cafe\u0301.png'] };
  expect(await write(unknown)).toMatchObject(refusal);
  expect(await patch([{ op: 'appendNodes', ...unknown }])).toMatchObject(refusal);
});

test('pictures and recordings may be named by their files', async () => {
  const file = '/home/me/.tessaloom/projects/p1/episodes/ep-001/assets/images/my dog.png';
  const known = ['asset://p1/images/b.png', 'data:image/png;base64,AA', 'https://x.test/c.png'];
  // One relative path, one absolute path into an episode, and three addresses that are complete
  // already and must pass unchanged.
  const sourceImageUrls = ['assets/images/a.png', file, ...known];
  await write({ nodes: [{ id: 'dog', type: 'aiImage', data: { prompt: 'dog', sourceImageUrls } }] });
  // The folder `assets` falls away and the episode stays in the address. The space in `my dog.png`
  // is encoded as `%20`.
  expect(canvas().nodes[0].data.sourceImageUrls).toEqual([
    'asset://p1/images/a.png',
    'asset://p1/episodes/ep-001/images/my%20dog.png',
    ...known,
  ]);
  const talk = { sourceImageUrl: 'assets/images/me.png', sourceAudioPath: 'assets/audio/me.wav' };
  const clone = { prompt: 'Hi', sourceAudioPath: 'asset://p1/audio/me.wav' };
  await write({
    nodes: [
      { id: 'talk', type: 'digitalHuman', data: talk },
      { id: 'clone', type: 'aiVoiceClone', data: clone },
    ],
  });
  // A recording that is named by hand also gets `audioSource: 'manual'`, whether its path had to
  // be converted or not.
  const recording = { sourceAudioPath: 'asset://p1/audio/me.wav', audioSource: 'manual' };
  expect(canvas().nodes.slice(1)).toMatchObject([
    { data: { ...recording, sourceImageUrl: 'asset://p1/images/me.png' } },
    { data: recording },
  ]);
});

test('an agent that does not know the voices is told them when its choice is refused', async () => {
  // The catalog is state of the program, not of the project, so a fresh home does not clear it.
  // That is why the test empties it at the end.
  await refreshVoiceCatalogContext([{ id: 'calm', name: '沉稳女声', category: '旁白' }]);
  const voice = (data: object) => ({ id: 'v', type: 'aiAudio', data: { prompt: 'Tea?', ...data } });
  // No voice at all and an unknown one are refused alike, and both answers bring the table of
  // voices along.
  for (const data of [{}, { voice: 'alloy' }]) {
    const refusal = { success: false, voices: expect.stringContaining('| calm | 沉稳女声 |') };
    expect(await write({ nodes: [voice(data)] })).toMatchObject(refusal);
  }
  expect(await write({ nodes: [voice({ voice: 'calm' })] })).toMatchObject({ success: true });
  const operation = { op: 'updateNode', nodeId: 'v', data: { voice: 'alloy' } };
  // A patch has to refuse the same voice that a write refuses, or it would be a way round the
  // check.
  expect(await patch([operation])).toMatchObject({ voices: expect.stringContaining('calm') });
  await refreshVoiceCatalogContext([]);
});

test('with voices of the own gateway agents write these alone, and a canvas from before keeps its own', async () => {
  // This too outlives the test and is taken back in its last line.
  takeOwnVoices({ newApi: { ownVoices: 'alloy, nova' } });
  const voice = (id: string, name: string) => ({
    id,
    type: 'aiAudio',
    data: { prompt: 'Tea?', voice: name },
  });
  // The second of the default voices stands for one that an older canvas uses; the gateway offers
  // just `alloy` and `nova`.
  const [, planned = ''] = DEFAULT_TTS_VOICES.map(({ id }) => id);
  // Laid down directly, because a write would refuse this voice now.
  put([voice('old', planned)]);
  const refusal = {
    success: false,
    voices: expect.stringMatching(/禁止使用 "shimmer"[\s\S]*\| alloy \| alloy \|/),
  };
  expect(await write({ nodes: [voice('new', DEFAULT_TTS_VOICES[0]!.id)] })).toMatchObject(refusal);
  // Also when the agent writes all of it once more.
  const nodes = [voice('old', planned), voice('new', 'nova')];
  // In a full rewrite `old` has the voice it had in the file, so it is not treated as a new
  // choice.
  expect(await write({ mode: 'replace', nodes })).toMatchObject({ success: true });
  takeOwnVoices({ newApi: {} });
});

test('a frame that the project had when its prompts were written is left out', async () => {
  const entry = (shot: string, size: string) =>
    `#### Shot ${shot} — aiImage\n- shotId: ${shot}\n- prompt: "Tea"\n- size: ${size}`;
  // Two shots were planned upright and one square.
  const sizes = ['720x1280', '720x1280', '720x720'];
  putFile('p1', 'assets-prompts.md', sizes.map((size, at) => entry(`S0${at + 1}`, size)).join('\n\n'));
  const ids = sizes.map((_, at) => `S0${at + 1}`);
  const shots = ids.map((id, at) => ({ ...emptyShot(at + 1), id }));
  // Some agents copy it from there all the same.
  const nodes = ids.map((id, at) => ({ id, type: 'aiImage', data: at === 1 ? { size: '720x1280' } : {} }));
  // Links each picture to its shot, by which its entry in the prompts file is found.
  const edges = ids.map((id) => ({ id, source: 'board', sourceHandle: `shot-${id}`, target: id }));
  await write({ nodes: [{ id: 'board', type: 'storyboard', data: { shots } }, ...nodes], edges });
  const made = canvas().nodes.slice(1) as { data: { size: string } }[];
  // S01 names no size and S02 copies the upright one from the plan; both come out as 1280x720. The
  // square one differs from the rest of the plan and is kept.
  expect(made.map(({ data }) => data.size)).toEqual(['1280x720', '1280x720', '720x720']);
  // A finished one would have to be paid for again when the whole canvas is written anew without its size.
  const [board, first, ...others] = canvas().nodes as { data: object }[];
  // Gives the first picture a size that neither the plan nor the project has, so that its survival
  // can only come from the old canvas.
  put([board, { ...first, data: { ...first!.data, size: '1080x1920' } }, ...others] as never);
  const anew = [{ id: 'board', type: 'storyboard', data: { shots } }, ...nodes];
  expect(await write({ mode: 'replace', nodes: anew, edges })).toMatchObject({ success: true });
  expect(canvas().nodes[1]).toMatchObject({ data: { size: '1080x1920' } });
});

test('what a new node leaves out comes from the plan, and what it says stays', async () => {
  // The script node below brings just a placeholder prompt, and its text is taken from this file.
  putFile('p1', 'script.md', '# Tea\nShe pours.');
  putFile(
    'p1',
    'assets-prompts.md',
    [
      '#### GLOBAL — aiImage\n- label: GLOBAL Ann\n- prompt: "Ann, red scarf"\n- role: characterRef',
      '#### Shot S01 — aiImage\n- shotId: S01\n- prompt: "Ann at the stove,\n  steam rising"\n- size: 64x96',
      '#### Shot S01 — aiVideo\n- shotId: S01\n- prompt: "A kitchen | she pours"',
      '#### Shot S01 — aiSfx\n- prompt: "TrackType: SFX. Water."\n- duration: 1.5',
    ].join('\n\n'),
  );
  const shots = [
    {
      ...{ id: 'S01', shotNumber: 1, scene: '', shotType: 'A-roll', description: '', cameraMovement: '' },
      ...{ dialogue: 'Tea?', duration: 4, customFields: {} },
    },
  ];
  const make = (id: string, type: string, data = {}) => ({ id, type, data });
  // A link without a third argument comes from an ordinary node; those from the board name the
  // shot in their handle.
  const to = (source: string, target: string, sourceHandle = 'source') => ({
    ...{ id: `${source}-${target}`, source, sourceHandle, target },
  });
  const written = await write({
    nodes: [
      make('board', 'storyboard', { shots }),
      make('cast', 'aiImage', { label: 'GLOBAL Ann' }),
      make('frame', 'aiImage', { size: '720x720' }),
      make('film', 'aiVideo'),
      make('voice', 'aiAudio', { voice: DEFAULT_TTS_VOICES[0]!.id }),
      make('clone', 'aiVoiceClone'),
      make('narrator', 'aiVoiceClone'),
      make('sound', 'aiSfx'),
      make('script', 'aiText', { prompt: 'Imported from Writer Agent' }),
      make('lost', 'aiImage', { label: 'Nobody planned it' }),
    ],
    edges: [
      ...['frame', 'voice', 'clone', 'sound'].map((id) => to('board', id, 'shot-S01')),
      to('frame', 'film'),
      to('cast', 'frame'),
    ],
  });
  // Of the three pictures, `cast` and `frame` found a prompt and are ready to be made, while
  // `lost` matches nothing. `narrator` hangs on no shot, so there is no line it could speak.
  expect(written).toMatchObject({
    nodes: { storyboard: 1, aiImage: { idle: 2, empty: 1 }, aiText: { done: 1 } },
    open: { aiImage: ['cast', 'frame'], aiVideo: ['film'] },
    withoutPrompt: ['narrator', 'lost'],
  });
  const dataOf = Object.fromEntries(
    canvas().nodes.map(({ id, data }: { id: string; data: object }) => [id, data]),
  );
  // `cast` is found by its label, the others by shot and type. The film has no link to the board
  // and gets its shot by way of `frame`. What a node says itself wins: `frame` keeps 720x720
  // against the planned 64x96. The film lasts as long as the shot, 4, and the sound as long as
  // planned, 1.5.
  expect(dataOf).toMatchObject({
    cast: { prompt: 'Ann, red scarf' },
    frame: { prompt: 'Ann at the stove,\n  steam rising', size: '720x720' },
    film: { prompt: 'A kitchen | she pours', duration: 4, status: 'idle' },
    voice: { prompt: 'Tea?' },
    clone: { prompt: 'Tea?' },
    sound: { prompt: 'TrackType: SFX. Water.', duration: 1.5 },
    script: { resultText: '# Tea\nShe pours.' },
  });
  // A shot that a later write adds to has its plan as well.
  await write({ nodes: [make('again', 'aiVideo')], edges: [to('frame', 'again')] });
  expect(canvas().nodes.at(-1).data.prompt).toBe('A kitchen | she pours');
});

test('what the user has put in other words outlives a later patch, unless he wants it changed', async () => {
  const shot = (id: string, dialogue: string) => ({
    ...{ id, shotNumber: Number(id), scene: '', shotType: 'A-roll', description: id, cameraMovement: '' },
    ...{ dialogue, duration: 4, customFields: {} },
  });
  const board = (...shots: object[]) => ({
    id: 'board',
    type: 'storyboard',
    data: { label: 'Shots', shots },
  });
  const planned = ['1', '2', '3'].map((id) => shot(id, `Line ${id}`));
  // This write also records what the agent itself has said, and later differences from it count as
  // the user's.
  await write({ nodes: [board(...planned), text('a'), text('b')] });

  // In the window: another prompt, another line, one shot less and one more.
  const own = [shot('1', 'My line'), { ...shot('3', 'Line 3'), shotNumber: 2 }, shot('4', 'New')];
  put([board(...own), { ...text('a', 'My tea'), data: { prompt: 'My tea', status: 'done' } }, text('b')]);
  const later = (nodeId: string, data: object) => ({ op: 'updateNode', nodeId, data });
  // The agent still works from its old plan: it sends shots 1 and 2 as they were, changes the line
  // of 3, and does not know of 4.
  const operations = [
    later('board', { shots: [planned[0], planned[1], shot('3', 'Later line')] }),
    later('a', { prompt: 'Coffee', status: 'idle' }),
    later('b', { prompt: 'Coffee' }),
  ];
  const told = (await patch(operations)).keptUserWords.join();
  // The answer tells the agent which words were kept and what it had wanted instead.
  expect(told).toContain('a（a）的 prompt：「My tea」，原为 「Coffee」');
  const dataOf = (id: string) => canvas().nodes.find((node: { id: string }) => node.id === id).data;
  // The user's line in shot 1 stays, and shot 2 stays away. Shot 3 takes the agent's new line,
  // because the user had changed nothing there but its number. Shot 4 survives though the patch
  // leaves it out, and moves up to number 3.
  expect(dataOf('board').shots).toMatchObject([
    { id: '1', dialogue: 'My line' },
    { id: '3', dialogue: 'Later line', shotNumber: 2 },
    { id: '4', dialogue: 'New', shotNumber: 3 },
  ]);
  // For `a` the status is refused together with the prompt: `idle` alone would have the finished
  // text made again. `b` was never touched by the user and takes the change.
  expect([dataOf('a'), dataOf('b')]).toMatchObject([
    { prompt: 'My tea', status: 'done' },
    { prompt: 'Coffee' },
  ]);

  // Leave is given node by node, by id.
  const wanted = { operations: [later('a', { prompt: 'My tea at night' })], replaceUserWords: ['a'] };
  await callTool(createPatchCanvasJsonTool(), wanted, planning);
  expect(dataOf('a').prompt).toBe('My tea at night');
  // By now it is the agent's own, and needs no leave any more.
  expect((await patch([later('a', { prompt: 'My tea at noon' })])).keptUserWords).toBeUndefined();
});

test('how long somebody talks is no word of the user', async () => {
  const talk = (duration: number) => ({
    ...{ id: 'talk', type: 'digitalHuman' },
    data: { imageSource: 'connected', width: 1280, height: 720, duration },
  });
  await write({ nodes: [talk(20), text('a')] });
  // Earlier versions kept it.
  const known = JSON.parse(readText('p1', '.agent-words.json'));
  putFile('p1', '.agent-words.json', JSON.stringify({ ...known, talk: { ...known.talk, duration: 20 } }));
  // The length now differs from the recorded 20, as it would after a new recording.
  put([talk(21), text('a')]);
  expect(await listUserWords('p1')).toEqual([]);
});

test('a shot that an agent removes takes its links along, and leaves its media unused', async () => {
  const shots = ['1', '2'].map((id) => ({ ...emptyShot(Number(id)), id }));
  await write({
    nodes: [
      { id: 'board', type: 'storyboard', data: { shots } },
      ...['1', '2'].map((id) => ({ id: `face${id}`, type: 'aiImage', data: { prompt: 'A face' } })),
    ],
    edges: ['1', '2'].map((id) => ({ id, source: 'board', sourceHandle: `shot-${id}`, target: `face${id}` })),
  });
  // Shot 1 is missing from a list that the agent wrote itself, and the user has not changed it, so
  // this counts as a removal.
  const left = await patch([{ op: 'updateNode', nodeId: 'board', data: { shots: shots.slice(1) } }]);
  // The picture of the lost shot is neither deleted nor offered for making; it is just counted as
  // unused.
  expect(left).toMatchObject({
    success: true,
    open: { aiImage: ['face2'] },
    nodes: { aiImage: { unused: 1 } },
  });
  expect(canvas().edges.map(({ id }: { id: string }) => id)).toEqual(['2']);
});

/** A film of three shots, all made, with one voice for all lines. */
async function makeFilm() {
  const lines = ['I make tofu.', 'For twelve years.', 'Come by.'];
  const shots = lines.map((dialogue, at) => ({
    ...emptyShot(at + 1),
    id: `S0${at + 1}`,
    dialogue,
    duration: 3,
  }));
  const film = (id: string) => ({
    ...{ id: `film-${id}`, type: 'aiVideo' },
    data: {
      ...{ prompt: `${id} | Pan`, duration: 3, width: 1280, height: 720 },
      ...{ resultVideoUrl: `${id}.mp4`, status: 'done' },
    },
  });
  // One text with a line for each shot, so a change to one shot touches a part of this prompt.
  const voice = { prompt: lines.join('\n'), voice: DEFAULT_TTS_VOICES[0]!.id, resultAudioPath: 'a.mp3' };
  const nodes = [
    { id: 'board', type: 'storyboard', data: { shots } },
    ...shots.map(({ id }) => film(id)),
    { id: 'voice', type: 'aiAudio', data: { ...voice, label: 'Voice' } },
  ];
  const edges = shots.map(({ id }) => ({
    ...{ id, source: 'board', sourceHandle: `shot-${id}`, target: `film-${id}` },
  }));
  // The link `all` has no handle, so the voice belongs to the whole board and not to one shot.
  put(nodes, [...edges, { id: 'all', source: 'board', target: 'voice' }]);
  // As their jobs leave them.
  for (const nodeId of ['film-S01', 'film-S02', 'film-S03', 'voice']) {
    // Records what each medium depends on at this moment. Later changes show by comparison with
    // it, so this has to run after the nodes and links are in the file.
    const madeFrom = sourcesOf(nodeId, canvas());
    await changeCanvasNode({ projectId: 'p1', nodeId }, (node) => ({
      ...node,
      data: { ...node.data, madeFrom, madeBy: 'job' },
    }));
  }
}
/**
 * Relies on the board being the first node, as `makeFilm` puts it.
 */
const shotsNow = () =>
  canvas().nodes[0].data.shots.map(({ id, shotNumber }: StoryboardShot) => `${shotNumber} ${id}`);
const dataNow = (id: string) => canvas().nodes.find((node: { id: string }) => node.id === id).data;

test('shots come and go in the middle of a finished film, and what is made stays with its own', async () => {
  await makeFilm();
  // The number 9 is wrong on purpose: numbers have to follow from the place in the list.
  const shot = (id: string, dialogue = '') => ({ ...emptyShot(9), id, dialogue, shotType: 'A-roll' });
  const path = '/nodes/board/data/shots';
  const film = { id: 'film-new', type: 'aiVideo', data: { prompt: 'Steam | Pan' } };
  const edges = [{ id: 'new', source: 'board', sourceHandle: 'shot-S02b', target: 'film-new' }];
  // A path may name a shot by its id, and `add` puts the new one before it. The film in the same
  // patch can already link to that shot.
  const added = await patch([
    { op: 'add', path: `${path}/S03`, value: shot('S02b') },
    { op: 'appendNodes', nodes: [film], edges },
  ]);
  expect(added).toMatchObject({ success: true, errors: [], open: { aiVideo: ['film-new'] } });
  // The new shot has no line to speak, so the finished voice is not affected.
  expect(added).not.toHaveProperty('warnings');
  expect(shotsNow()).toEqual(['1 S01', '2 S02', '3 S02b', '4 S03']);

  // A number in the path is a position: at 1 the shot lands between S01 and S02.
  const next = await patch([{ op: 'add', path: `${path}/1`, value: shot('S01b', 'By hand.') }]);
  // This shot does speak, and the one voice for all lines does not contain its words, so the agent
  // is told to look at it.
  expect(next.warnings).toEqual([expect.stringContaining('“Voice”（voice）')]);
  const left = await patch([{ op: 'remove', path: `${path}/S02` }]);
  expect(shotsNow()).toEqual(['1 S01', '2 S01b', '3 S02b', '4 S03']);
  // Removing S02 takes its line out of the shared prompt too.
  expect(dataNow('voice').prompt).not.toContain('twelve');
  // The films of S01 and S03 are still done, the new one waits, and that of S02 has lost its shot.
  // The voice was made from the longer text and is out of date.
  expect(left.nodes).toMatchObject({ aiVideo: { done: 2, idle: 1, unused: 1 }, aiAudio: { outdated: 1 } });
  expect(canvas().edges.map(({ id }: { id: string }) => id)).toEqual(['S01', 'S03', 'all', 'new']);
});

test('a shot that is taken out is not missed, though nothing was made for it', async () => {
  // Shots of the kind A-roll with neither picture nor film, so nothing but the removal itself can
  // explain the missing shot.
  const shots = ['S01', 'S02'].map((id, at) => ({ ...emptyShot(at + 1), id, shotType: 'A-roll' }));
  put([{ id: 'board', type: 'storyboard', data: { shots } }]);
  putFile('p1', 'assets-prompts.md', '');
  // The plan goes on naming both shots, and comparing it with the canvas alone would report S01 as
  // missing.
  putFile('p1', 'storyboard.md', '| Shot ID |\n|---|\n| S01 |\n| S02 |');
  await patch([{ op: 'remove', path: '/nodes/board/data/shots/S01' }]);
  expect((await validateCanvasIntegrity('p1')).warnings).toEqual([]);
  // Putting the shot back in front of S02 must not leave a trace of the removal either.
  await patch([{ op: 'add', path: '/nodes/board/data/shots/S02', value: shots[0] }]);
  expect((await validateCanvasIntegrity('p1')).warnings).toEqual([]);
});

test('one voice for all lines takes the changed one in', async () => {
  await makeFilm();
  const say = (dialogue: string) =>
    patch([{ op: 'replace', path: '/nodes/board/data/shots/S02/dialogue', value: dialogue }]);
  expect(await say('For thirteen years.')).toMatchObject({ open: { aiAudio: ['voice'] } });
  // The new line stands exactly where the old one stood, and the other two are unchanged.
  expect(dataNow('voice').prompt).toBe('I make tofu.\nFor thirteen years.\nCome by.');
  // Now the voice says the same in its own words, so the lines of the shots can no longer be found
  // in it one by one.
  await patch([
    { op: 'updateNode', nodeId: 'voice', data: { prompt: 'I make tofu, and have for ages. Come by.' } },
  ]);
  // With nothing to replace, the prompt is left alone and the agent gets a warning that names the
  // node.
  expect((await say('For ages.')).warnings).toEqual([expect.stringContaining('voice')]);
});

test('the footage that a user has brought is neither out of date nor made anew, unless he wants that', async () => {
  await makeFilm();
  const update = (data: object) => patch([{ op: 'updateNode', nodeId: 'film-S02', data }]);
  // A new address without a job behind it marks the footage as brought by the user.
  await update({ resultVideoUrl: 'asset://p1/videos/mine.mp4' });
  // For a generated film a shot of 8 seconds instead of 3 would be a reason to make it again.
  const longer = { op: 'replace', path: '/nodes/board/data/shots/S02/duration', value: 8 };
  expect((await patch([longer])).open).toEqual({});
  // The same request for both: it opens the generated film and passes over the user's own.
  const all = ['film-S01', 'film-S02'].map((nodeId) => ({
    op: 'updateNode',
    nodeId,
    data: { status: 'idle' },
  }));
  expect((await patch(all)).open).toEqual({ aiVideo: ['film-S01'] });
  // Emptying the address along with the status is the explicit wish to have it made. S01 is still
  // open from the step before.
  expect((await update({ status: 'idle', resultVideoUrl: '' })).open.aiVideo).toEqual([
    'film-S01',
    'film-S02',
  ]);
  // So is what stands in a new node.
  const data = { prompt: 'Sea | Pan', resultVideoUrl: 'asset://p1/videos/sea.mp4' };
  await write({ nodes: [{ id: 'sea', type: 'aiVideo', data }] });
  await patch([{ op: 'updateNode', nodeId: 'sea', data: { status: 'idle' } }]);
  // The request to make it again was dropped, as for the footage put into an existing node.
  expect(dataNow('sea').status).toBe('done');
  // A recording is not as long as the voice before it.
  const speak = (data: object) => patch([{ op: 'updateNode', nodeId: 'voice', data }]);
  await speak({ resultDuration: 4 });
  await speak({ resultAudioPath: 'asset://p1/audio/mine.m4a' });
  // The 4 seconds belonged to the generated voice; kept, they would be taken for the length of the
  // recording.
  expect(dataNow('voice')).not.toHaveProperty('resultDuration');
});

test('what a node remembers of its medium outlives an agent that replaces all its data', async () => {
  await makeFilm();
  // Leaves out the two fields that an agent, writing the data from what it knows, would not send.
  const { madeFrom, madeBy, ...data } = dataNow('film-S01');
  const replace = (value: object) => patch([{ op: 'replace', path: '/nodes/film-S01/data', value }]);
  // If they were lost with the rest, nothing would tell what the film was made from.
  expect((await replace(data)).open).toEqual({});
  expect(dataNow('film-S01')).toMatchObject({ madeFrom, madeBy });
  const isOpen = { aiVideo: ['film-S01'] };
  // Other words and the status `idle` are a real change, so the film is to be made again.
  expect((await replace({ ...data, prompt: 'Rain | Pan', status: 'idle' })).open).toEqual(isOpen);
  // The first of these two goes back to the words that the film was made from, so the existing
  // film fits again and nothing is open. The second repeats it when the words no longer differ;
  // then the status is all that is asked for, and it is obeyed.
  expect((await replace({ ...data, status: 'idle' })).open).toEqual({});
  expect((await replace({ ...data, status: 'idle' })).open).toEqual(isOpen);
});

test('a write is refused for what it adds, never for what stands unfinished beside it', async () => {
  // An empty prompt and a film without one: either would be refused if a tool added it now.
  put([text('unfinished', ''), text('a'), { id: 'v', type: 'aiVideo', data: { width: 1, height: 1 } }]);
  expect(await write({ nodes: [text('b')] })).toMatchObject({ success: true, nodeCount: 4 });
  expect(await patch([{ op: 'updateNode', nodeId: 'a', data: { prompt: 'Milk' } }])).toMatchObject({
    success: true,
    operationsApplied: 1,
  });
  // Taken after the two successful changes, so that the last line can show that the three refused
  // ones wrote nothing.
  const before = readText('p1', 'canvas.json');
  expect(await write({ nodes: [text('c', '')] })).toMatchObject({ message: 'canvas_semantic_invalid' });
  // The error names the node by its id, `nodes[a]`, which an agent can use without counting
  // positions.
  expect(await patch([{ op: 'updateNode', nodeId: 'a', data: { prompt: '' } }])).toMatchObject({
    success: false,
    message: expect.stringMatching(/^改动没有写入画布：nodes\[a\]\.data\.prompt /),
    validationErrors: [{ path: 'nodes[a].data.prompt' }],
  });
  expect(await patch([{ op: 'updateNode', nodeId: 'gone', data: {} }])).toMatchObject({
    message: '未应用任何操作：updateNode: nodeId not found: gone',
    operationsApplied: 0,
  });
  expect(readText('p1', 'canvas.json')).toBe(before);
});

test('shots get their pictures and films one after the other', async () => {
  // B-roll without a line, so these shots need a picture and a film but no voice.
  const shot = (id: string) => ({
    ...{ id, shotNumber: 1, scene: '', shotType: 'B-roll', description: '', dialogue: '' },
    ...{ cameraMovement: '', duration: 1, customFields: {} },
  });
  const size = { width: 1280, height: 720 };
  const edge = (id: string, source: string, target: string, sourceHandle?: string) => ({
    ...{ id, source, target },
    ...(sourceHandle && { sourceHandle }),
  });
  put([{ id: 'board', type: 'storyboard', data: { shots: [shot('s1'), shot('s2')] } }]);
  // Only s2 gets a picture. That s1 has none yet must not stop the write.
  const image = { nodes: [{ id: 'i', type: 'aiImage' }], edges: [edge('1', 'board', 'i', 'shot-s2')] };
  expect(await write(image)).toMatchObject({ success: true });
  // The film is linked to the picture and belongs to s2 through it.
  const film = { nodes: [{ id: 'v', type: 'aiVideo', data: size }], edges: [edge('2', 'i', 'v')] };
  expect(await write(film)).toMatchObject({ success: true });
  // A film straight from the board, for a shot without a picture, skips a step and is refused with
  // the name of the shot.
  const shortcut = { nodes: [{ id: 'w', type: 'aiVideo' }], edges: [edge('3', 'board', 'w', 'shot-s1')] };
  expect(await write(shortcut)).toMatchObject({
    errors: [{ message: expect.stringContaining('Shot s1') }],
  });
  // Cutting the chain from shot s2 over its picture to the film is refused in the same way, though
  // the patch adds nothing.
  const cut = await patch([{ op: 'remove', path: '/edges/1' }]);
  expect(cut.validationErrors).toMatchObject([{ message: expect.stringContaining('Shot s2') }]);
});

test.each([
  [
    'the last node',
    [text('a')],
    { op: 'remove', path: '/nodes/0' },
    expect.stringMatching(/^改动没有写入画布：/),
  ],
  ['a canvas that is none', undefined, { op: 'remove', path: '/nodes/0' }, 'invalid_json'],
])('%s cannot be patched away', async (_, nodes, operation, message) => {
  // Without nodes the file is a bare list: valid JSON, but no canvas that could be patched.
  if (nodes) put(nodes);
  else putFile('p1', 'canvas.json', '[]');
  expect(await patch([operation])).toMatchObject({ success: false, message });
});

test.each([
  [{}, 'orchestrator', '缺少项目上下文'],
  [{ projectId: 'p1' }, 'asset-graph-builder', '缺少可信 planExecutionId'],
  [{ projectId: 'p9' }, 'orchestrator', 'project_not_found'],
  [{ projectId: 'series' }, 'orchestrator', '系列项目写入 canvas 需要可信 episodeId'],
  [{ projectId: 'series', episodeId: 'ep-009' }, 'orchestrator', 'invalidEpisodeRoute'],
])('a run with %j of %s may write no canvas', async (run, agentId, message) => {
  // Two episodes, so `ep-009` is one that does not exist.
  await makeProject({ id: 'series' }, 2);
  const answer = await callTool(createWriteCanvasJsonTool(), { nodes: [text('a')] }, run, agentId);
  // `toEqual` also makes sure that a refusal carries nothing else, such as a proof.
  expect(answer).toEqual({ success: false, message });
});

test('the run says which episode is meant; outside of planning nothing needs a proof', async () => {
  await makeProject({ id: 'series' }, 2);
  const run = { projectId: 'series', episodeId: 'ep-002' };
  const answer = await write({ nodes: [text('a')] }, run);
  // This run has no `planExecutionId`, so it succeeds and still gets no proof.
  expect([answer.success, answer.delegationProof]).toEqual([true, undefined]);
  expect(readText('series', 'episodes/ep-002/canvas.json')).toContain('"a"');
});

test('a shot that is added by a patch gets a film as long as it lasts', async () => {
  const shots = [{ id: 's1', shotType: 'A-roll', dialogue: 'Hi.', duration: 3 }];
  // Laid down by `put`, so the board is there before the patch and the length has to be looked up
  // in the file, through the new link.
  put([{ id: 'board', type: 'storyboard', data: { shots } }]);
  const edges = [{ id: 'e', source: 'board', sourceHandle: 'shot-s1', target: 'v' }];
  const film = { id: 'v', type: 'aiVideo', data: { prompt: 'A gull | It flies.', width: 1280, height: 720 } };
  const answer = await patch([{ op: 'appendNodes', nodes: [film], edges }]);
  expect(answer).toMatchObject({ success: true, open: { aiVideo: ['v'] } });
  // The film said nothing of its length and takes the 3 seconds of its shot.
  expect(JSON.parse(readText('p1', 'canvas.json')).nodes[1]).toMatchObject({ data: { duration: 3 } });
});

test('patches, writes and results that come at once are all in the file', async () => {
  const ids = Array.from({ length: 20 }, (_, index) => `n${index}`);
  put(ids.map((id) => text(id)));
  // Sixty changes at once, in three kinds. Each reads the file, changes it and writes it back, so
  // without a common queue they would overwrite one another.
  await Promise.all(
    ids.flatMap((nodeId) => [
      changeCanvasNode({ projectId: 'p1', nodeId }, (node) => ({ ...node, data: { ...node.data, done: 1 } })),
      patch([{ op: 'updateNode', nodeId, data: { label: nodeId } }]),
      write({ nodes: [text(`${nodeId}-new`)] }),
    ]),
  );
  const { nodes } = canvas();
  // Twenty from the start and twenty that were added.
  expect(nodes).toHaveLength(40);
  // Each old node has both `done` from the direct change and `label` from the patch, so neither
  // kind lost to the other.
  expect(nodes.slice(0, 20).map(({ data }: { data: object }) => data)).toEqual(
    ids.map((label) => ({ prompt: 'Tea', done: 1, label })),
  );
});

test('a broken canvas is repaired with its unfinished nodes', async () => {
  // Commas before closing brackets, and the last brace is missing.
  putFile('p1', 'canvas.json', '{"nodes": [{"id": "a", "type": "aiText",}, ], "edges": []');
  // A write does not guess at a broken file; it sends the agent to the tool that repairs it.
  expect((await write({ nodes: [text('b')] })).message).toContain('repair_json_file');
  expect(await repair()).toMatchObject({
    success: true,
    repaired: true,
    message: 'repaired_and_saved',
    delegationProof: { operation: 'repair' },
  });
  // The node has no prompt and is kept nevertheless. It gets a position, since it had none.
  expect(canvas().nodes).toMatchObject([{ id: 'a', position: { x: 0, y: 0 } }]);
  expect(await repair()).toMatchObject({ success: true, repaired: false, message: 'json_already_valid' });
  // One that was cut off has lost its links, and half a node.
  putFile('p1', 'canvas.json', '{"nodes": [{"id": "a", "type": "aiText"}, {"id": "b", "ty');
  expect(await repair()).toMatchObject({ success: true });
  // The node `b` broke off in the middle of its type and is dropped, and the missing list of links
  // becomes an empty one.
  expect(canvas()).toMatchObject({ nodes: [{ id: 'a' }], edges: [] });
});

test.each([
  ['canvas.json', '{"nodes": [], "edges": []}', 'already_valid_json_but_canvas_invalid'],
  ['canvas.json', '{"edges": [{"id": 1}]', 'repaired_but_canvas_invalid'],
  ['notes.txt', 'Dear Ann,\nhow are you?', 'repair_failed: the file holds no JSON object or list'],
  ['script.md', '[1,', '规范规划 Markdown 必须使用 commit_plan_artifact 提交，禁止 repair_json_file。'],
  ['project.json', '{"a": 1,}', 'project_not_found'],
])('%s with %s stays as it is', async (path, content, message) => {
  // For `project.json` this damages the project's own record, so the project can no longer be
  // found at all.
  putFile('p1', path, content);
  expect(await repair(path)).toMatchObject({ success: false, message });
  // What cannot be repaired to something valid has to keep its exact text, or a failed attempt
  // would cost the content.
  expect(readText('p1', path)).toBe(content);
});

test('another file is repaired as what it is; a fault is shown with its surroundings', async () => {
  putFile('p1', 'visual-spec.json', '{\n  "style": "noir",\n}');
  const look = (more = {}) =>
    callTool(createReadJsonErrorContextTool(), { relativePath: 'visual-spec.json', ...more }, planning);
  expect(await look({ contextLines: 1 })).toMatchObject({
    line: 3,
    numberedSnippet: '2:   "style": "noir",\n3: }',
  });
  expect(await look({ byteOffset: 4 })).toMatchObject({ line: 2, column: 3 });
  expect(await repair('visual-spec.json')).toMatchObject({ success: true });
  expect(canvas('visual-spec.json')).toEqual({ style: 'noir' });
  expect(await look()).toEqual({ success: false, message: 'json_already_valid' });
  // A path that leads out of the project is refused before any file is looked at.
  expect((await repair('../p2/a.json')).message).toBe('invalid_project_id');
});

test('a kind of node that does not exist is refused with the nearest one, and stands where it stood', async () => {
  // `note` is no kind that the tools accept, but it stands in the canvas already.
  const old = { id: 'old', type: 'note', data: {}, position: { x: 0, y: 0 } };
  put([old]);
  const voice = { id: 'v', type: 'ai_audio', data: { prompt: 'Tea?' } };
  const refusal = { success: false, errorSummary: expect.stringContaining('use "aiAudio"') };
  expect(await write({ nodes: [voice] })).toMatchObject(refusal);
  // The patch has to refuse the same kind as the write, each with the wrong name in its answer.
  expect(await patch([{ op: 'appendNodes', nodes: [voice] }])).toMatchObject({
    success: false,
    message: expect.stringContaining('"ai_audio"'),
  });
  // The old node is no obstacle: the count of 2 includes it.
  expect(await write({ nodes: [text('a')] })).toMatchObject({ success: true, nodeCount: 2 });
});

test('links may be added alone, and no canvas is replaced by nothing', async () => {
  put([text('a'), text('b')]);
  const edges = [{ id: 'e', source: 'a', target: 'b' }];
  // Links alone cannot save a replacement that would throw all nodes away.
  expect(await write({ mode: 'replace', nodes: [], edges })).toMatchObject({ success: false });
  expect(await write({ edges })).toMatchObject({ success: true, nodeCount: 2, edgeCount: 1 });
  // Neither nodes nor links: an empty call is an error, not a silent success.
  expect(await write({})).toMatchObject({ success: false });
});

const line = (id: string, dialogue: string): StoryboardShot => ({ ...emptyShot(1), id, dialogue });
const board = (...shots: StoryboardShot[]) => ({ id: 'board', type: 'storyboard', data: { shots } });
/**
 * Links a shot of the board to a node; the handle says which shot.
 */
const row = (target: string, shot: string) => ({
  id: `${target}-${shot}`,
  source: 'board',
  target,
  sourceHandle: `shot-${shot}`,
});

test('a long storyboard comes in parts', async () => {
  await write({ mode: 'replace', nodes: [board(line('S01', 'A'))] });
  const picture = { id: 'p2', type: 'aiImage', data: { prompt: 'Sea' } };
  // The board's id is taken, which for other nodes is a conflict. For a storyboard its shots join
  // those already there.
  const next = { nodes: [board(line('S02', 'B')), picture], edges: [row('p2', 'S02')] };
  expect(await write(next)).toMatchObject({ success: true, nodeCount: 2 });
  expect(canvas().nodes[0].data.shots.map(({ id }: StoryboardShot) => id)).toEqual(['S01', 'S02']);
  // A shot with a known id is refused, so a part sent twice does not double the film.
  expect((await write(next)).errorSummary).toMatch(/shotId conflict: S02/);
  // This shot comes without a picture, and the refusal spells out the handle of the link that is
  // missing.
  const insert = { ...line('S03', ''), shotType: 'Insert' };
  expect((await write({ nodes: [board(insert)] })).errorSummary).toContain('"sourceHandle":"shot-S03"');
});

test('a canvas that is rebuilt in parts has its media back, each once', async () => {
  const picture = (id: string, prompt: string, more = {}) => ({
    id,
    type: 'aiImage',
    data: { prompt, ...more },
  });
  const made = (name: string) => ({
    status: 'done',
    resultImageUrl: `asset://p1/images/${name}.png`,
    madeBy: name,
    madeFrom: { words: 'Sea' },
  });
  // The content of each file matters here, not just its name: one is swapped further down.
  for (const name of ['one', 'two', 'three']) putFile('p1', `assets/images/${name}.png`, name);
  const old = [picture('a', 'Sea', made('one')), picture('b', 'Fog', made('two'))];
  put([...old, picture('c', 'Ice', made('three'))]);
  // The first part throws the old canvas away, and a wrong one gives nothing back.
  await write({ mode: 'replace', nodes: [picture('n1', 'Sea'), { id: 'x', type: 'aiSfx', data: {} }] });
  // `n1` has another id than the old `a`, so it is the same prompt, `Sea`, that brings the picture
  // back.
  await write({ mode: 'replace', nodes: [picture('n1', 'Sea')] });
  expect(canvas().nodes[0].data).toMatchObject(made('one'));
  // Another picture was made in the place of the old one.
  putFile('p1', 'assets/images/three.png', 'a new picture');
  // `Fog` still has a picture waiting. That of `Sea` went to `n1` already, and the file for `Ice`
  // no longer holds what was made for it.
  await write({ nodes: [picture('n2', 'Fog'), picture('n3', 'Sea'), picture('n5', 'Ice')] });
  const [, fog, ...others] = canvas().nodes;
  expect(fog.data).toMatchObject(made('two'));
  for (const { data } of others) expect(data).not.toHaveProperty('resultImageUrl');
  // A second node for `Fog` gets nothing, as `n2` has the picture. It is the fifth node, after
  // `n1`, `n2`, `n3` and `n5`.
  await patch([{ op: 'appendNodes', nodes: [picture('n4', 'Fog')] }]);
  expect(canvas().nodes[4].data).not.toHaveProperty('resultImageUrl');
});

test('a canvas that the end of the program leaves half built has its media back after the next start', async () => {
  const made = { status: 'done', resultImageUrl: 'asset://p1/images/fog.png' };
  const fog = { id: 'fog', type: 'aiImage', data: { prompt: 'Fog' } };
  putFile('p1', 'assets/images/fog.png', 'fog');
  // The plan has two shots, so a canvas with only the first can be known as half built.
  putFile('p1', 'storyboard.md', '| Shot ID | Scene |\n|---|---|\n| S01 | Sea |\n| S02 | Fog |');
  const shots = [line('S01', ''), line('S02', '')] as const;
  put([board(...shots), { ...fog, data: { ...fog.data, ...made } }], [row('fog', 'S02')]);
  // Throws the fog picture away with its shot. Its medium is noted in `.taken-media.json`.
  await write({ mode: 'replace', nodes: [board(shots[0])] });
  // What this program knows of one project it does not know of the other.
  await makeProject({ id: 'p2' });
  // Copying the three files leaves what is on disk as the one source, which is the situation after
  // a start.
  for (const name of ['canvas.json', 'storyboard.md', '.taken-media.json'])
    putFile('p2', name, readText('p1', name));
  const rest = { nodes: [board(shots[1]), fog], edges: [row('fog', 'S02')] };
  await write(rest, { ...planning, projectId: 'p2' });
  // Same address, same status: the medium was found through the copied record.
  expect(JSON.parse(readText('p2', 'canvas.json')).nodes[1].data).toMatchObject(made);
});

test('a voice whose line is emptied leaves the film, and comes back with the next one', async () => {
  const sound = { status: 'done', resultAudioPath: 'asset://p1/audio/a.mp3' };
  const voice = { id: 'v', type: 'aiAudio', data: { prompt: 'Hello', ...sound } };
  put([board(line('S01', 'Hello')), voice], [row('v', 'S01')]);
  // Sends a shot with nothing but its id and its line.
  const say = (dialogue: string) =>
    patch([{ op: 'updateNode', nodeId: 'board', data: { shots: [{ id: 'S01', dialogue }] } }]);
  // A shot that says nothing needs no voice, so the node counts as unused.
  expect(await say('')).toMatchObject({ success: true, nodes: { aiAudio: { unused: 1 } } });
  // The prompt is not emptied along with the line, and the recording stays as well.
  expect(canvas().nodes[1].data).toMatchObject({ prompt: 'Hello', ...sound });
  // A new line puts the node back to use and becomes its prompt.
  expect(await say('Goodbye')).toMatchObject({ success: true, nodes: { aiAudio: { done: 1 } } });
  expect(canvas().nodes[1].data.prompt).toBe('Goodbye');
});

test('a sound that was taken out is not missed', async () => {
  // Both planning files go on naming the shot and its sound after the node is gone.
  putFile('p1', 'storyboard.md', '| Shot ID |\n|---|\n| S01 |');
  putFile('p1', 'assets-prompts.md', '### Shot S01 — aiSfx\n- shotId: S01\n- prompt: "Rain"');
  const rain = { id: 'rain', type: 'aiSfx', data: { prompt: 'Rain' } };
  put([board(line('S01', 'Hello')), rain], [row('rain', 'S01')]);
  // Nodes too may be named by their id in a path. The removal is remembered as wanted, so the
  // check that follows does not ask for the planned sound.
  await patch([{ op: 'remove', path: '/nodes/rain' }]);
  expect((await validateCanvasIntegrity('p1')).warnings).toEqual([]);
});
