/*
 * Checks how a stored canvas is read, mended and written back. Broken nodes, links and groups go
 * in as JSON text through the real reader, and the open canvas that comes out is compared with
 * what is expected. The table covers single nodes of various kinds, and the tests after it cover
 * ids, groups, and what is written or refused. Reading and writing must agree: a mended canvas
 * that is written and read again has to come out unchanged.
 */
import { expect, test } from 'vitest';
import { type Canvas, createCanvasEdge, readOpenCanvas, serializeCanvasDocument } from '.';

/**
 * Going through JSON text gives the reader what a file would give it, so a value such as
 * `undefined` cannot slip in.
 */
const read = (nodes: unknown[], edges: unknown[] = []) => readOpenCanvas(JSON.stringify({ nodes, edges }));
const textOf = ({ nodes, edges }: Canvas) => serializeCanvasDocument(nodes, edges);

test.each<[string, object, object]>([
  ['an unknown kind is a scene', { type: 'shape', data: { label: 'x' } }, { type: 'canvasScene' }],
  [
    'a node without data',
    { position: { x: '5' } },
    { data: { label: 'n', content: '' }, position: { x: 5, y: 0 } },
  ],
  [
    'music',
    {
      type: 'aiMusic',
      data: { duration: 300, bpm: 59.6, timesignature: '5', language: 'fr', model: ' ', tags: [1, 'calm'] },
    },
    {
      data: {
        duration: 240,
        bpm: 60,
        timesignature: '4',
        language: 'zh',
        model: 'ace-step-1.5',
        tags: ['calm'],
      },
    },
  ],
  [
    'one bad field leaves the others alone',
    {
      type: 'aiVideo',
      data: { label: 7, prompt: 'a cat', width: '720', height: [], sourceImageUrls: 'x', own: 1 },
    },
    { data: { label: '', prompt: 'a cat', width: 720, sourceImageUrls: [], own: 1, status: 'idle' } },
  ],
  [
    'one bad segment leaves the others alone',
    {
      type: 'ltxDirector',
      data: {
        foo: 1,
        frame_rate: 'fast',
        duration_seconds: 9,
        timeline_data: {
          global_prompt: 'dawn',
          segments: [
            { id: 's', start: 0, length: 24, type: 'text', prompt: 'a' },
            { id: 's', type: 'text', prompt: 7 },
          ],
        },
      },
    },
    {
      data: {
        frame_rate: 24,
        duration_seconds: 9,
        timelineData: { global_prompt: 'dawn', segments: [{ id: 's', prompt: 'a' }, { prompt: '' }] },
      },
    },
  ],
  [
    'a studio',
    { type: 'quorvelStudio', data: { mode: 'i2v', fps: 500, prompt: 'a', images: [{ assetUrl: '' }] } },
    { data: { mode: 'i2v', fps: 24, prompt: 'a', images: Array(8).fill(null) } },
  ],
  [
    'a storyboard is as wide as its columns, and its shots have ids of their own',
    { type: 'storyboard', style: { width: 9 }, data: { shots: [{ id: 'a' }, { id: 'a' }, {}] } },
    { style: { width: 784 }, data: { shots: [{ id: 'a' }, { id: 'a-2' }, { id: 'shot-n-3' }] } },
  ],
  // Drawn as it is, it would end the window.
  [
    'the name of a column is a text',
    { type: 'storyboard', data: { customColumns: [{ key: 'k', label: { en: 'Props' }, own: 1 }] } },
    { data: { customColumns: [{ key: 'k', label: '', own: 1 }] } },
  ],
  [
    'so is that of a speaker, and where the voice lies',
    { type: 'aiMultiDialogue', data: { cast: [{ name: {}, speakerIndex: 1, referenceAudioUrl: 5 }] } },
    { data: { cast: [{ name: '', speakerIndex: 1, referenceAudioUrl: '' }] } },
  ],
])('%s', (_, stored, expected) => {
  // The id `n` shows up in the expected values, as the label of a node without data and in the
  // shot id `shot-n-3`.
  const canvas = read([{ id: 'n', ...stored }]);
  // Only the listed fields are compared, but the list must hold exactly one node.
  expect(canvas.nodes).toMatchObject([expected]);
  // Mending must settle in one pass; a default that changed again on the second reading would fail
  // here.
  expect(readOpenCanvas(textOf(canvas))).toEqual(canvas);
});

test('every node and link that can be told apart is kept', () => {
  const link = { source: 'a', target: 'b' };
  // The second edge repeats the first and is dropped. The third has the same id but joins other
  // ends, so it stays as `e-2`. The last names no target and is dropped.
  const edges = [
    { id: 'e', ...link },
    { id: 'e', ...link },
    { id: 'e', source: 'b', target: 'a' },
    { source: 'a' },
  ];
  // `null` is no node and disappears, the node without an id is named after its place in the list,
  // and the number 7 becomes text.
  const canvas = read([{ id: 'a' }, { id: 'a', data: { label: 'second' } }, {}, null, { id: 7 }], edges);
  expect(canvas.nodes.map(({ id }) => id)).toEqual(['a', 'a-2', 'node-3', '7']);
  expect(canvas.edges).toMatchObject(
    [createCanvasEdge('a', 'b'), { source: 'b', target: 'a' }].map(({ source, target }, index) => ({
      source,
      target,
      id: ['e', 'e-2'][index],
    })),
  );
});

test('groups are mended, and their stored frames stay until the members have been measured', () => {
  const group = { id: 'g', type: 'nodeGroup', position: { x: 0, y: 0 }, style: { width: 900, height: 700 } };
  const member = { id: 'm', parentId: 'g', position: { x: 34, y: 60 } };
  // `outer` holds nothing but another group, so it is dropped and `g` becomes free. `lost` names a
  // group that does not exist and loses both its link and its hidden mark.
  const { nodes } = read([
    { id: 'lost', parentId: 'gone', hidden: true },
    member,
    { ...group, parentId: 'outer' },
    { ...group, id: 'outer' },
  ]);
  // The member at x 34 sits 10 to the right of where a fitted group starts its content, so the
  // group moves to x 10 and the member to 24. Its place on the canvas stays the same, and so does
  // the stored frame of 900 by 700.
  expect(nodes).toMatchObject([
    { id: 'g', position: { x: 10, y: 0 }, style: { width: 900, height: 700 }, data: { childCount: 1 } },
    { id: 'm', position: { x: 24, y: 60 }, extent: 'parent', expandParent: true },
    { id: 'lost' },
  ]);
  expect(nodes[2]).not.toHaveProperty('parentId');
  expect(nodes[2]).not.toHaveProperty('hidden');
});

test('the widget’s own fields are not written, and only a text that is no canvas is refused', () => {
  const { nodes } = read([{ id: 'a', type: 'aiImage', zIndex: 0 }]);
  const open = nodes.map((node) => ({
    ...node,
    selected: true,
    width: 3,
    measured: { width: 3 },
    hidden: false,
  }));
  // `hidden: false` must leave no trace either, or opening a canvas would change its text.
  expect(serializeCanvasDocument(open, [])).toBe(serializeCanvasDocument(nodes, []));
  // A zIndex of 0 is a real value and must not be dropped as if it were empty.
  expect(serializeCanvasDocument(open, [])).toContain('"zIndex": 0');
  expect(readOpenCanvas('{}')).toEqual({ nodes: [], edges: [] });
  // Broken JSON, a list at the top, and nodes that are not a list.
  for (const text of ['{"nodes": [', '[]', '{"nodes": {}}']) expect(() => readOpenCanvas(text)).toThrow();
});
