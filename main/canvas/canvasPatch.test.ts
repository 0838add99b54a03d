/*
 * Checks how lists of operations change a canvas document and which errors they tell. Most tests
 * go through `patch`, which builds a fresh canvas for each call, so a refusal can be proved by
 * comparing the document with another fresh one. The cases cover the ways to write a path, places
 * that do not exist or must not be reached, the merging and ordering of shots, and conflicts of
 * ids.
 */
import { expect, test } from 'vitest';
import { applyCanvasPatchOperations, type CanvasPatchOperation } from './canvasPatch';

/**
 * The note is null on purpose: only undefined counts as missing, so "/meta/note" can be replaced
 * and removed.
 */
const makeCanvas = () => ({
  nodes: [
    {
      id: 'a',
      data: {
        prompt: 'sea',
        items: [{ text: 'x' }, 2],
        shots: [{ id: 'S01' }, { id: 'S02', dialogue: 'x' }],
      },
    },
    { id: '7', data: {} },
  ],
  edges: [{ id: 'e' }],
  meta: { note: null },
});
/**
 * Takes operations of any shape, as some tests send what the type forbids.
 */
const patch = (...operations: unknown[]) => {
  const document = makeCanvas();
  return { ...applyCanvasPatchOperations(document, operations as CanvasPatchOperation[]), document };
};

test.each([
  ['/nodes/a/data/prompt', 'tea'],
  ['nodes[a].data.items[0].text', 'tea'],
  ['nodes.0.data.prompt', 'tea'],
  ['/nodes/a/data/shots/S02/dialogue', 'tea'],
  ['/nodes/a', { id: 'a' }],
  ['/meta/note', 1],
])('%s is replaced', (path, value) => {
  const { applied, document } = patch({ op: 'replace', path, value });
  expect(applied).toBe(1);
  expect(document).not.toEqual(makeCanvas());
  // Works on a canvas of its own, so the replacement above does not affect it.
  expect(patch({ op: 'remove', path }).applied).toBe(1);
});

// With two nodes, index 2 is just past the end. Only a path that goes on below an unknown node id,
// or starts at "/data/", gets a hint. `__proto__` is not found because a path sees only what an
// object holds itself.
test.each([
  [
    'replace',
    'nodes[b].data.prompt',
    '/nodes/b/data/prompt (try updateNode with nodeId=b or /nodes/{index}/...)',
  ],
  [
    'replace',
    'data.prompt',
    '/data/prompt (canvas root is {nodes, edges}; use /nodes/{nodeId}/data/... or updateNode)',
  ],
  ['remove', '/nodes/b', '/nodes/b'],
  ['remove', '/nodes/2', '/nodes/2'],
  ['replace', '/__proto__/toString', '/__proto__/toString'],
])('%s of %s: there is no such place', (op, path, told) => {
  const { errors, document } = patch({ op, path, value: 1 });
  expect(errors).toEqual([`${op}: path not found: ${told}`]);
  expect(document).toEqual(makeCanvas());
});

// An empty path and "/" name no place; the unclosed bracket leaves a text without a leading slash,
// which has no segments either. Positions beyond the end of a list are refused, and the lists of
// nodes and edges can be neither removed nor replaced by something else.
test.each([
  ['add', '', 1],
  ['replace', '/', 1],
  ['add', '/nodes/1000000000', {}],
  ['add', '/edges/3', {}],
  ['add', '/nodes/a/data/__proto__', { isAdmin: true }],
  ['add', '/__proto__/isAdmin', true],
  ['add', '/nodes/constructor/prototype/isAdmin', true],
  ['add', 'nodes[a.data.prompt', 'x'],
  ['add', '/nodes/a/data/prompt', undefined],
  ['remove', '/nodes', undefined],
  ['replace', '/edges', 'none'],
])('%s of %s fails', (op, path, value) => {
  const { errors, document } = patch({ op, path, value });
  expect(errors).toEqual([expect.stringContaining(`${op}: failed: `)]);
  expect(document).toEqual(makeCanvas());
  // A write that slipped through to the shared prototype would show on any new object.
  expect(({} as { isAdmin?: boolean }).isAdmin).toBeUndefined();
});

test('shots that an update leaves out stay, and so does what it does not say of the others', () => {
  const update = (...shots: object[]) => {
    const { applied, errors, document } = patch({ op: 'updateNode', nodeId: 'a', data: { shots } });
    return [applied, errors.length, (document.nodes[0]!.data as { shots?: unknown }).shots];
  };
  const [s01, s02] = [{ id: 'S01' }, { id: 'S02', dialogue: 'x' }];
  // The list changes S02, so the missing S01 stays. The operation counts as applied, and the one
  // entry in `errors` is the note that S01 was kept.
  expect(update({ id: 'S02', duration: 2 }, { id: 'S03' })).toEqual([
    1,
    1,
    [s01, { ...s02, duration: 2 }, { id: 'S03' }],
  ]);
  // Nothing is missing here, so the order of the given list holds and there is no note.
  expect(update({ id: 'S02' }, { id: 'S09' }, { id: 'S01' })).toEqual([1, 0, [s02, { id: 'S09' }, s01]]);
  // S02 comes unchanged and alone: this is read as the deletion of S01.
  expect(update(s02)).toEqual([1, 0, [s02]]);
});

test('a node that goes takes its links with it', () => {
  // The second link runs from "7" to itself and must outlive the removal of "a".
  const [one, other] = [
    { id: 'e1', source: '7', target: 'a' },
    { id: 'e2', source: '7', target: '7' },
  ];
  const { document } = patch(
    { op: 'add', path: '/edges/-', value: one },
    { op: 'add', path: '/edges/-', value: other },
    { op: 'remove', path: '/nodes/a' },
  );
  expect(document).toMatchObject({ nodes: [{ id: '7' }], edges: [{ id: 'e' }, other] });
});

// Index 1 equals the length of the list and so means its end. An id or a smaller index puts the
// new link before the one it names.
test.each([
  ['edges/1', 1, [{ id: 'e' }, 1]],
  ['edges/-', 1, [{ id: 'e' }, 1]],
  ['edges/e', { id: 'd' }, [{ id: 'd' }, { id: 'e' }]],
  ['edges/0', { id: 'd' }, [{ id: 'd' }, { id: 'e' }]],
])('an addition at %s pushes nothing out', (path, value, edges) => {
  expect(patch({ op: 'add', path, value }).document.edges).toEqual(edges);
});

// "S09" is neither an index nor a known id, so there is nothing to insert before. The other two
// would give two shots the id "S02".
test.each([
  ['add', 'S09', { id: 'S03' }, 'the list has no "S09"'],
  ['add', 'S01', { id: 'S02' }, 'an element with the id "S02" already'],
  ['replace', 'S01', { id: 'S02' }, 'an element with the id "S02" already'],
])('%s at shot %s of %j is refused with its reason', (op, shot, value, reason) => {
  const { errors, document } = patch({ op, path: `/nodes/a/data/shots/${shot}`, value });
  expect(errors).toEqual([expect.stringContaining(reason)]);
  expect(document).toEqual(makeCanvas());
});

// The shots start as a, b, c, d with the numbers 1 to 4. A new shot with number 2 goes before b;
// when a takes number 3 it ends up third: b c a d. Without a number a new shot goes last.
test.each<[string, object[], string]>([
  ['a new one', [{ id: 'new', shotNumber: 2 }], 'a new b c d'],
  ['a new one without a number', [{ id: 'new' }], 'a b c d new'],
  [
    'a new one, and what it pushes on',
    [
      { id: 'new', shotNumber: 2 },
      { id: 'b', shotNumber: 3 },
    ],
    'a new b c d',
  ],
  [
    'two that change places',
    [
      { id: 'b', shotNumber: 3 },
      { id: 'c', shotNumber: 2 },
    ],
    'a c b d',
  ],
  ['one that moves on', [{ id: 'a', shotNumber: 3 }], 'b c a d'],
  ['one that is changed', [{ id: 'b', shotNumber: 2, dialogue: 'x' }], 'a b c d'],
])('a list with some of the shots puts %s where the numbers say', (_, shots, order) => {
  const all = ['a', 'b', 'c', 'd'].map((id, at) => ({ id, shotNumber: at + 1 }));
  const document = { nodes: [{ id: 'n', data: { shots: all } }], edges: [] };
  applyCanvasPatchOperations(document, [{ op: 'updateNode', nodeId: 'n', data: { shots } }]);
  expect(document.nodes[0]!.data.shots.map(({ id }) => id).join(' ')).toBe(order);
});

test('what fails is skipped, told, and stops nothing but later additions of nodes', () => {
  const { applied, errors, document } = patch(
    { op: 'updateNode', nodeId: 'a', data: { prompt: 'tea' } },
    { op: 'appendNodes', nodes: [{ id: 'b' }, { id: 'b' }, { id: 'a' }] },
    { op: 'updateNode', nodeId: 'gone', data: {} },
    { op: 'appendNodes', nodes: [{ id: 'c' }] },
    { op: 'updateNode', nodeId: '7', data: { label: 'x' } },
  );
  // Only the two updates of existing nodes count. The refused addition yields two errors, one for
  // "b", which it holds twice, and one for "a", which the canvas has already.
  expect(applied).toBe(2);
  expect(errors).toEqual([
    'appendNodes: nodeId conflict: b',
    'appendNodes: nodeId conflict: a',
    'updateNode: nodeId not found: gone',
    'appendNodes: skipped, because an earlier appendNodes was refused',
  ]);
  // The lengths must match as well, so this also shows that neither "b" nor "c" was added.
  expect(document.nodes).toMatchObject([
    { data: { prompt: 'tea', items: [{}, 2] } },
    { data: { label: 'x' } },
  ]);
});
