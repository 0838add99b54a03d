// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { type CanvasEdge, type CanvasNode, normalizeCanvasNode, readMediaState } from '../../common/canvas';
import { batchStateOf } from './batch/batchNodes';
import { openingViewport } from './openingViewport';
import { stepsTo } from './stepsTo';
import { buildTreeSections, treeRows } from './tree/treeRows';
import { pushInto, stepBack } from './useReveal';

/**
 * Passes through the normaliser, so the rules get nodes in the shape that it produces. Fields in
 * more replace the defaults, data included.
 */
const node = (id: string, type: string, more: Record<string, unknown> = {}): CanvasNode =>
  normalizeCanvasNode({ id, type, position: { x: 0, y: 0 }, data: { label: id }, ...more });
const link = (source: string, target: string) =>
  ({ id: `${source}-${target}`, source, target }) as CanvasEdge;

// Covers nesting, order, folding and search on one small canvas.
test('the tree lists what hangs under scenes, who is in groups, and the rest', () => {
  const nodes = [
    node('cast', 'nodeGroup'),
    node('inner', 'nodeGroup', { parentId: 'cast' }),
    node('opening', 'canvasScene'),
    node('harbour', 'image'),
    node('girl', 'aiImage', { parentId: 'cast' }),
    node('coat', 'aiImage', { parentId: 'inner' }),
    node('theme', 'aiMusic'),
  ];
  // The second link to harbour must not give it a second row. The girl is linked to the scene too
  // but is listed in her group, and theme stays in the rest because its link comes from an image,
  // not from a scene.
  const edges = [
    link('opening', 'harbour'),
    link('opening', 'girl'),
    link('opening', 'harbour'),
    link('harbour', 'theme'),
  ];
  const sections = buildTreeSections(nodes, edges);
  const shown = (search = '', closed: string[] = []) =>
    treeRows(nodes, sections, { search, closed: new Set(closed) }).map((row) =>
      row.is === 'caption'
        ? 'rest'
        : row.is === 'node'
          ? `${row.depth} ${row.node.id}`
          : `${row.depth} ${row.section.id}:`,
    );
  // The number is the depth and a colon marks a section. Inside cast the inner group comes before
  // the girl, with coat one level deeper.
  expect(shown()).toEqual([
    '0 opening:',
    '1 harbour',
    '0 cast:',
    '1 inner:',
    '2 coat',
    '1 girl',
    'rest',
    '0 theme',
  ]);
  // A closed group keeps its own row and hides everything below it, here inner, coat and girl.
  expect(shown('', ['cast'])).toEqual(['0 opening:', '1 harbour', '0 cast:', 'rest', '0 theme']);
  // Search ignores case and keeps the groups that lead to a match, while a scene that matches by
  // itself doesn't bring in the nodes under it.
  expect(shown('COAT')).toEqual(['0 cast:', '1 inner:', '2 coat']);
  expect(shown('opening')).toEqual(['0 opening:']);
  expect(shown('nothing')).toEqual([]);
});

// The girl appears under opening, under end and in the group's own place, which makes three rows
// for one node. Row keys therefore can't be the node id alone, as React needs them to be unique
// among siblings.
test('a group under two scenes and by itself has rows of its own in each place', () => {
  const nodes = [
    node('opening', 'canvasScene'),
    node('end', 'canvasScene'),
    node('cast', 'nodeGroup'),
    node('girl', 'aiImage', { parentId: 'cast' }),
  ];
  const sections = buildTreeSections(nodes, [link('opening', 'cast'), link('end', 'cast')]);
  const keys = treeRows(nodes, sections, { search: '', closed: new Set() }).map(({ key }) => key);
  expect(keys.filter((key) => key.endsWith('girl'))).toHaveLength(3);
  expect(new Set(keys).size).toBe(keys.length);
});

// An existing result counts as succeeded even with an error status, but an idle status makes the
// same node runnable again. A state of undefined means that a batch run passes the node over.
test.each([
  ['aiImage', { prompt: ' ' }, 'notRunnable'],
  ['aiImage', { prompt: 'fog' }, 'runnable'],
  ['aiImage', { prompt: 'fog', status: 'generating' }, 'generating'],
  ['aiImage', { prompt: 'fog', status: 'error', resultImageUrl: 'asset://p/images/a.png' }, 'succeeded'],
  ['aiImage', { prompt: 'fog', resultImageUrl: 'asset://p/images/a.png' }, 'succeeded'],
  ['aiImage', { prompt: 'fog', status: 'idle', resultImageUrl: 'asset://p/images/a.png' }, 'runnable'],
  ['aiVideo', { prompt: 'fog' }, 'notRunnable'],
  ['aiVideo', { prompt: 'fog', sourceImageUrls: ['asset://p/images/a.png'] }, 'runnable'],
  ['aiVideoUpscale', { sourceVideoUrl: 'asset://p/videos/a.mp4', durationError: 'too long' }, 'notRunnable'],
  ['aiAudio', { text: 'fog' }, 'runnable'], // as agents write it
  ['quorvelStudio', { mode: 't2v', prompt: 'fog' }, 'notRunnable'], // without its model
  ['aiMusic', { caption: 'waltz' }, undefined],
])('a batch run finds %s with %o %s', (type, data, state) => {
  const one = node('a', type, { data });
  expect(batchStateOf(one, readMediaState({ nodes: [one] }).get('a')?.state)).toBe(state);
});

// The first two nodes span 1160 by 650, which at zoom 0.8 is 928 by 520 and fits into the view.
test('a canvas opens whole when that can be read, else at its first node', () => {
  const view = { width: 1200, height: 800 };
  const at = (x: number, y: number) =>
    node(`${x}/${y}`, 'aiImage', { position: { x, y }, style: { width: 260, height: 150 } });
  const small = openingViewport([at(0, 0), at(900, 500)], view);
  expect(small.zoom).toBeCloseTo(0.8);
  expect(900 * small.zoom + small.x + 260 * small.zoom).toBeLessThan(view.width);

  const plan = node('plan', 'aiText');
  // The far nodes make the whole unreadable, so the view starts at the node at 100/200, although
  // another stands before it in the list. Its corner lands 24 from the left and 32 from the top,
  // which gives x = 24 - 80 = -56. The text node at 0/0 is passed over.
  const { x, y, zoom } = openingViewport([plan, at(9000, 0), at(100, 200), at(0, 9000)], view);
  expect(zoom).toBe(0.8);
  expect([100 * zoom + x, 200 * zoom + y]).toEqual([24, 32]);

  // What was wished for by itself is looked for until it is there.
  const bell = (data: object) => node('bell', 'aiSfx', { position: { x: -400, y: 0 }, data });
  // Turns the viewport back into the canvas position that sits 24 from the left edge. With x = -56
  // and zoom 0.8 that is 80 / 0.8 = 100.
  const begin = (data: object) => {
    const sight = openingViewport([plan, at(9000, 0), at(100, 200), bell(data)], view);
    return (24 - sight.x) / sight.zoom;
  };
  expect([begin({ prompt: 'ding' }), begin({ resultAudioPath: 'a.mp3' })]).toEqual([-400, 100]);
});

// The room is 800 long. A node from 700 to 900 moves back by 100, flush with the end. One that
// starts at -50 moves to 32, and one too long to fit also has its start put at 32, so that its
// beginning is seen.
test.each([
  ['in sight', 100, 200, 0],
  ['cut off at the end', 700, 200, -100],
  ['begun before the edge', -50, 200, 82],
  ['longer than the room', 100, 2000, -68],
])('a node %s moves just so far', (_case, from, length, move) => {
  expect(pushInto(from, length, 800)).toBe(move);
});

// At a height of 600 the node is 160 high on screen and nothing moves. At 188 the zoom falls to
// 0.6, where the node takes 120, and its centre 570/700 stays at the same screen point, 466/260.
// At 100 the zoom stops at 0.45 rather than shrink further.
test('under a dock the canvas steps back around the chosen node until it fits, as long as it can be read', () => {
  const node = { x: 400, y: 600, width: 340, height: 200 };
  const from = { x: 10, y: -300, zoom: 0.8 };
  const under = (height: number) => stepBack(node, from, { width: 800, height });
  expect(under(600)).toEqual(from);
  const { x, y, zoom } = under(188);
  expect(zoom).toBeCloseTo(0.6);
  expect([570 * zoom + x, 700 * zoom + y]).toEqual(
    [570 * 0.8 + 10, 700 * 0.8 - 300].map((at) => expect.closeTo(at)),
  );
  expect(under(100).zoom).toBe(0.45);
});

/**
 * ALL shows the whole grid of the next test: 25 columns and 40 rows end at about 846 by 795 on
 * screen, inside the view.
 */
const [VIEW, ALL] = [
  { width: 1200, height: 800 },
  { x: 100, y: 0, zoom: 0.1 },
];

// From near, 25 of the 1000 nodes are in sight, and from elsewhere none, so most would appear at
// once. From nearly there 900 are in sight already, and one step is enough.
test.each([
  ['near', { x: 0, y: 0, zoom: 0.8 }, true],
  ['as far away, elsewhere', { x: 100, y: 2000, zoom: 0.1 }, true],
  ['nearly there', { x: 120, y: 10, zoom: 0.11 }, false],
])('nodes come into sight in slices, seen from %s', (_from, from, isSliced) => {
  const nodes = Array.from({ length: 1000 }, (_, at) => ({
    ...{ x: (at % 25) * 300, y: Math.floor(at / 25) * 200 },
    ...{ width: 260, height: 146 },
  }));
  // Repeats the sizes of the view and of the boxes as plain numbers, so they must change together
  // with VIEW and the grid.
  const seenAt = ({ x, y, zoom }: typeof from) =>
    nodes.filter((box) => {
      const [left, top] = [box.x * zoom + x, box.y * zoom + y];
      return left < 1200 && top < 800 && left + 260 * zoom > 0 && top + 146 * zoom > 0;
    });
  const steps = stepsTo(ALL, from, VIEW, nodes);
  expect(steps.length > 1).toBe(isSliced);
  // The last step must be the very object that was asked for, not a rounded copy.
  expect(steps.at(-1)).toBe(ALL);
  let seen = new Set(seenAt(from));
  for (const step of steps) {
    const now = seenAt(step);
    // Nodes seen in an earlier step don't count as new, so the limit of 500 holds for what a
    // single step brings in.
    expect(now.filter((node) => !seen.has(node)).length).toBeLessThan(nodes.length / 2);
    seen = new Set([...seen, ...now]);
  }
});
