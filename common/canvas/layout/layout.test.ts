/*
 * Pins the layouts down by exact coordinates where the arithmetic is simple, and by relations
 * between boxes for a whole production, where the graph layout decides the numbers. The simple
 * cases share `node` and `placesOf`, which reduces a result to corners by id. The production cases
 * build a storyboard with its pictures, films and sounds and run "auto" over it, ungrouped,
 * grouped and with the groups collapsed.
 */
import { expect, test } from 'vitest';
import {
  type CanvasEdge,
  type CanvasNode,
  type CanvasNodeType,
  createCanvasEdge,
  estimateNodeSize,
  readOpenCanvas,
} from '..';
import { applyCanvasLayout, type CanvasLayout, moveToLayout } from '.';

const node = (id: string, x: number, y: number, height = 100): CanvasNode => ({
  id,
  type: 'aiText',
  position: { x, y },
  data: {},
  style: { width: 200, height },
});
const placesOf = (layout: CanvasLayout, nodes: CanvasNode[], edges: CanvasEdge[] = []) =>
  Object.fromEntries(
    applyCanvasLayout(layout, nodes, edges).map(({ id, position: { x, y } }) => [id, [x, y]]),
  );

// A scene counts at most 300 characters, 40 to a line: 8 lines of 20 on top of 80 make 240, and
// the height "auto" does not count as set. Three shots make 120 + 3 × 56 = 288. The picture keeps
// the proportions of its size: 260 × 1920 / 1080 is about 462.
test.each<[CanvasNodeType, CanvasNode['data'], object | undefined, object]>([
  ['canvasScene', {}, undefined, { width: 280, height: 80 }],
  [
    'canvasScene',
    { content: 'x'.repeat(1000) },
    { width: '320px', height: 'auto' },
    { width: 320, height: 240 },
  ],
  ['storyboard', { shots: [{}, {}, {}] }, undefined, { width: 784, height: 288 }],
  ['digitalHuman', {}, undefined, { width: 200, height: 309 }],
  ['aiImage', { size: '1080x1920' }, undefined, { width: 260, height: 462 }],
])('a %s with %j takes up room before it is drawn', (type, data, style, size) => {
  expect(estimateNodeSize({ id: 'n', type, data, style, position: { x: 0, y: 0 } })).toEqual(size);
});

/**
 * The three overlap and differ in their order by x (b, a, c) and by y (a, c, b), so each layout
 * shows which axis it sorts by.
 */
const three = [node('a', 10, 0, 300), node('b', 0, 10), node('c', 20, 5)];

// Grid cells are 280 + 40 wide, since no column is narrower than a default node, and 300 + 40 high
// after the highest node. The column is centred on the common box, 220 wide: 110 - 140 = -30. In
// the tree, c lies 100 + 120 below b.
test.each<[CanvasLayout, object]>([
  ['grid', { a: [0, 0], c: [320, 0], b: [0, 340] }],
  ['row', { b: [0, 0], a: [240, 0], c: [480, 0] }],
  ['column', { a: [-30, 0], c: [-30, 340], b: [-30, 480] }],
  ['compact', { a: [10, 0], b: [0, 10], c: [20, 5] }], // a heap without room around it
  ['tree', { a: [0, 0], b: [300, 0], c: [300, 220] }],
])('%s', (layout, places) => {
  // The second link from a to b must not place b twice or push c further down.
  const edges = [createCanvasEdge('a', 'b'), createCanvasEdge('a', 'c'), createCanvasEdge('a', 'b', 'again')];
  expect(placesOf(layout, three, edges)).toEqual(places);
});

test('a compact layout closes gaps, frees what is hidden, and takes no more room', () => {
  // In the pass to the left, "hidden" is pushed right to 200 + 40, because the common box of 1310
  // has room for it. In the pass upwards, "low" meets only a above it and rises to 100 + 40.
  const nodes = [
    node('a', 0, 0),
    node('hidden', 50, 20),
    node('far', 900, 30),
    node('near', 1110, 0),
    node('low', 0, 500),
  ];
  expect(placesOf('compact', nodes)).toEqual({
    a: [0, 0],
    hidden: [240, 0],
    far: [480, 0],
    near: [720, 0],
    low: [0, 140],
  });
  // Gaps of 10 are narrower than the layout's own 40, yet the nodes stay: closing gaps never
  // pushes apart what does not overlap.
  const tidy = [node('a', 0, 0), node('b', 210, 0), node('c', 0, 110), node('d', 210, 110)];
  expect(placesOf('compact', tidy)).toEqual({ a: [0, 0], b: [210, 0], c: [0, 110], d: [210, 110] });
});

test('unconnected nodes are stacked from the corner of the canvas', () => {
  // Each node is a part of its own, taken in the order given: b starts at 300 + 120, c at 420 +
  // 100 + 120.
  expect(placesOf('auto', three)).toEqual({ a: [0, 0], b: [0, 420], c: [0, 640] });
});

/** A storyboard of three shots, each with a picture, the film made from it and a sound. */
function production(inGroups: boolean) {
  // The shots are listed out of order, so that a layout which follows the list instead of the shot
  // numbers fails.
  const shots = ['3', '1', '2'].map((id) => ({ id, shotNumber: Number(id) }));
  const group = (id: string) => (inGroups ? { parentId: `group-${id}` } : {});
  const nodes = shots.flatMap(({ id }) => [
    ...(inGroups ? [{ id: `group-${id}`, type: 'nodeGroup' }] : []),
    { id: `image-${id}`, type: 'aiImage', ...group(id) },
    { id: `film-${id}`, type: 'aiVideo', ...group(id) },
    { id: `sound-${id}`, type: 'aiSfx', ...group(id) },
  ]);
  const edges = shots.flatMap(({ id }) => [
    createCanvasEdge('board', `sound-${id}`, `shot-${id}`),
    createCanvasEdge('board', `image-${id}`, `shot-${id}`),
    createCanvasEdge(`image-${id}`, `film-${id}`),
  ]);
  const board = { id: 'board', type: 'storyboard', data: { shots } };
  return readOpenCanvas(JSON.stringify({ nodes: [board, ...nodes], edges }));
}

test.each([false, true])(
  'a production reads from left to right, shot by shot (in groups: %s)',
  (inGroups) => {
    const canvas = production(inGroups);
    const measured = canvas.nodes.map((each) =>
      each.type === 'nodeGroup' ? each : { ...each, measured: estimateNodeSize(each) },
    );
    const moved = moveToLayout(measured, applyCanvasLayout('auto', measured, canvas.edges));
    // The place of a member counts from its group, so the group's corner is added before boxes are
    // compared across groups.
    const boxOf = (id: string) => {
      const found = moved.find((each) => each.id === id)!;
      const group = moved.find((each) => each.id === found.parentId)?.position ?? { x: 0, y: 0 };
      const { width, height } = estimateNodeSize(found);
      const [x, y] = [found.position.x + group.x, found.position.y + group.y];
      return { left: x, right: x + width, top: y, bottom: y + height };
    };
    for (const id of ['1', '2', '3']) {
      const [board, image, film] = [boxOf('board'), boxOf(`image-${id}`), boxOf(`film-${id}`)];
      expect(image.left).toBeGreaterThan(board.right);
      expect(film.left).toBeGreaterThan(image.right);
    }
    const bandOf = (id: string) => {
      const boxes = [boxOf(`image-${id}`), boxOf(`film-${id}`), boxOf(`sound-${id}`)];
      return {
        top: Math.min(...boxes.map(({ top }) => top)),
        bottom: Math.max(...boxes.map(({ bottom }) => bottom)),
      };
    };
    expect(bandOf('2').top).toBeGreaterThan(bandOf('1').bottom);
    expect(bandOf('3').top).toBeGreaterThan(bandOf('2').bottom);
  },
);

test('a collapsed group is one small box, and its members stay', () => {
  const canvas = production(true);
  const nodes = canvas.nodes.map((each) =>
    each.type === 'nodeGroup' ? { ...each, data: { ...each.data, collapsed: true } } : each,
  );
  const placed = applyCanvasLayout('auto', nodes, canvas.edges).map(({ id }) => id);
  // Of thirteen nodes only four get a place; the nine members are left out.
  expect(placed.sort()).toEqual(['board', 'group-1', 'group-2', 'group-3']);
});
