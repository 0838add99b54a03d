/*
 * Runs small canvases through the canvas rules and compares the findings, their paths and their
 * suggestions. Most cases go through one helper that brings a document into normal form and then
 * validates it, as the rules expect filled nodes and edges. Later cases share one storyboard of
 * two shots and a fixed set of media, and vary only the links between them. The last ones cover
 * how findings are shortened to text and how a canvas is appended to or merged.
 */
import { expect, test } from 'vitest';
import { emptyShot, normalizeStoryboardShot } from '../storyboard';
import {
  appendToCanvasDocument,
  formatCanvasValidationErrors,
  getCanvasValidationSummary,
  mergeCanvasDocument,
  normalizeCanvasDocument,
  parseCanvasDocument,
  validateCanvasDocument,
} from '.';

const portrait = { projectType: 'short-drama' };
/**
 * Both steps get the same context, so that the size filled in is the size demanded. An empty
 * context still counts as one: media without a size are given a frame even then.
 */
const check = (document: unknown, context = {}) =>
  validateCanvasDocument(normalizeCanvasDocument(document, context), context);
const messages = (document: unknown, context = {}) =>
  check(document, context).errors.map(({ message }) => message);
/**
 * The id defaults to the type, which is why paths below read like nodes[aiAudio].
 */
const node = (type: string, data: object, id: string = type) => ({ id, type, data });
/**
 * Without a handle the field is present but undefined, and normal form turns it into "source".
 */
const edge = (source: string, target: string, sourceHandle?: string) => ({ source, target, sourceHandle });

test('only an object with both lists is a canvas', () => {
  expect(parseCanvasDocument('{"nodes": []}')).toBeUndefined();
  expect(parseCanvasDocument('{"nodes": [')).toBeUndefined();
  expect(parseCanvasDocument('{"nodes": [], "edges": [], "meta": 1}')).toEqual({
    nodes: [],
    edges: [],
    meta: 1,
  });
  // Validated directly, because normal form would turn this value into an empty canvas and hide
  // the broken root, as the next case shows.
  expect(validateCanvasDocument({}).summary).toBe('canvas.json 根结构无效');
  expect(messages({ nodes: [] })).toEqual(['nodes array must be non-empty']);
});

test('normal form fills what is missing and keeps the rest', () => {
  const document = { nodes: [{ style: { width: 9 }, own: 1 }, 'x'], edges: [edge('a', 'b')], viewport: 1 };
  // The lists must match in length, so this also proves that the text "x" was dropped. The node's
  // own width of 9 wins over the default 280, while the height still comes from the default.
  expect(normalizeCanvasDocument(document)).toMatchObject({
    viewport: 1,
    nodes: [
      {
        id: 'node-unknown',
        type: 'canvasScene',
        own: 1,
        position: { x: 0, y: 0 },
        style: { width: 9, height: 'auto' },
        sourcePosition: 'right',
        targetPosition: 'left',
      },
    ],
    edges: [
      { id: 'edge-a-b', sourceHandle: 'source', targetHandle: 'target', markerEnd: { type: 'arrowclosed' } },
    ],
  });
});

test('a shot that the user has just added is no fault', () => {
  expect(check({ nodes: [node('storyboard', { shots: [emptyShot(1)] })], edges: [] }).errors).toEqual([]);
});

test("media without a size get the project's frame", () => {
  // A size of blanks counts as missing.
  const document = { nodes: [node('aiVideo', {}), node('aiImage', { size: ' ' })], edges: [] };
  // A video gets two numbers, a picture one text.
  expect(normalizeCanvasDocument(document, portrait).nodes.map(({ data }) => data)).toEqual([
    { width: 720, height: 1280 },
    { size: '720x1280' },
  ]);
  expect(check(document, portrait).ok).toBe(true);
  // Sized pictures keep theirs, and null counts as a given 0.
  const image = { nodes: [node('aiImage', { width: 10, height: 10 })], edges: [] };
  expect(normalizeCanvasDocument(image, portrait).nodes[0]?.data).toEqual({ width: 10, height: 10 });
  // Number(null) is 0, a finite number, so the frame counts as given and is not filled in; the
  // check then reports the 0.
  expect(messages({ nodes: [node('aiVideo', { width: null, height: 720 })], edges: [] })[0]).toContain(
    'uses 0×720',
  );
});

test('a video in the wrong frame is told to the agent twice, once per rule', () => {
  const wrong = { nodes: [node('aiVideo', { width: 1280, height: 720, label: '开场' })], edges: [] };
  // The order matters: the English finding comes first, and only the Chinese one names the node by
  // its label.
  expect(messages(wrong, portrait)).toEqual([
    'aiVideo uses 1280×720; project aspect 9:16 requires 720×1280',
    'aiVideo 节点 开场 使用了 1280×720；项目画幅 9:16 要求 720×1280。',
  ]);
});

test('sound, music and text nodes say what they need', () => {
  const nodes = ['aiAudio', 'aiSfx', 'aiMusic', 'aiText'].map((type) => node(type, {}));
  // Music has two findings, one for the caption and one for the lyrics; the other types have one
  // each.
  expect(check({ nodes, edges: [] }).errors.map(({ path }) => path)).toEqual([
    'nodes[aiAudio].data',
    'nodes[aiSfx].data.prompt',
    'nodes[aiMusic].data.caption',
    'nodes[aiMusic].data.lyrics',
    'nodes[aiText].data.prompt',
  ]);
});

test('voices are checked against the catalog when there is one', () => {
  const speech = (voice?: string) => ({ nodes: [node('aiAudio', { text: 'Hi', voice })], edges: [] });
  const context = { allowedVoiceIds: ['v1', 'v2', 'v3', 'v4'] };
  // Blanks around a voice are ignored, and v4 is accepted although the suggestion below names only
  // the first three.
  expect(check(speech(' v4 '), context).ok).toBe(true);
  expect(check(speech('v9'), context).errors).toMatchObject([
    { code: 'invalid_ref', suggestion: 'use a catalog voice_id, e.g. v1, v2, v3 (4 available)' },
  ]);
  // A missing voice is a fault only while there is a catalog; an empty list switches the check
  // off.
  expect(check(speech(), context).errors).toMatchObject([{ code: 'missing_field' }]);
  expect(check(speech(), { allowedVoiceIds: [] }).ok).toBe(true);
});

const shots = ['s1', 's2'].map((id, index) => normalizeStoryboardShot({ id }, { nodeId: 'board', index }));
/**
 * Only the first shot takes the extra fields. The second needs no picture, so it adds no findings
 * of its own.
 */
const storyboard = (more: object) =>
  node('storyboard', { shots: [{ ...shots[0], ...more }, shots[1]] }, 'board');
const frame = { width: 1280, height: 720 };
/**
 * The size "x" is not blank, so normal form leaves it alone. The footage node has the type
 * "video", which is not the "aiVideo" that is generated.
 */
const media = [
  node('aiImage', { size: 'x' }, 'image'),
  node('aiImage', { size: 'x' }, 'night'),
  node('aiVideo', frame, 'video'),
  node('video', {}, 'footage'),
];

// The first three graphs fail: the shot leads straight to the video, no row leads to a picture, or
// the picture leads to no video. The others pass: one picture, a picture made from another (image,
// night, video), and footage, which needs no picture.
test.each([
  ['禁止 storyboard 直连 aiVideo', [edge('board', 'video', 'shot-s1'), edge('board', 'image', 'shot-s1')]],
  ['缺少 storyboard shot → aiImage', [edge('image', 'video')]],
  ['缺少 aiImage → aiVideo', [edge('board', 'image', 'shot-s1')]],
  [undefined, [edge('board', 'image', 'shot-s1'), edge('image', 'video')]],
  [undefined, [edge('board', 'image', 'shot-s1'), edge('image', 'night'), edge('night', 'video')]],
  [undefined, [edge('board', 'footage', 'shot-s1')]],
])('a shot that starts from a picture: %s', (fault, edges) => {
  // Two ways to need a picture must give the same result; the flag counts as the text "true" too.
  for (const more of [{ shotType: 'Broll' }, { customFields: { needsFirstFrame: 'true' } }]) {
    const { errors } = check({ nodes: [storyboard(more), ...media], edges });
    // Exactly one finding is allowed, so a broken chain must not be reported by two rules at once.
    expect(errors.map(({ message }) => message)).toEqual(fault ? [expect.stringContaining(fault)] : []);
  }
});

test('edges lead to nodes and shots that exist', () => {
  // One fault per edge: a missing node, an unknown shot, a shot handle on a node that is no
  // storyboard, and an id that is slightly off but can be matched to s1.
  const edges = [
    edge('board', 'nowhere'),
    edge('board', 'video', 'shot-s9'),
    edge('image', 'video', 'shot-s1'),
    edge('board', 'video', 'shot-01'),
  ];
  expect(check({ nodes: [storyboard({}), ...media], edges }).errors).toMatchObject([
    { path: 'edges[0].target', message: 'edge target "nowhere" does not exist' },
    {
      path: 'edges[1].sourceHandle',
      suggestion: 's9 is missing in nodes[board].data.shots: add the shot there',
    },
    { path: 'edges[2].sourceHandle', suggestion: 'add the shot to storyboard.data.shots first' },
    { path: 'edges[3].sourceHandle', suggestion: 'use shot-s1' },
  ]);
});

test('a storyboard needs whole shots', () => {
  // Takes a shot in normal form and leaves out its scene, so that this field alone is missing.
  const { scene: _, ...shot } = shots[0]!;
  const nodes = [node('storyboard', {}, 'empty'), node('storyboard', { shots: [shot] }, 'board')];
  expect(check({ nodes, edges: [] }).errors).toMatchObject([
    { path: 'nodes[empty].data.shots', code: 'missing_field' },
    { path: 'nodes[board].data.shots[0].scene', autoFixable: true },
  ]);
});

test('a summary names three findings, the list up to twenty', () => {
  // Each node lacks its prompt, which gives more findings than either text may show.
  const document = { nodes: Array.from({ length: 25 }, (_, at) => node('aiText', {}, `n${at}`)), edges: [] };
  expect(getCanvasValidationSummary(document)?.split('; ')).toHaveLength(3);
  expect(formatCanvasValidationErrors(check(document).errors).split('\n')).toHaveLength(20);
  // A node without id or type becomes a plain scene in normal form and has no fault, hence no
  // summary.
  expect(getCanvasValidationSummary({ nodes: [{}], edges: [] })).toBeUndefined();
});

test('appending refuses taken ids and changes nothing then', () => {
  const existing = { nodes: [{ id: 'a' }], edges: [{ id: 'e' }], meta: 1 };
  // Every clash is listed, not just the first, and the free id "b" does not save the rest.
  const taken = appendToCanvasDocument(existing, { nodes: [{ id: 'a' }, { id: 'b' }], edges: [{ id: 'e' }] });
  expect(taken).toMatchObject({ ok: false, errors: [{ path: 'nodes[a]' }, { path: 'edges[e]' }] });
  // The addition may leave out its edges, and its other top-level keys join those already there.
  expect(appendToCanvasDocument(existing, { nodes: [{ id: 'b' }], viewport: 2 })).toEqual({
    ok: true,
    doc: { nodes: [{ id: 'a' }, { id: 'b' }], edges: [{ id: 'e' }], meta: 1, viewport: 2 },
  });
  expect(appendToCanvasDocument(undefined, { nodes: [{ id: 'a' }] })).toMatchObject({ ok: true });
  // Unlike appending, merging puts the given node list in place of the old one, so an empty list
  // clears the nodes. No edges remain either, while meta is carried along.
  expect(mergeCanvasDocument(existing, { nodes: [] })).toEqual({ nodes: [], edges: [], meta: 1 });
});
