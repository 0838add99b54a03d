/*
 * Exercises groups from creation to undo: fitting, collapsing, joining, leaving, hit testing, and
 * deleting nodes and taking that back. Nearly all checks compare places, because the main rule is
 * that members keep their spot on the canvas whatever happens to the frame. The nodes have fixed
 * measured sizes, so the expected numbers can be worked out by hand. The fixtures are shared
 * between tests, which relies on the group functions returning new lists instead of changing their
 * input.
 */
import { expect, test } from 'vitest';
import {
  addNodesToGroup,
  type CanvasNode,
  createGroup,
  deleteNodes,
  findGroupAtPoint,
  refitExpandedGroups,
  removeNodeFromGroup,
  takeBack,
  toggleGroupCollapse,
  ungroupGroup,
} from '..';

const node = (id: string, x: number, y = 100): CanvasNode => ({
  id,
  type: 'aiText',
  position: { x, y },
  data: {},
  measured: { width: 280, height: 120 },
});
/**
 * Keyed by id, so the order of the nodes does not matter. The default lets the result of
 * `createGroup`, which may be `undefined`, be passed directly.
 */
const places = (nodes: CanvasNode[] = []) =>
  Object.fromEntries(nodes.map(({ id, position: { x, y } }) => [id, [x, y]]));
const three = [node('a', 100), node('b', 500), node('c', 900)];
/**
 * Fitted once, so that the tests start from a group at rest.
 */
const grouped = refitExpandedGroups(createGroup(three, ['a', 'b'], 'g')!);

test('a group lies around its members and gives them back where they were', () => {
  const group = createGroup(three, ['a', 'b'], 'g');
  expect(group?.[0]).toMatchObject({ data: { label: '分组 1', childCount: 2 }, width: 728, height: 204 });
  // The corner (100, 100) less the content origin (24, 60) puts the group at (76, 40). Members
  // then lie at y 100 - 40 + 36 = 96.
  expect(places(group)).toEqual({ g: [76, 40], a: [24, 96], b: [424, 96], c: [900, 100] });
  // The fit moves the group down by 36 and its members up by 36, to the content origin.
  expect(places(grouped)).toEqual({ g: [76, 76], a: [24, 60], b: [424, 60], c: [900, 100] });
  expect(places(ungroupGroup(grouped, 'g'))).toEqual(places(three));
  // The very same list comes back when there is nothing to move, so callers can tell by reference
  // that nothing changed.
  expect(refitExpandedGroups(grouped)).toBe(grouped);
  // Refused in turn: a single node, a group among the nodes, and a node that already has a group.
  for (const ids of [['a'], ['g', 'c'], ['a', 'c']]) expect(createGroup(grouped, ids, 'h')).toBeUndefined();
});

test('a node joins below the others and opens a collapsed group', () => {
  const collapsed = toggleGroupCollapse(grouped, 'g');
  expect(collapsed[0]).toMatchObject({ width: 240, height: 160, data: { collapsed: true } });
  expect(collapsed.filter(({ hidden }) => hidden).map(({ id }) => id)).toEqual(['a', 'b']);
  expect(toggleGroupCollapse(collapsed, 'g')).toEqual(grouped);
  const joined = addNodesToGroup(collapsed, 'g', ['c']);
  expect(joined[0]?.data).toMatchObject({ collapsed: false, childCount: 3 });
  // The lowest member ends at 60 + 120 = 180, and the gap of 16 gives 196.
  expect(places(joined).c).toEqual([24, 196]);
  expect(joined.some(({ hidden }) => hidden)).toBe(false);
});

test('a group of one dissolves', () => {
  // The frame first closes around `b`, moving to x 476, and then dissolves; `b` still returns to x
  // 500.
  expect(places(removeNodeFromGroup(grouped, 'g', 'a'))).toEqual(places(three));
});

test('the smallest group under a point, edges included', () => {
  const frame = (id: string, x: number, width: number): CanvasNode => ({
    ...node(id, x, 0),
    type: 'nodeGroup',
    measured: { width, height: 100 },
  });
  const frames = [frame('large', 0, 500), frame('small', 100, 200)];
  // Where both frames cover the point, the smaller wins. The y of 100 lies on the bottom edge of
  // both, so that edge is tested too.
  expect([99, 100, 300, 500, 501].map((x) => findGroupAtPoint(frames, { x, y: 100 }))).toEqual([
    'large',
    'small',
    'small',
    'large',
    undefined,
  ]);
});

test.each([
  ['a member, whose group dissolves', ['a']],
  ['a group with all that is in it', ['g']],
])('undo puts back %s, and keeps what has come since', (_, ids) => {
  // This link must go in both cases, since its source `a` is deleted either directly or along with
  // its group.
  const edges = [{ id: 'e', source: 'a', target: 'c' }];
  const before = { nodes: grouped, edges };
  const { canvas } = deleteNodes(before, ids);
  expect(canvas.edges).toEqual([]);
  expect(canvas.nodes.some(({ type }) => type === 'nodeGroup')).toBe(false);
  // Stands for work done after the deletion: `c` is edited, and `d` is added below. Undo must keep
  // both.
  const changed = canvas.nodes.map((other) =>
    other.id === 'c' ? { ...other, data: { prompt: 'new' } } : other,
  );
  const restored = takeBack({ before, after: canvas }, { ...canvas, nodes: [...changed, node('d', 0)] });
  expect(restored.edges).toEqual(edges);
  expect(places(restored.nodes)).toEqual({ ...places(grouped), d: [0, 100] });
  expect(restored.nodes.find(({ id }) => id === 'c')?.data).toEqual({ prompt: 'new' });
  expect(restored.nodes[0]?.data.childCount).toBe(2);
});

test('a member returns to its place on the canvas, though the frame has shrunk since', () => {
  const before = { nodes: refitExpandedGroups(createGroup(three, ['a', 'b', 'c'], 'g')!), edges: [] };
  const { canvas: after } = deleteNodes(before, ['a']);
  const now = { nodes: refitExpandedGroups(after.nodes), edges: [] };
  // Makes sure that the frame really moved; otherwise the next check would prove nothing.
  expect(places(now.nodes).g).not.toEqual(places(before.nodes).g);
  // Without `a` the group starts 400 further right. Undo has to allow for that, so that all places
  // match the earlier ones again.
  expect(places(takeBack({ before, after }, now).nodes)).toEqual(places(before.nodes));
  // A group does not outlive its last member.
  expect(deleteNodes(before, ['a', 'b', 'c']).canvas.nodes).toEqual([]);
});
