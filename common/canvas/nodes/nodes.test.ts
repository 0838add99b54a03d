/*
 * Checks the canvas functions through their public entry point: placing nodes, carrying inputs
 * along links, turning a node into an order, and reading the state of what came back. Canvases are
 * built as JSON and opened with readOpenCanvas, so each function sees nodes as they look after
 * loading. The surroundings are replaced by small predictable helpers, which is why expected texts
 * are translation keys and expected models end in "-model". Several tests compare by identity,
 * since an untouched canvas, node or list must come back as the same object.
 */
import { expect, test } from 'vitest';
import { generationKindOf, MEDIA_TASK_TYPES } from '../../generation';
import type { Cast } from '../../series';
import {
  AI_NODE_TYPES,
  addAssetNodes,
  addCanvasNode,
  CANVAS_NODE_TYPES,
  type Canvas,
  type CanvasNodeType,
  countAiNodeProgress,
  filmPromptText,
  joinFilmPrompt,
  type MediaToMeasure,
  makeNodeOrder,
  type OrderHelpers,
  readMediaState,
  readOpenCanvas,
  settleGenerating,
  splitFilmPrompt,
  splitSceneContent,
  syncDirectorFromStoryboard,
  syncNodeInputs,
  withTaskResult,
} from '..';

/**
 * The trip through JSON also drops fields that are undefined, as a saved canvas would.
 */
const canvasOf = (nodes: object[], edges: object[] = []) => readOpenCanvas(JSON.stringify({ nodes, edges }));
const node = (id: string, type: CanvasNodeType, data: object = {}) => ({
  id,
  type,
  data,
  position: { x: 0, y: 0 },
});
const link = (source: string, target: string, more: object = {}) => ({ source, target, ...more });
/**
 * Gives the key back, so that expectations name a text without hanging on any language.
 */
const translate = (key: string) => key;

/**
 * Seconds by URL. A file that is not listed here counts as unreadable.
 */
const lengths: Record<string, number> = {
  'short.wav': 4.5,
  'voice.wav': 7.2,
  'film.mp4': 25,
  'long.mp4': 75,
};
/**
 * The portrait ratio explains the 720 by 1280 that turns up wherever a node has no frame of its
 * own. planSegments cuts a source into three equal parts: 25 seconds become 0 to 8.33, 8.33 to
 * 16.67 and 16.67 to 25.
 */
const helpers: OrderHelpers = {
  aspectRatio: '9:16',
  modelFor: (type) => `${type}-model`,
  translate,
  language: () => 'en',
  // Turns down a single model, which lets one test see the refusal while all other orders pass.
  checkModel: async (id) => ({ available: id !== 'indextts2-mc', error: 'not offered' }),
  // Throws instead of returning nothing, so that a failed measurement takes the path of a broken
  // file.
  measure: async ({ url }: MediaToMeasure) => {
    if (lengths[url] === undefined) throw new Error(`unreadable: ${url}`);
    return lengths[url];
  },
  readCast: async () => ({ characters: [], locations: [] }),
  planSegments: async (_, seconds) =>
    [0, 1, 2].map((index) => ({
      start: (index * seconds) / 3,
      end: ((index + 1) * seconds) / 3,
      enabled: true,
    })),
};

test('every kind that is generated takes the result of some job', () => {
  // Job types without a node add nothing. As the sorted lists must be equal, a kind claimed by two
  // job types fails just like one that no job type claims.
  const filled = MEDIA_TASK_TYPES.flatMap((type) => generationKindOf(type)?.node?.types ?? []);
  expect(filled.toSorted()).toEqual(AI_NODE_TYPES.toSorted());
});

test('children lie beside their parent, one below the other, and take what it offers', () => {
  const scene = node('scene', 'canvasScene', { content: 'Look ![](a.png) here' });
  // The shots are stored out of the order of their numbers on purpose.
  const board = node('board', 'storyboard', {
    shots: [
      { id: 'third', shotNumber: 3 },
      { id: 'first', shotNumber: 1 },
      { id: 'second', shotNumber: 2 },
    ],
  });
  // Moves the board far below the scene, so that the children of the one do not get in the way of
  // the other's.
  board.position.y = 2000;
  const start = canvasOf(
    [scene, board],
    [link('board', 'scene'), link('board', 'scene', { targetHandle: 'b' })],
  );
  const add = (canvas: Canvas, id: string, kind: CanvasNodeType, parentId?: string, sourceHandle?: string) =>
    addCanvasNode(canvas, { id, kind, parentId, sourceHandle }, helpers);

  const image = add(start, 'new', 'aiImage', 'scene');
  // The scene is 280 wide and the child starts 20 further right. Its text and picture were split
  // out of the content of the scene.
  expect(image.nodes.at(-1)).toMatchObject({
    position: { x: 300, y: 0 },
    data: { prompt: 'Look  here', sourceImageUrls: ['a.png'], size: '720x1280', model: 'image-model' },
  });
  // Nothing is covered: no earlier child, and no wide parent.
  expect(add(image, 'next', 'aiText', 'scene').nodes.at(-1)?.position).toEqual({ x: 300, y: 502 });
  // A scene under a scene goes below its parent, in the same column, and not beside it.
  expect(add(image, 'next', 'canvasScene', 'scene').nodes.at(-1)?.position).toEqual({ x: 0, y: 320 });
  const row = add(start, 'new', 'aiImage', 'board', 'shot-third');
  expect(row.nodes.at(-1)?.position).toEqual({ x: 824, y: 2480 });
  // The handle of the shot is kept on the new link, which ties the picture to its row.
  expect(row.edges.at(-1)).toMatchObject({ sourceHandle: 'shot-third', targetHandle: 'target' });
  // A cloned voice has a handle of its own for sound, and the link must end there; the sync test
  // below shows that a link elsewhere is not heard.
  expect(add(start, 'new', 'aiVoiceClone', 'scene').edges.at(-1)).toMatchObject({ targetHandle: 'audio' });
  // Nothing of a scene fits a dialogue, so the node is made without a link and the list of links
  // stays the same object.
  expect(add(start, 'new', 'aiMultiDialogue', 'scene').edges).toBe(start.edges);
  // An unknown parent adds no node at all: the very same canvas comes back.
  expect(add(start, 'new', 'image', 'nowhere')).toBe(start);
});

test.each(CANVAS_NODE_TYPES.filter((kind) => kind !== 'nodeGroup'))(
  'a new %s is written as it is',
  (kind) => {
    // Opening a canvas must not alter a node that was just made. When a default in newNodeData
    // changes, what readOpenCanvas makes of it has to agree.
    const canvas = addCanvasNode({ nodes: [], edges: [] }, { id: 'n', kind }, helpers);
    expect(canvasOf(canvas.nodes).nodes).toEqual(canvas.nodes);
  },
);

test('media dropped on the canvas lie one behind the other', () => {
  const assets = [
    { name: 'a.pdf', type: 'pdf' as const },
    { name: 'b.png', type: 'image' as const },
    { name: 'c d.mp4', type: 'video' as const },
  ];
  let count = 0;
  const place = { projectId: 'p', newId: () => `n${++count}`, position: { x: 0, y: 0 } };
  // The PDF gives no node and uses up no step either, so the picture lies at 50 and the film at
  // 100. Names are escaped for the URL: "c d.mp4" becomes "c%20d.mp4".
  expect(addAssetNodes({ nodes: [], edges: [] }, assets, place, helpers).nodes).toMatchObject([
    { position: { x: 50, y: 50 }, data: { label: 'b.png', imageUrl: 'asset://p/images/b.png' } },
    { position: { x: 100, y: 100 }, data: { videoUrl: 'asset://p/videos/c%20d.mp4' } },
  ]);
});

/**
 * The spaces around the URL are deliberate. A film and the references of a picture get it trimmed,
 * while a talking film keeps it as it stands.
 */
const picture = node('picture', 'image', { imageUrl: ' p.png ' });
/**
 * A picture that was never made: a link from it offers nothing and must not hide the next one.
 */
const empty = node('empty', 'aiImage');
/**
 * This node knows its own length, whereas the sound below has to be looked up among the measured
 * files. Both last 7.2 seconds, which a talking film rounds up to 8.
 */
const speech = node('speech', 'aiAudio', { resultAudioPath: 'said.wav', resultDuration: 7.2 });
const sound = node('sound', 'audio', { audioUrl: 'voice.wav' });
const film = node('film', 'video', { videoUrl: 'long.mp4' });
const human = (data: object) => node('n', 'digitalHuman', data);

// Each row gives a name, the node under test, the links into it in order, each with an optional
// handle, and the data expected afterwards. The order matters: a film passes over the empty
// picture to the next link, but an upscale looks at its first link only and then keeps the film it
// had.
test.each<[string, object, [string, string?][], object]>([
  [
    'a film takes the first picture',
    node('n', 'aiVideo'),
    [['empty'], ['picture']],
    { sourceImageUrls: ['p.png'] },
  ],
  [
    'a chosen picture stays',
    node('n', 'aiVideo', { sourceImageUrls: ['', 'own.png'] }),
    [['picture']],
    { sourceImageUrls: ['', 'own.png'] },
  ],
  [
    'a link switches a talking film to its sound',
    human({ audioSource: 'manual', sourceAudioPath: 'own.wav', imageSource: 'connected' }),
    [['speech'], ['picture']],
    { audioSource: 'connected', sourceAudioPath: 'said.wav', duration: 8, sourceImageUrl: ' p.png ' },
  ],
  [
    'what came to a node of an agent by a link is known as that',
    human({ sourceImageUrl: ' p.png ' }),
    [['picture'], ['speech']],
    { imageSource: 'connected', audioSource: 'connected', sourceAudioPath: 'said.wav' },
  ],
  ['a file is measured', human({ audioSource: 'connected' }), [['sound']], { duration: 8 }],
  [
    'without its sound a talking film is as long as usual',
    human({ audioSource: 'connected', sourceAudioPath: 'old.wav', duration: 9 }),
    [],
    { sourceAudioPath: '', duration: 30 },
  ],
  [
    'a cloned voice listens at one handle',
    node('n', 'aiVoiceClone', { sourceAudioPath: 'old.wav' }),
    [['speech'], ['sound', 'audio']],
    { sourceAudioPath: 'voice.wav' },
  ],
  [
    'a film too long to upscale',
    node('n', 'aiVideoUpscale'),
    [['film']],
    {
      sourceVideoUrl: 'long.mp4',
      sourceDurationSec: 75,
      durationError: 'canvas.aiVideoUpscale.durationTooLong',
    },
  ],
  [
    'only the first link counts for an upscale',
    node('n', 'aiVideoUpscale', { sourceVideoUrl: 'film.mp4' }),
    [['picture'], ['film']],
    { sourceVideoUrl: 'film.mp4', sourceDurationSec: 25, durationError: null },
  ],
])('%s', (_, target, sources, expected) => {
  // A row without a handle yields an undefined targetHandle, which vanishes in canvasOf and leaves
  // a plain link.
  const edges = sources.map(([id, targetHandle]) => link(id, 'n', { targetHandle }));
  const canvas = canvasOf([target, picture, empty, speech, sound, film], edges);
  const known = new Map(Object.entries(lengths));
  const { nodes, toMeasure } = syncNodeInputs(canvas, { lengths: known, translate });
  expect(nodes.find(({ id }) => id === 'n')?.data).toMatchObject(expected);
  // Every length needed was already in the map, so nothing may be asked for.
  expect(toMeasure).toEqual([]);
  // A second pass over its own result finds nothing to do and returns the same list. Callers can
  // thus tell by identity that the nodes have settled.
  expect(syncNodeInputs({ ...canvas, nodes }, { lengths: known, translate }).nodes).toBe(nodes);
});

test('a length that is not known yet is asked for and changes nothing', () => {
  const canvas = canvasOf(
    [human({ audioSource: 'connected', sourceAudioPath: 'voice.wav', duration: 12 }), sound],
    [link('sound', 'n')],
  );
  const { nodes, toMeasure } = syncNodeInputs(canvas, { lengths: new Map(), translate });
  // The caller is told what to measure and as what kind, and can sync again once the length is in
  // the map.
  expect(toMeasure).toEqual([{ url: 'voice.wav', kind: 'audio' }]);
  // The old 12 seconds stay until then; falling back to the usual 30 is for a node without any
  // sound.
  expect(nodes[0]?.data).toMatchObject({ duration: 12 });
});

const place = { projectId: 'p', nodeId: 'n', episodeId: 'ep-001' };
/**
 * Links are left out unless a test passes them, so the other nodes lie on the canvas unconnected.
 */
const order = (target: object, edges: object[] = [], options = {}) =>
  makeNodeOrder(canvasOf([target, picture, speech, sound, film], edges), place, helpers, options);
const cast = [{ characterId: 'a', name: 'A', speakerIndex: 1, referenceAudioUrl: 'a.wav' }];
/**
 * The prompt must stay free of "|", which a test below uses to get the director refused.
 */
const segment = { id: 's', type: 'text', start: 0, length: 24, prompt: 'a' };
const studio = { prompt: 'x', source: { assetUrl: 'film.mp4', kind: 'video' } };

// Each row gives a name, the node, the channel, part of the request and, optionally, part of the
// patch for the node. Frames are brought down to a height of 720: 1920 by 1080 becomes 1280 by
// 720. A director of 832 by 480 keeps its height and is widened to 853, which is 16:9. Of five
// pictures the fifth is dropped, and the quality "ultra" goes out as "medium".
test.each<[string, ReturnType<typeof node>, string, object, object?]>([
  [
    'a picture, after at most four others',
    node('n', 'aiImage', {
      prompt: 'a',
      quality: 'ultra',
      sourceImageUrls: ['1', '2', '3', '4', '5'],
      label: 'Cat',
    }),
    'image:generate',
    {
      label: 'Cat',
      referenceImageDataUrls: ['1', '2', '3', '4'],
      quality: 'medium',
      size: '720x1280',
      model: 'image-model',
    },
    { model: 'image-model' },
  ],
  [
    'speech that an agent wrote',
    node('n', 'aiAudio', { text: 'Hi' }),
    'audio:generate',
    { prompt: 'Hi', speed: 1 },
  ],
  [
    'a film in the frame of its node, at most 720 high',
    node('n', 'aiVideo', { prompt: 'a', width: 1920, height: 1080 }),
    'video:generate',
    { imageUrls: ['p.png'], width: 1280, height: 720, ratio: '16:9', resolution: '720p', label: 'Video' },
    { sourceImageUrls: ['p.png'] },
  ],
  [
    'a film without a frame, in that of the project',
    node('n', 'aiVideo', { prompt: 'a', sourceImageUrls: ['own.png'] }),
    'video:generate',
    { imageUrls: ['own.png'], width: 720, height: 1280 },
  ],
  [
    'a director',
    node('n', 'ltxDirector', {
      custom_width: 832,
      custom_height: 480,
      timelineData: { segments: [segment] },
    }),
    'video:generate',
    { width: 853, height: 480, duration: 5, ltxDirectorScalars: { custom_width: 853, custom_height: 480 } },
  ],
  [
    'a studio, whose long source is cut first',
    node('n', 'quorvelStudio', studio),
    'video:generate',
    { quorvelStudio: { sourceSegments: [{ start: 0 }, {}, { end: 25 }] } },
    { sourceSegments: [{ enabled: true }, {}, {}] },
  ],
  [
    'a studio that works from words, whatever another mode has left in it',
    node('n', 'quorvelStudio', { ...studio, mode: 't2v', source: { assetUrl: 'gone.mp4', kind: 'video' } }),
    'video:generate',
    { quorvelStudio: { sourceAssetUrl: null } },
  ],
  [
    'a talking film',
    human({ imageSource: 'connected', audioSource: 'connected', label: 'Own' }),
    'lipSync:generate',
    {
      imagePath: ' p.png ',
      audioPath: 'voice.wav',
      duration: 8,
      width: 720,
      height: 1280,
      label: 'canvas.digitalHuman.title',
    },
    { model: 'infinitalk', duration: 8 },
  ],
  [
    'a film of which only the motion is told, 1080 pixels high',
    node('n', 'aiVideo', { prompt: '| slow pan', sourceImageUrls: ['a.png'], width: 1920, height: 1080 }),
    'video:generate',
    { prompt: 'slow pan', width: 1280, height: 720 },
  ],
  [
    'a cloned voice',
    node('n', 'aiVoiceClone', { prompt: ' Hi ', audioSource: 'manual', sourceAudioPath: 'voice.wav' }),
    'voice-clone:generate',
    { prompt: 'Hi', audioPath: 'voice.wav' },
  ],
])('the order for %s', async (_, target, channel, request, nodePatch = {}) => {
  // Every row gets both links, so a node that holds a picture or a sound by its own choice also
  // proves that the link does not replace it.
  const edges = [link('picture', 'n'), link('sound', 'n')];
  const made = await order(target, edges);
  // Rows without a patch compare with an empty object, which any patch satisfies.
  expect(made).toMatchObject({ channel, request: { ...place, ...request }, nodePatch });
  // What comes of it is not out of date at once.
  const media = { resultImageUrl: 'a', resultAudioPath: 'a', resultVideoUrl: 'a' };
  // The patch goes onto the node before the result does. The state is judged by the inputs the
  // node holds, and these must be the ones the order was made from.
  const ordered = canvasOf(
    [node('n', target.type, { ...target.data, ...made.nodePatch }), picture, sound],
    edges,
  );
  // The result carries a picture, a sound and a film at once, so one result serves every kind in
  // the table.
  const nodes = ordered.nodes.map((other) =>
    other.id === 'n' ? withTaskResult(other, { status: 'done', ...media }) : other,
  );
  expect(nodes[0]?.data.madeFrom).toBeDefined();
  expect(readMediaState({ nodes, edges }).get('n')?.state).toBe('done');
});

test('pictures that lead to a picture are its references, behind its own, each once and in no node', async () => {
  // "p.png" is both its own and linked, the latter with spaces around it, and must still appear
  // once.
  const own = node('n', 'aiImage', { prompt: 'a', sourceImageUrls: ['own.png', 'p.png'] });
  const face = node('face', 'aiImage', { resultImageUrl: 'face.png' });
  // The one picture that lies on a remote host; it is linked first and yet missing from the
  // expected references.
  const far = node('far', 'image', { imageUrl: 'https://example.org/a.png' });
  const canvas = canvasOf(
    [own, picture, face, empty, far],
    ['far', 'picture', 'empty', 'face'].map((source) => link(source, 'n')),
  );
  const made = await makeNodeOrder(canvas, place, helpers);
  expect(made.request).toMatchObject({ referenceImageDataUrls: ['own.png', 'p.png', 'face.png'] });
  // Linked pictures belong to the request alone. Written into the node, they would outlive the
  // link they came by.
  expect(made.nodePatch).not.toHaveProperty('sourceImageUrls');
});

test('the picture of a shot takes its cast along, and the pictures that its prompt names leave the text', async () => {
  // The cast of a shot is a list of ids in one text, parted by commas.
  const shots = [{ id: 's1', customFields: { characterRef: 'char-ann, char-bo', locationRef: 'loc-sea' } }];
  // Names two pictures and a film. All three leave the text, the full-width brackets along with
  // the first, but only the pictures become references.
  const prompt =
    'Ann（asset://p/images/scarf.png） at sea. See asset://p/anchors/ann.jpg, asset://p/videos/a.mp4';
  const target = node('n', 'aiImage', { prompt, sourceImageUrls: ['own.png'] });
  const board = node('board', 'storyboard', { shots });
  // Bo has no portrait in the cast below, so his picture is found through this node, by its label.
  const portrait = node('bo', 'aiImage', { label: 'GLOBAL Bo', resultImageUrl: 'bo.png' });
  const canvas = canvasOf([board, target, portrait], [link('board', 'n', { sourceHandle: 'shot-s1' })]);
  const ann = {
    id: 'char-ann',
    name: 'Ann',
    anchorStatus: 'ready',
    anchorImageUrl: 'asset://p/anchors/ann.jpg',
  };
  const sea = { label: 'day', anchorStatus: 'ready', anchorImageUrl: 'sea.jpg' };
  // Holds just the fields these orders read, hence the cast by way of unknown.
  const readCast = async () =>
    ({
      characters: [{ id: 'char-bo', name: 'Bo' }, ann],
      locations: [{ id: 'loc-sea', timeVariants: [sea] }],
    }) as unknown as Cast;
  const made = await makeNodeOrder(canvas, place, { ...helpers, readCast });
  // The pictures named in the prompt come first, then those of the cast. Ann's portrait is in both
  // and is sent once.
  expect(made.request).toMatchObject({
    prompt: 'Ann at sea. See,',
    referenceImageDataUrls: ['own.png'],
    otherReferenceUrls: ['asset://p/images/scarf.png', 'asset://p/anchors/ann.jpg', 'bo.png', 'sea.jpg'],
  });
  // What the user sees stays as he wrote it, and a film would start from a portrait.
  expect(made.nodePatch).not.toHaveProperty('prompt');
  // The same canvas with only the kind changed, so any difference in the request is due to the
  // kind.
  const film = {
    ...canvas,
    nodes: canvas.nodes.map((one) => (one.id === 'n' ? { ...one, type: 'aiVideo' } : one)),
  };
  const { request } = await makeNodeOrder(film, place, { ...helpers, readCast });
  expect(request).toMatchObject({ prompt: 'Ann at sea. See,', imageUrls: ['own.png'] });
  // The prompt is cleaned for a film as well, but the portraits stay out of the request.
  expect(request).not.toHaveProperty('otherReferenceUrls');
});

// A prompt of spaces counts as empty. For a voice reference 4.5 seconds is too short, while the
// 7.2 of "voice.wav" passed above; "gone.wav" is not among the lengths, so measuring it throws and
// the order reports a failed probe.
test.each<[object, string]>([
  [node('n', 'aiImage', { prompt: ' ' }), 'aiImage.emptyPrompt'],
  [node('n', 'aiVideo', { prompt: 'a' }), 'aiVideo.needReferenceImage'],
  [node('n', 'aiVoiceClone', { prompt: 'a', audioSource: 'voice' }), 'aiVoiceClone.noReference'],
  [
    node('n', 'aiVoiceClone', { prompt: 'a', audioSource: 'voice', sourceAudioPath: 'short.wav' }),
    'aiVoiceClone.invalidReferenceDuration',
  ],
  [
    node('n', 'aiVoiceClone', { prompt: 'a', audioSource: 'voice', sourceAudioPath: 'gone.wav' }),
    'aiVoiceClone.audioProbeFailed',
  ],
  [node('n', 'aiMusic', { caption: 'calm' }), 'aiMusic.validation.lyrics_required'],
  [
    node('n', 'ltxDirector', { timelineData: { segments: [{ ...segment, prompt: 'a|b' }] } }),
    'ltxDirector.promptContainsPipe',
  ],
  [node('n', 'quorvelStudio', { prompt: 'a' }), 'quorvelStudio.invalid'],
  [node('n', 'aiVideoUpscale'), 'aiVideoUpscale.noSourceVideo'],
])('an order is refused: %#', async (target, key) => {
  // No links are passed, so a film has no picture to fall back on. The message is the translated
  // text, here the key itself.
  await expect(order(target)).rejects.toMatchObject({ name: 'NodeOrderRefused', message: `canvas.${key}` });
});

test('who can say so may order a film from text alone; a missing model is told in its own words', async () => {
  // Without this option the same node is refused with "aiVideo.needReferenceImage", as the table
  // above shows.
  const textOnly = await order(node('n', 'aiVideo', { prompt: 'a' }), [], { allowTextOnly: true });
  expect(textOnly.request).toMatchObject({ imageUrls: [] });
  const dialogue = node('n', 'aiMultiDialogue', { cast, scriptText: '[s1] a' });
  // The text of checkModel is passed on as it is and not replaced by a key under "canvas.".
  await expect(order(dialogue)).rejects.toThrow('not offered');
});

test('the shots of a storyboard become a film', () => {
  const board = node('board', 'storyboard', { shots: [{ id: 's', duration: 2.5 }] });
  // The picture linked to the shot has no result yet, and that does not hold the film up.
  const canvas = canvasOf([board, picture, empty], [link('board', 'empty', { sourceHandle: 'shot-s' })]);
  const made = syncDirectorFromStoryboard(canvas, 'board', 'new', helpers);
  expect(made?.directorId).toBe('new');
  // The 2.5 seconds of the shot become 60 frames, at 24 a second.
  expect(made?.canvas.nodes.at(-1)).toMatchObject({
    position: { x: 0, y: 440 },
    data: { label: 'canvas.ltxDirector.title', duration_frames: 60, custom_width: 720 },
  });
  // The director made the first time is found again, so the id "other" goes unused and no second
  // one appears.
  const again = syncDirectorFromStoryboard(made!.canvas, 'board', 'other', helpers);
  expect(again).toEqual(made);
});

test('a node that waits for nobody can be started again', () => {
  const waiting = { status: 'generating' };
  const { nodes } = canvasOf([
    node('busy', 'aiImage', waiting),
    node('lost', 'aiImage', waiting),
    node('made', 'imageReversePrompt', { ...waiting, generatedPrompt: 'a' }),
  ]);
  // The callback says for which nodes a job is still running. Of the rest, one without a result
  // becomes idle and one that already holds its result becomes done.
  const settled = settleGenerating(nodes, (id) => id === 'busy');
  expect(settled.map(({ data }) => data.status)).toEqual(['generating', 'idle', 'done']);
  // A node that is still waited for is not even copied.
  expect(settled[0]).toBe(nodes[0]);
});

test('a result counts more than what went wrong later', () => {
  const { nodes } = canvasOf([
    node('a', 'aiVideo', { resultVideoUrl: 'a.mp4', status: 'error' }),
    node('b', 'aiImage', { status: 'done' }),
    node('c', 'aiText', { status: 'error' }),
    node('d', 'image', { status: 'error' }),
  ]);
  // "a" counts as completed because its film exists despite the error, and "b" because of its
  // status. "d" is a plain picture, not a generated kind, and is left out of the total.
  expect(countAiNodeProgress(nodes)).toEqual({ total: 3, completed: 2, failed: 1 });
});

test.each([
  ['Look ![](a.png) here', { text: 'Look  here', imageUrl: 'a.png' }],
  ['![a](1.png) ![b](2.png)\n\n\nend', { text: '![b](2.png)\nend', imageUrl: '1.png' }],
  [undefined, { text: '' }],
])('a scene %j', (content, parts) => {
  // Only the first picture is taken out; a second stays in the text as it was written. The line
  // breaks left over shrink to one, and missing content gives an empty text without a picture.
  expect(splitSceneContent(content)).toEqual(parts);
});

test.each([
  ['', ''],
  ['fog', ''],
  ['', 'slow pan'],
  ['fog', 'slow pan'],
])('the parts of a film prompt come back as they were typed: "%s", "%s"', (scene, motion) => {
  // Motion alone has to be stored differently from a scene alone, or it would come back as the
  // scene. The readable form instead leaves out an empty part together with its separator.
  const stored = joinFilmPrompt([scene, motion]);
  expect([splitFilmPrompt(stored), filmPromptText(stored)]).toEqual([
    [scene, motion],
    [scene, motion].filter(Boolean).join(' | '),
  ]);
});
