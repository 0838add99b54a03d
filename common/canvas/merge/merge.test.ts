/*
 * Checks how the canvas of a window is merged with a file that others have written to, given the
 * base that the window last saw. Fixed cases come first, each with a base, the window's state, the
 * file's state and the part of the result that matters. Then a simulation with seeded random steps
 * lets a window, an agent and finished jobs write in turn while requests are still open, and
 * compares the window and the file with a record of what was written last.
 */
import { expect, test } from 'vitest';
import {
  type Canvas,
  createCanvasEdge,
  estimateNodeWidth,
  mergeCanvasTexts,
  mergeOpenCanvases,
  patchData,
  readOpenCanvas,
  refitExpandedGroups,
  serializeCanvasDocument,
  toggleGroupCollapse,
  withoutLooseEdges,
} from '..';

const textOf = ({ nodes, edges }: Canvas) => serializeCanvasDocument(nodes, edges);
/**
 * Goes through the real reader, so the fixtures have the form of a loaded canvas.
 */
const canvasOf = (nodes: object[], edges: object[] = []) => readOpenCanvas(JSON.stringify({ nodes, edges }));
const image = (id: string, data: object = {}, more: object = {}) => ({ id, type: 'aiImage', data, ...more });
const at = (x: number, y = 0) => ({ position: { x, y } });

const board = (shots: object[]) => ({ id: 'board', type: 'storyboard', data: { shots } });
const group = (x: number) => ({ id: 'g', type: 'nodeGroup', data: {}, ...at(x) });
/**
 * The place counts from the group's corner: x 500 in the group at 100 is seen at 600.
 */
const inGroup = (x: number) => ({ parentId: 'g', ...at(x, 60) });

// Columns are base, mine, theirs and the expected part. In the row on shots only theirs reordered,
// so 2, 1 leads; shot 3 followed 2 in mine and does so again, which gives 2, 3, 1.
test.each<[string, Canvas, Canvas, Canvas, unknown]>([
  [
    'fields of one node by key, a position as one value',
    canvasOf([image('a', { prompt: 'old', size: '1x1' }, at(0, 0))]),
    canvasOf([image('a', { prompt: 'mine', size: '1x1' }, at(5, 0))]),
    canvasOf([image('a', { prompt: 'theirs', size: '2x2' }, at(0, 5))]),
    { nodes: [{ data: { prompt: 'mine', size: '2x2' }, position: { x: 5, y: 0 } }] },
  ],
  [
    'shots by id, in the order that was changed',
    canvasOf([board([{ id: '1' }, { id: '2' }])]),
    canvasOf([board([{ id: '1', scene: 'mine' }, { id: '2' }, { id: '3' }])]),
    canvasOf([board([{ id: '2', scene: 'theirs' }, { id: '1' }])]),
    {
      nodes: [{ data: { shots: [{ id: '2', scene: 'theirs' }, { id: '3' }, { id: '1', scene: 'mine' }] } }],
    },
  ],
  [
    'a node deleted here is gone, one edited here stays with its links though an agent deleted it',
    canvasOf([image('a'), image('b'), image('c'), image('d')], [createCanvasEdge('a', 'b')]),
    canvasOf([image('a'), image('b', { prompt: 'mine' }), image('d')], [createCanvasEdge('a', 'b')]),
    canvasOf([image('a'), image('c', { prompt: 'theirs' })]),
    { nodes: [{ id: 'a' }, { id: 'b' }], edges: [{ source: 'a', target: 'b' }] },
  ],
  [
    'links without ends go',
    canvasOf([image('a'), image('b')]),
    canvasOf([image('a')]),
    canvasOf([image('a'), image('b')], [createCanvasEdge('a', 'b')]),
    { nodes: [{ id: 'a' }], edges: [] },
  ],
  [
    'a job that ended in the file has ended, with all that it says',
    canvasOf([image('a', { status: 'generating', prompt: 'old', errorMessage: 'earlier' })]),
    canvasOf([image('a', { status: 'idle', prompt: 'mine', errorMessage: 'mine' })]),
    canvasOf([image('a', { status: 'done', prompt: 'old', resultImageUrl: 'asset://p/new.png' })]),
    { nodes: [{ data: { status: 'done', prompt: 'mine', resultImageUrl: 'asset://p/new.png' } }] },
  ],
  [
    'a member moved here stays where it was seen when an agent dissolves its group',
    canvasOf([group(100), image('a', {}, inGroup(24)), image('b', {}, inGroup(400))]),
    canvasOf([group(100), image('a', {}, inGroup(24)), image('b', {}, inGroup(500))]),
    canvasOf([image('a', {}, at(124, 24)), image('b', {}, at(500, 24))]),
    {
      nodes: [
        { id: 'a', position: { x: 124, y: 24 } },
        { id: 'b', position: { x: 600, y: 24 } },
      ],
    },
  ],
])('%s', (_, base, mine, theirs, expected) => {
  // Merges texts as a save does, so writing and reading back are tested along with the merge.
  const merged = readOpenCanvas(mergeCanvasTexts(textOf(base), textOf(mine), textOf(theirs)));
  // Further fields may be there, but lists must have the same length, so a node that should be
  // gone fails the row.
  expect(merged).toMatchObject(expected as object);
});

test('what nobody else changed stays the same object', () => {
  const base = canvasOf([image('a'), image('b'), group(0), image('c', {}, inGroup(24))]);
  // Only the measured size differs from the base. The merge does not compare it, so it must not
  // count as an edit, nor get lost.
  const open: Canvas = {
    ...base,
    nodes: base.nodes.map((node) => ({ ...node, measured: { width: 9, height: 9 } })),
  };
  expect(mergeOpenCanvases(base, open, readOpenCanvas(textOf(base)))).toEqual(open);
  const theirs = canvasOf([
    image('a'),
    image('b', { prompt: 'theirs' }),
    group(0),
    image('c', {}, inGroup(24)),
  ]);
  const merged = mergeOpenCanvases(base, open, theirs).nodes;
  // Compares by identity: a node that was rebuilt with equal content would show up here as well.
  const changed = merged.filter((node) => !open.nodes.includes(node));
  expect(changed).toMatchObject([{ id: 'b', data: { prompt: 'theirs' }, measured: { width: 9 } }]);
});

test('a group that an agent collapses is small at once, and its members are hidden', () => {
  const members = [image('a', {}, inGroup(24)), image('b', {}, inGroup(400))];
  const base = canvasOf([group(0), ...members]);
  const open = { ...base, nodes: refitExpandedGroups(base.nodes) };
  const theirs = { ...base, nodes: toggleGroupCollapse(base.nodes, 'g') };
  // The group's style comes from theirs here, because its folding changed; otherwise the style of
  // an open frame is the window's own affair.
  const merged = mergeOpenCanvases(base, open, theirs);
  expect(merged.nodes.map(estimateNodeWidth)[0]).toBe(240);
  expect(merged.nodes.map(({ hidden }) => hidden)).toEqual([undefined, true, true]);
  // The same way back: the collapsed canvas is now the base, and the file holds the open group.
  const back = mergeOpenCanvases(theirs, merged, base);
  expect(back.nodes.some(({ hidden }) => hidden)).toBe(false);
  expect(estimateNodeWidth(back.nodes[0]!)).toBeGreaterThan(240);
});

test('a file that other programs know more about, and one that is no canvas', () => {
  const mine = textOf(canvasOf([image('a')]));
  const file = JSON.stringify({ ...JSON.parse(mine), viewport: { zoom: 2 } });
  // The file equals the base, so nodes and links come from mine and the viewport is carried over
  // from the file.
  expect(JSON.parse(mergeCanvasTexts(file, mine, file))).toMatchObject({ viewport: { zoom: 2 } });
  // A broken file is overwritten with the window's text, and a missing one is written as it is.
  expect(mergeCanvasTexts(mine, mine, '{"nodes": [')).toBe(mine);
  expect(mergeCanvasTexts(undefined, mine, undefined)).toBe(mine);
});

/** The same sequence at each run. */
function randomNumbers(seed: number) {
  let state = seed;
  return (below: number) => {
    // The unsigned shift keeps the state from 0 to below 2 ** 32, so the result lies below the
    // limit. Seed 1 gives 1015568748, about 0.236 of the range, and 2 when asked for a number
    // below 10.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
}

/**
 * A window, an agent and jobs at one canvas. Each writes fields of its own, so at the end all of them must hold what
 * was written last; the window's requests take their time, one after the other.
 */
function play(seed: number) {
  const random = randomNumbers(seed);
  const start = canvasOf([image('n0'), image('n1'), image('n2')], [createCanvasEdge('n0', 'n1')]);
  // What was last written to each node, by id. A node that the window deletes leaves the map, and
  // must be gone at the end.
  const expected = new Map(start.nodes.map(({ id }) => [id, {} as Record<string, unknown>]));
  let file = textOf(start);
  // The base is the file's text as the window last knew it, and changes only with an answer or a
  // push.
  let [open, base] = [start, file];
  // One request at a time. Its reply stays undefined until the file has been asked.
  let underWay: { ask: () => string; answer: (text: string) => void; reply?: string } | undefined;
  let count = 0;

  // Gives undefined for an empty list, which is why the steps check for a node.
  const one = <Item>(items: Item[]) => items[random(items.length)];
  const change = (canvas: Canvas, id: string, patch: Record<string, unknown>): Canvas => ({
    ...canvas,
    nodes: canvas.nodes.map((node) => (node.id === id ? patchData(node, patch) : node)),
  });
  // For a node that the window has deleted this writes into a throwaway object, so a late agent or
  // job does not bring it back.
  const note = (id: string, fields: Record<string, unknown>) => Object.assign(expected.get(id) ?? {}, fields);
  const add = (canvas: Canvas, by: string): Canvas => {
    // The count is shared by all writers, so ids, prompts, labels and results never repeat.
    count += 1;
    const id = `${by}${count}`;
    expected.set(id, {});
    const parent = one(canvas.nodes);
    const edges = parent ? [...canvas.edges, createCanvasEdge(parent.id, id)] : canvas.edges;
    return { nodes: [...canvas.nodes, ...canvasOf([image(id)]).nodes], edges };
  };
  const save = () => {
    // Taken when the request starts. What is typed until the answer comes is not in the sent text,
    // so it counts as new when the answer is merged against that text.
    const [known, sent] = [base, textOf(open)];
    underWay = {
      ask: () => {
        file = mergeCanvasTexts(known, sent, file);
        return file;
      },
      answer: (text) => {
        open = mergeOpenCanvases(readOpenCanvas(sent), open, readOpenCanvas(text));
        base = text;
      },
    };
  };
  const read = () => {
    underWay = {
      ask: () => file,
      answer: (text) => {
        // A read sends nothing, so it merges against the base at the time of the answer, including
        // results pushed meanwhile.
        open = mergeOpenCanvases(readOpenCanvas(base), open, readOpenCanvas(text));
        base = text;
      },
    };
  };
  const proceed = () => {
    if (!underWay) return;
    // Asking and answering are two calls, so other steps can fall between them, when the file has
    // been read but the window does not know it yet.
    if (underWay.reply === undefined) {
      underWay.reply = underWay.ask();
      return;
    }
    const { answer, reply } = underWay;
    underWay = undefined;
    answer(reply);
  };
  // One of these nine is drawn each time. While a request is under way the last three all move it
  // on, so requests do not pile up.
  const steps = [
    () => {
      const node = one(open.nodes);
      if (!node) return;
      count += 1;
      const prompt = `typed ${count}`;
      open = change(open, node.id, { prompt });
      note(node.id, { prompt });
    },
    () => {
      open = add(open, 'w');
    },
    () => {
      const node = one(open.nodes);
      // The window deletes no node when it has fewer than three, so other steps keep something to
      // work on.
      if (!node || open.nodes.length < 3) return;
      const nodes = open.nodes.filter((other) => other !== node);
      open = { nodes, edges: withoutLooseEdges(nodes, open.edges) };
      expected.delete(node.id);
    },
    () => {
      const canvas = readOpenCanvas(file);
      const node = one(canvas.nodes);
      if (!node) return;
      count += 1;
      const label = `agent ${count}`;
      file = textOf(change(canvas, node.id, { label }));
      note(node.id, { label });
    },
    () => {
      file = textOf(add(readOpenCanvas(file), 'a'));
    },
    () => {
      const canvas = readOpenCanvas(file);
      const node = one(canvas.nodes);
      if (!node) return;
      count += 1;
      const result = { status: 'done', resultImageUrl: `asset://p/${count}.png` };
      file = textOf(change(canvas, node.id, result));
      // The push arrives at once, before or after the file is read.
      open = change(open, node.id, result);
      // The base gets the result too, so it counts as known from the file and not as a change made
      // in the window.
      base = textOf(change(readOpenCanvas(base), node.id, result));
      note(node.id, result);
    },
    () => (underWay ? proceed() : save()),
    () => (underWay ? proceed() : read()),
    proceed,
  ];
  for (let step = 0; step < 40; step += 1) one(steps)?.();
  const settle = () => {
    while (underWay) proceed();
  };
  // Finishes the open request first, since a new one would take its place and its answer would be
  // lost. The save then brings the window's last changes into the file, and the read brings back
  // what the file holds.
  settle();
  for (const ask of [save, read]) {
    ask();
    settle();
  }
  return { open, file: readOpenCanvas(file), expected };
}

test('nobody loses a change, whatever happens at the same time', () => {
  // The seeds are fixed and named in each message, so a failing run can be played again alone.
  for (let seed = 1; seed <= 150; seed += 1) {
    const { open, file, expected } = play(seed);
    const held = Object.fromEntries(open.nodes.map(({ id, data }) => [id, data]));
    expect(held, `seed ${seed}`).toMatchObject(Object.fromEntries(expected));
    // The ids must match exactly: no node is lost, and no deleted one has returned.
    expect(Object.keys(held).sort(), `seed ${seed}`).toEqual([...expected.keys()].sort());
    // Comparing texts also covers the links and the order of nodes.
    expect(textOf(open), `seed ${seed}`).toBe(textOf(file));
  }
});
