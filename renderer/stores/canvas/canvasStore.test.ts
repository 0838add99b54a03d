// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ipcFail, ipcOk } from '../../../bridge';
import { createCanvasEdge, patchData, readOpenCanvas, serializeCanvasDocument } from '../../../common/canvas';
import { applyCanvasLayout } from '../../../common/canvas/layout';
import type { ProjectRecord } from '../../../common/project';
import type { MediaTaskItem } from '../../../common/tasks';
import { installTestBridge } from '../../installTestBridge';
import { useToastStore } from '../../widgets';
import { useChatSessionStore } from '../chat/useChatSessionStore';
import { startAssetGeneration } from '../pipeline/startAssetGeneration';
import { usePipelineStore } from '../pipeline/usePipelineStore';
import { useProjectStore } from '../projects/useProjectStore';
import { useSettingsStore } from '../settings/useSettingsStore';
import { inTurn } from './CanvasFile';
import type { LayoutQuestion } from './findPlaces';
import { useCanvasStore } from './useCanvasStore';

// There are no workers here.
vi.mock('./findPlaces', () => ({
  // Does the layout in this thread, but still answers with a promise, as the callers expect.
  findPlaces: async ({ layout, nodes, edges }: LayoutQuestion) => applyCanvasLayout(layout, nodes, edges),
}));

/**
 * Asks for the state anew at each call: a state kept in a variable would go on showing the nodes
 * from before the last change.
 */
const canvas = () => useCanvasStore.getState();
const dataOf = (nodeId: string) => canvas().nodes.find(({ id }) => id === nodeId)?.data;
/**
 * `data` is laid over the default prompt and model, `more` over the node itself, for example its
 * position.
 */
const image = (id: string, data: object = {}, more: object = {}) => ({
  id,
  type: 'aiImage',
  data: { prompt: 'sea', model: 'm', ...data },
  ...more,
});

/** The text in the only file there is. */
let file: string;
let bridge: ReturnType<typeof installTestBridge>;
/**
 * Changes the file behind the back of the store, as another program would. The store learns of it
 * only through a load, a refresh or a watcher event.
 */
const write = (nodes: object[], edges: object[] = []) => {
  file = JSON.stringify({ nodes, edges });
};
/**
 * Reads the file the way the store does, so that both sides of a comparison have gone through the
 * same reader.
 */
const storedNodes = () => readOpenCanvas(file).nodes;
const saves = () => bridge.asked.filter(([channel]) => channel === 'file:save');

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  write([image('a'), image('b')]);
  // Made anew for each test, since several of them count the requests in `asked`. A save lands in
  // `file` and the next read finds it there, whatever the project. The answer repeats the text
  // that was sent, which `CanvasFile.save` takes to mean that nobody else has written.
  bridge = installTestBridge({
    'file:exists': () => ipcOk({ exists: true }),
    'file:open': () => ipcOk({ path: '', content: file }),
    'file:save': ({ content = '' }) => {
      file = content;
      return ipcOk({ path: '', content });
    },
    'mediaTask:getQueue': { success: true, tasks: [] },
    'image:generate': { success: true, taskId: 't' },
  });
});
afterEach(async () => {
  // Real timers come first: a save passes through a `setTimeout`, which fake ones would not fire
  // by themselves, and the turn awaited below might then never come.
  vi.useRealTimers();
  canvas().resetCanvas();
  // Else the next test would go on with what is not in the file yet.
  await inTurn(async () => undefined);
});

test('a canvas that cannot be read is never written over, and can be tried again', async () => {
  file = '{"nodes": [';
  await canvas().loadCanvas('p');
  expect(canvas()).toMatchObject({ loading: false, loadedProjectId: null, nodes: [] });
  expect(canvas().error).toBeTruthy();
  // No canvas is open after the failed load, so this node has nowhere to go. If it were saved, it
  // would replace a text that somebody may still repair by hand.
  canvas().addNode({ kind: 'aiText' });
  expect(await canvas().saveCanvas()).toBe(false);
  expect(saves()).toEqual([]);
  write([image('a')]);
  // `loadedProjectId` is null at this point, yet the second try has to know that `p` was wanted.
  await canvas().refreshCanvas();
  expect(canvas()).toMatchObject({ error: null, loadedProjectId: 'p' });
  expect(dataOf('a')).toBeDefined();

  // The same failure again, but here the news that the file has changed leads to the second try,
  // without anybody asking for it.
  file = '{"nodes": [';
  await canvas().loadCanvas('q');
  write([image('repaired')]);
  bridge.send('file:watcher:changed', { projectId: 'q', scopes: ['canvas'] });
  await vi.waitFor(() => expect(canvas()).toMatchObject({ error: null, nodes: [{ id: 'repaired' }] }));
});

test('of two loads the last one counts', async () => {
  let answerFirst = () => {};
  // The function given to a promise runs at once, so `answerFirst` is the real `resolve` before
  // anyone can call it. Other tests below hold back an answer in the same way.
  const first = new Promise<void>((resolve) => {
    answerFirst = resolve;
  });
  bridge.answer({
    'file:open': async ({ projectId }) => {
      if (projectId === 'slow') await first;
      return ipcOk({ path: '', content: JSON.stringify({ nodes: [image(`of ${projectId}`)], edges: [] }) });
    },
  });
  const loads = [canvas().loadCanvas('slow'), canvas().loadCanvas('quick')];
  // Let go before either load is awaited, so that the test cannot hang on the order in which the
  // two are read. What counts is that the canvas asked for last is the one shown.
  answerFirst();
  await Promise.all(loads);
  expect(canvas()).toMatchObject({ loadedProjectId: 'quick', nodes: [{ id: 'of quick' }] });
});

test('edits are saved by themselves, and a save that fails is tried again', async () => {
  await canvas().loadCanvas('p');
  // Only after the load, which runs on real time. Edits are saved two seconds after the last one,
  // so each step of 2500 ms covers that wait and the short `setTimeout` inside the save.
  vi.useFakeTimers();
  bridge.answer({ 'file:save': ipcFail('disk full') });
  canvas().patchNodeData('a', { prompt: 'typed' });
  await vi.advanceTimersByTimeAsync(2500);
  canvas().clearSaveStatus();
  // `clearSaveStatus` was called just before, but an error outlasts it, and the edit still counts
  // as unsaved.
  expect(canvas()).toMatchObject({
    saveStatus: 'error',
    saveError: 'disk full',
    isDirty: true,
    saving: false,
  });
  // The failed save was the first, so the second is the one that succeeds. Only during that one is
  // `b` changed: if every save brought a new edit, the canvas would never stop being dirty.
  bridge.answer({
    'file:save': ({ content = '' }) => {
      file = content;
      // Typed while the save was on its way.
      if (saves().length === 2) canvas().patchNodeData('b', { prompt: 'later' });
      return ipcOk({ path: '', content });
    },
  });
  await vi.advanceTimersByTimeAsync(2500);
  // Saved and dirty at once: the status speaks of the save that has ended, `isDirty` of the edit
  // to `b` that came too late for it.
  expect(canvas()).toMatchObject({ saveStatus: 'saved', saveError: null, isDirty: true });
  await vi.advanceTimersByTimeAsync(2500);
  expect(canvas().isDirty).toBe(false);
  expect(storedNodes().map(({ data }) => data.prompt)).toEqual(['typed', 'later']);
});

test.each<
  ['zeravuraru:lint' | 'workflow:startVideoProductionGenerate' | 'chat:enqueueOrchestratorRun', () => unknown]
>([
  ['zeravuraru:lint', () => usePipelineStore.getState().lintZeravuraruProject('p')],
  ['workflow:startVideoProductionGenerate', () => startAssetGeneration({ scope: 'single', projectId: 'p' })],
  ['chat:enqueueOrchestratorRun', () => useChatSessionStore.getState().sendOrchestratorMessage()],
])('at a press, %s finds what was typed last', async (channel, press) => {
  await canvas().loadCanvas('p');
  useProjectStore.setState({ activeProject: { id: 'p' } as ProjectRecord });
  useChatSessionStore.setState({ projectId: 'p', draftInput: 'Go on' });
  // The timed save is two seconds away and no test waits for it here. So the words can be in the
  // file only if the press has had them written first.
  canvas().patchNodeData('a', { prompt: 'typed last' });
  let found = '';
  // Keeps the file as it was at the moment the request arrived; a save that comes after it would
  // not show. The refusal stops the press from going any further.
  const answer = () => {
    found = file;
    return ipcFail('enough');
  };
  bridge.answer({ [channel]: answer });
  // A press may answer with no promise at all, and the refusal may reject it; neither matters
  // here. If the channel is never asked, `found` stays empty and the test fails.
  await Promise.resolve(press()).catch(() => undefined);
  expect(found).toContain('typed last');
});

test('a page that ends sends what it holds at once, on top of the save that is under way', async () => {
  await canvas().loadCanvas('p');
  let answer = () => {};
  const slow = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // The answer carries no content, which `save` reads as "written just as sent".
  bridge.answer({ 'file:save': () => slow.then(() => ipcOk({ path: '' })) });
  canvas().patchNodeData('a', { prompt: 'first' });
  void canvas().saveCanvas();
  // The request is out only after the pause inside `save`. From then on `underWay` holds its text,
  // and the last words can build on it.
  await vi.waitFor(() => expect(saves()).toHaveLength(1));
  canvas().patchNodeData('a', { prompt: 'last' });
  dispatchEvent(new Event('pagehide'));
  const [first, last] = saves().map(([, payload]) => payload as { base: string; content: string });
  // With the older text as its base, the second request would claim the first edit as its own
  // change. Based on the first request, it carries only the step from "first" to "last".
  expect(last?.base).toBe(first?.content);
  expect(readOpenCanvas(last!.content).nodes[0]?.data.prompt).toBe('last');
  // It is told again as it goes, with hardly any time left.
  dispatchEvent(new Event('pagehide'));
  // The second event finds the same text in `lastWords`, so `saveLast` returns without sending.
  expect(saves()).toHaveLength(2);
  // The held save has to end, or it would keep the turn that `afterEach` waits for.
  answer();
});

test('a page that was asked to go and stays goes on from what it said, also back to the old words', async () => {
  await canvas().loadCanvas('p');
  const before = file;
  canvas().patchNodeData('a', { prompt: 'typed' });
  dispatchEvent(new Event('pagehide'));
  // The page stays alive, so the answer to its last words still arrives, and `know` makes "typed"
  // the text that the next save is based on.
  await vi.waitFor(() => expect(storedNodes()[0]?.data.prompt).toBe('typed'));
  // "sea" is what the file said at first. If the base were still that old text, base and content
  // would be equal, the save would seem to change nothing, and "typed" would stay in the file.
  canvas().patchNodeData('a', { prompt: 'sea' });
  await canvas().saveCanvas();
  expect(storedNodes()).toEqual(readOpenCanvas(before).nodes);
});

test('who types steadily is saved every few seconds, and after a failure not at each letter', async () => {
  await canvas().loadCanvas('p');
  vi.useFakeTimers();
  const typeFor = async (seconds: number) => {
    // The pause of 1.25 s is shorter than the two seconds that a save waits for. A timer that
    // merely started again with each edit would never fire in these 16 steps of a 20 s run.
    for (let time = 0; time < seconds; time += 1.25) {
      canvas().patchNodeData('a', { prompt: `typed for ${time} s` });
      await vi.advanceTimersByTimeAsync(1250);
    }
  };
  await typeFor(20);
  expect(saves().length).toBeGreaterThan(2);
  // The ten seconds that follow leave time for a save to fail. Typing for another twenty must then
  // add no request, or a full disk would be asked again at each letter.
  bridge.answer({ 'file:save': ipcFail('disk full') });
  await typeFor(10);
  const failed = saves().length;
  await typeFor(20);
  expect(saves()).toHaveLength(failed);
});

test('undoing a deletion brings back what it took, and leaves what came since', async () => {
  write([image('a'), image('b'), image('c')], [createCanvasEdge('a', 'b')]);
  await canvas().loadCanvas('p');
  // Chosen before it is deleted, so that the test can see the node come back as the selected one.
  canvas().choose(['b']);
  canvas().deleteNodes(['b']);
  expect(canvas()).toMatchObject({ canUndo: true, selectedNodeId: null, edges: [] });
  canvas().patchNodeData('c', { prompt: 'typed since' });
  // The answer counts the nodes that are back: `b` is one. The link that went with it returns too
  // but is not counted, and the later call finds nothing more to undo.
  expect(canvas().undo()).toBe(1);
  expect(canvas()).toMatchObject({
    canUndo: false,
    selectedNodeId: 'b',
    edges: [{ source: 'a', target: 'b' }],
  });
  expect(dataOf('c')).toMatchObject({ prompt: 'typed since' });
  expect(canvas().undo()).toBe(0);
});

/**
 * The address holds the id, so an expected list tells which node each picture came from.
 */
const made = (id: string) => image(id, { resultImageUrl: `asset://p/images/${id}.png` });
const filmOf = (...urls: string[]) => ({ id: 'film', type: 'aiVideo', data: { sourceImageUrls: urls } });

test('a film has the pictures of its links, and keeps those that were chosen', async () => {
  const own = 'asset://p/images/own.png';
  write([made('a'), made('b'), filmOf()], [createCanvasEdge('a', 'film')]);
  await canvas().loadCanvas('p');
  const pictures = () => dataOf('film')?.sourceImageUrls;
  // Takes the links that are there at the time of the call, so it also cuts the one that is made
  // further down.
  const cut = () => canvas().applyEdgeChanges(canvas().edges.map(({ id }) => ({ id, type: 'remove' })));
  expect(pictures()).toEqual(['asset://p/images/a.png']);
  cut();
  expect(pictures()).toEqual([]);
  canvas().connectNodes({ source: 'b', target: 'film' });
  expect(pictures()).toEqual(['asset://p/images/b.png']);
  // One picture is the user's own, the other is brought by the link from `b`. From here on the two
  // must be told apart.
  canvas().patchNodeData('film', { sourceImageUrls: [own, 'asset://p/images/b.png'] });
  // As long as it is linked, it is the picture that its source shows.
  canvas().patchNodeData('b', { resultImageUrl: 'asset://p/images/c.png' });
  // The linked picture is exchanged in its place, the second, and the user's own before it is not
  // touched.
  expect(pictures()).toEqual([own, 'asset://p/images/c.png']);
  canvas().patchNodeData('b', { resultImageUrl: 'asset://p/images/b.png' });
  cut();
  expect(pictures()).toEqual([own]);
  // Only the link has to come back: the picture of `b` follows from it and takes its place after
  // the user's own.
  canvas().undo();
  expect(pictures()).toEqual([own, 'asset://p/images/b.png']);
});

test('what is chosen has one home: an open panel follows, whoever chooses, deletes or links', async () => {
  write([image('a'), image('b')], [createCanvasEdge('a', 'b')]);
  await canvas().loadCanvas('p');
  const mode = () => useProjectStore.getState().rightPanelMode;
  const [link] = canvas().edges;
  useProjectStore.getState().setRightPanelMode('chat');
  canvas().choose(['a']);
  // Without `opensPanel` the chat keeps its place, though the node is chosen all the same.
  expect([canvas().selectedNodeId, mode()]).toEqual(['a', 'chat']);
  canvas().choose(['b'], { opensPanel: true });
  expect([canvas().selectedNodeId, mode()]).toEqual(['b', 'node-properties']);
  // As the graph widget tells that a second one was chosen.
  canvas().applyNodeChanges([{ type: 'select', id: 'a', selected: true }]);
  // `b` was chosen already, so two are marked now. With two there is no single node to show, hence
  // null and the tree.
  expect([canvas().selectedNodeId, mode()]).toEqual([null, 'node-tree']);
  canvas().choose([], { links: [link!.id] });
  // Nodes and links are counted together: exactly one mark shows that the link has it and that
  // both nodes have lost theirs.
  expect(
    canvas()
      .nodes.concat(canvas().edges as never)
      .filter(({ selected }) => selected),
  ).toHaveLength(1);
  canvas().choose(['a'], { opensPanel: true });
  canvas().deleteNodes(['a']);
  expect([canvas().selectedNodeId, mode()]).toEqual([null, 'node-tree']);

  // The link between `a` and `b` went with `a`, so an empty list proves that a node cannot be
  // linked to itself.
  canvas().connectNodes({ source: 'b', target: 'b' });
  expect(canvas().edges).toEqual([]);
});

test('one press of undo takes back one deletion or layout, and nothing that others wrote since', async () => {
  const shots = [{ id: 's1', scene: 'Sea' }, { id: 's2' }, { id: 's3' }];
  const board = { id: 'board', type: 'storyboard', data: { shots }, position: { x: 900, y: 0 } };
  const links = [createCanvasEdge('a', 'b'), createCanvasEdge('board', 'a', 'shot-s2')];
  write([image('a', {}, { position: { x: 5, y: 7 } }), image('b'), board], links);
  await canvas().loadCanvas('p');
  const shotsNow = () => (dataOf('board')!.shots as { id: string }[]).map(({ id }) => id);
  const places = () => canvas().nodes.map(({ position }) => position);
  const before = places();

  // The first of three steps that can be undone: this link goes, then shot `s2` with the link at
  // its handle, then the places change. The undos below run through them backwards.
  canvas().applyEdgeChanges([{ id: links[0]!.id, type: 'remove' }]);
  canvas().editWithUndo(({ nodes, edges }) => ({
    nodes: nodes.map((node) =>
      node.id === 'board' ? patchData(node, { shots: [shots[0], shots[2]] }) : node,
    ),
    edges: edges.filter(({ source }) => source !== 'board'),
  }));
  await canvas().layOutNodes('row');
  expect(places()).not.toEqual(before);
  // The file must hold all three steps before others write on top of it; otherwise their text
  // would still contain the link and the shot.
  await canvas().saveCanvas();

  // An agent changes a shot, a job ends, and the user goes on.
  const { nodes, edges } = readOpenCanvas(file);
  const changed = nodes.map((node) => {
    if (node.id === 'b') return patchData(node, { status: 'done', resultImageUrl: 'asset://p/images/b.png' });
    return node.id === 'board'
      ? patchData(node, { shots: [{ ...shots[0], scene: 'Storm' }, shots[2]] })
      : node;
  });
  file = serializeCanvasDocument(changed, edges);
  await canvas().refreshCanvas();
  canvas().patchNodeData('a', { prompt: 'typed since' });

  // A layout takes no nodes away, so the answer is 0 although the undo did its work. The places
  // show that it did.
  expect(canvas().undo()).toBe(0);
  expect(places()).toEqual(before);
  expect([shotsNow(), canvas().edges]).toEqual([['s1', 's3'], []]);
  canvas().undo();
  // The shot returns between its neighbours, and with it the link that hangs on its handle.
  expect([shotsNow(), canvas().edges]).toMatchObject([['s1', 's2', 's3'], [{ sourceHandle: 'shot-s2' }]]);
  canvas().undo();
  expect(canvas().edges).toHaveLength(2);
  expect(canvas().canUndo).toBe(false);
  expect(dataOf('a')).toMatchObject({ prompt: 'typed since' });
  expect(dataOf('b')).toMatchObject({ status: 'done', resultImageUrl: 'asset://p/images/b.png' });
  // The undo has put back the missing shot and not the whole list: the old list had "Sea" in `s1`,
  // which would have wiped out the agent's "Storm".
  expect(dataOf('board')).toMatchObject({ shots: [{ scene: 'Storm' }, {}, {}] });
});

test.each([
  ['its first', {}],
  ['a newer', { madeBy: 'before', resultImageUrl: 'asset://p/images/a.png', orderedFrom: { words: 'new' } }],
])('a node that was deleted while its job ended is given %s result when it comes back', async (_, data) => {
  write([image('a', { status: 'generating', ...data })]);
  const job = { id: 't', queueType: 'generate-image', nodeId: 'a', projectId: 'p', request: {} };
  // Read at each request, so the same job can be running at the load and finished after the
  // deletion. Requests that name the states they want get the job only when its state is among
  // them.
  let status = 'generating';
  bridge.answer({
    'mediaTask:getQueue': (ask) => {
      const task = { ...job, status, assetUrl: 'asset://p/images/a.png' } as MediaTaskItem;
      return { success: true, tasks: ask?.status && !ask.status.includes(task.status) ? [] : [task] };
    },
  });
  await canvas().loadCanvas('p');
  canvas().deleteNodes(['a']);
  status = 'completed';
  // The end of the job found no node to fill. The node comes back still "generating", and only a
  // new look at the queue can tell that its result is there.
  canvas().undo();
  await vi.waitFor(() => expect(dataOf('a')?.status).toBe('done'));
  // In the second case the node already shows this very address, so `madeBy` is what proves that
  // the result of job `t` was taken.
  expect(dataOf('a')).toMatchObject({ resultImageUrl: 'asset://p/images/a.png', madeBy: 't' });
});

test('a new group leaves room for its lowest member, which would be pushed out of place', async () => {
  const size = { width: 260, height: 140 };
  const at = (y: number) => ({ position: { x: 0, y }, measured: size });
  write([image('a', {}, at(0)), image('b', {}, at(500))]);
  await canvas().loadCanvas('p');
  // Tells the sizes once more in the way the graph widget reports them.
  canvas().applyNodeChanges(['a', 'b'].map((id) => ({ id, type: 'dimensions', dimensions: size })));
  const groupId = canvas().createGroup(['a', 'b']);
  const [group, lowest] = [groupId, 'b'].map((wanted) => canvas().nodes.find(({ id }) => id === wanted)!);
  // The place of a member counts from the corner of its group. So the lower edge of `b`, its y
  // plus 140, has to stay above the group's own lower edge.
  expect(lowest!.position.y + size.height).toBeLessThan(Number(group!.style?.height ?? group!.height));
});

test('only what the user drags or resizes is an edit', async () => {
  await canvas().loadCanvas('p');
  const untouched = canvas().nodes[1];
  // None of the three is the user's doing: a measured size, a place reported without dragging, and
  // a mark. The canvas stays clean and `a` stays at 0, 0.
  canvas().applyNodeChanges([
    { type: 'dimensions', id: 'a', dimensions: { width: 260, height: 300 } },
    { type: 'position', id: 'a', position: { x: 1, y: 1 } },
    { type: 'select', id: 'a', selected: true },
  ]);
  canvas().patchNodeStyle('a', { width: 300 });
  expect(canvas()).toMatchObject({ isDirty: false, nodes: [{ position: { x: 0, y: 0 } }, {}] });
  // With `resizing` and `setAttributes` the same kind of report comes from the user's hand, so the
  // size goes into the style and has to be saved.
  canvas().applyNodeChanges([
    {
      type: 'dimensions',
      id: 'a',
      dimensions: { width: 500, height: 400 },
      resizing: true,
      setAttributes: true,
    },
  ]);
  expect(canvas()).toMatchObject({ isDirty: true, nodes: [{ style: { width: 500, height: 400 } }, {}] });
  // `toBe` asks for the same object, not an equal one: a node in which nothing has changed must
  // not be made anew.
  expect(canvas().nodes[1]).toBe(untouched);
});

test('what a link brings is no edit, and gives way to an agent who knows better', async () => {
  const film = (urls: string[]) => ({ id: 'film', type: 'aiVideo', data: { sourceImageUrls: urls } });
  const picture = image('a', { resultImageUrl: 'asset://p/images/a.png' });
  const link = createCanvasEdge('a', 'film');
  write([picture, film([])], [link]);
  await canvas().loadCanvas('p');
  expect(dataOf('film')).toMatchObject({ sourceImageUrls: ['asset://p/images/a.png'] });
  expect(canvas().isDirty).toBe(false);
  // The file never held `a.png`; the window got it from the link. The agent's picture must win
  // over it although the link is still there and still offers `a.png`.
  write([picture, film(['asset://p/images/better.png'])], [link]);
  bridge.send('file:watcher:changed', { projectId: 'p', scopes: ['canvas'] });
  await vi.waitFor(() =>
    expect(dataOf('film')).toMatchObject({ sourceImageUrls: ['asset://p/images/better.png'] }),
  );
});

test('a medium that the director adds to the open canvas is shown to the user, and nothing else is', async () => {
  await canvas().loadCanvas('p');
  const seen = canvas().canvasFocusSeq;
  // Writes the nodes that are shown plus one more, so the new node is the only difference. The two
  // calls differ just in id and place: the one at 1940 leaves the focus alone, the one at -380
  // moves it.
  const add = async (id: string, x: number) => {
    write([...canvas().nodes, { ...image(id), position: { x, y: 0 } }]);
    bridge.send('file:watcher:changed', { projectId: 'p', scopes: ['canvas'] });
    await vi.waitFor(() => expect(dataOf(id)).toBeDefined());
  };
  await add('shot', 1940);
  expect(canvas().canvasFocusSeq).toBe(seen);
  await add('cat', -380);
  expect(canvas()).toMatchObject({ canvasFocusNodeId: 'cat', canvasFocusMove: 'reveal' });
});

/**
 * `updatedAt` is the time of the call unless `more` says otherwise, so a job counts as fresh by
 * default.
 */
const job = (status: MediaTaskItem['status'], more: Partial<MediaTaskItem> = {}) =>
  ({
    id: 't',
    queueType: 'generate-image',
    status,
    nodeId: 'a',
    projectId: 'p',
    request: {},
    updatedAt: Date.now(),
    ...more,
  }) as MediaTaskItem;
const tellQueue = (...tasks: MediaTaskItem[]) => bridge.send('mediaTask:onQueueUpdated', { tasks });

test('a job that ends fills the node that waits for it, and old jobs change nothing', async () => {
  await canvas().loadCanvas('p');
  for (const nodeId of ['a', 'b']) canvas().patchNodeData(nodeId, { status: 'generating' });
  const other = { id: 'other', projectId: 'q', nodeId: 'b' };
  // Finished at time 1, long before the node began to wait, so its picture is not the one that is
  // waited for.
  tellQueue(job('completed', { id: 'old', updatedAt: 1, assetUrl: 'asset://p/images/old.png' }));
  tellQueue(job('generating'), job('generating', other));
  const done = job('completed', { assetUrl: 'asset://p/images/new.png' });
  // `other` names node `b` too, but in project `q`. The same node id in another project must not
  // fill the node that is open here.
  tellQueue(done, job('completed', { ...other, assetUrl: 'asset://q/images/b.png' }));
  expect([dataOf('a'), dataOf('b')]).toMatchObject([
    { status: 'done', resultImageUrl: 'asset://p/images/new.png' },
    { status: 'generating' },
  ]);
  canvas().patchNodeData('a', { status: 'generating' });
  // The node waits for a new order now, while the queue still lists the old job as finished. Being
  // told of it twice must not end the new wait.
  tellQueue(done);
  expect(dataOf('a')).toMatchObject({ status: 'generating' });
});

test('the end of a job that comes while the file is being read is newer than what was read', async () => {
  await canvas().loadCanvas('p');
  write([image('a', { status: 'generating' })]);
  const older = file;
  let arrive = () => {};
  const arrives = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  const open = vi.fn(async () => {
    await arrives;
    return ipcOk({ path: '', content: older });
  });
  bridge.answer({ 'file:open': open });
  bridge.send('file:watcher:changed', { projectId: 'p', scopes: ['canvas'] });
  // Only when the request is out can its answer be older than the end of the job that follows.
  await vi.waitFor(() => expect(open).toHaveBeenCalled());
  tellQueue(job('completed', { assetUrl: 'asset://p/images/new.png' }));
  arrive();
  // A save takes its turn behind the read, so once it has ended the older text has been dealt
  // with, and the check below cannot come too early.
  await canvas().saveCanvas();
  expect(dataOf('a')).toMatchObject({ status: 'done', resultImageUrl: 'asset://p/images/new.png' });
});

test('a node is saved as generating before its order goes out', async () => {
  await canvas().loadCanvas('p');
  let stored: unknown;
  bridge.answer({
    'image:generate': () => {
      // Looks into the file while the order is being placed: a save that followed the order would
      // come too late to be seen.
      stored = storedNodes()[0]?.data.status;
      return { success: true, taskId: 't' };
    },
  });
  expect(await canvas().generateNode('a')).toBe(true);
  expect(stored).toBe('generating');
});

test('what is changed while a long film is being planned stays, and the rest of the plan is kept', async () => {
  const film = { assetUrl: 'asset://p/videos/long.mp4', kind: 'video' };
  write([{ id: 's', type: 'quorvelStudio', data: { mode: 'v2v', prompt: 'sea', source: film } }]);
  await canvas().loadCanvas('p');
  useSettingsStore.setState({ availableModels: [{ id: 'quorvel-studio', type: 'video' }] as never });
  let cut = () => {};
  const planned = new Promise<void>((resolve) => {
    cut = resolve;
  });
  bridge.answer({
    'video:probeDuration': { success: true, durationSec: 20 },
    'keyframe:detectScenes': async () => {
      await planned;
      return { success: true, segments: [] } as never;
    },
    'video:generate': { success: true, taskId: 't' },
  });
  const ordered = canvas().generateNode('s');
  // The order is now held in the middle of its planning, which is the moment to change the node.
  await vi.waitFor(() => expect(bridge.asked.at(-1)?.[0]).toBe('keyframe:detectScenes'));
  const own = [{ start: 0, end: 8, enabled: true }];
  canvas().patchNodeData('s', { sourceSegments: own });
  cut();
  expect(await ordered).toBe(true);
  // The order goes on with the node as it is after the wait. The user's own segment, from 0 to 8,
  // is not replaced by what was planned for the film.
  expect(dataOf('s')).toMatchObject({ status: 'generating', sourceSegments: own });
});

test.each([
  [
    'without a prompt says so',
    { prompt: ' ' },
    undefined,
    { status: 'error', errorMessage: expect.any(String) },
  ],
  [
    'whose order is refused says why',
    {},
    ipcFail('no credit'),
    { status: 'error', errorMessage: 'no credit', resultImageUrl: 'asset://p/images/old.png' },
  ],
])('a node %s', async (_, data, answer, expected) => {
  write([image('a', { status: 'done', resultImageUrl: 'asset://p/images/old.png', ...data })]);
  await canvas().loadCanvas('p');
  // The first case sets no answer, so the default would accept the order. Its `false` can only
  // come from the missing prompt.
  if (answer) bridge.answer({ 'image:generate': answer });
  expect(await canvas().generateNode('a')).toBe(false);
  expect(dataOf('a')).toMatchObject(expected);
});

test('a press orders nothing as long as what it needs is missing, names that, and can be insisted on', async () => {
  const edges = [{ id: 'e', source: 'a', target: 'b' }];
  write(
    [image('a', { label: 'Ann' }), image('b', { status: 'done', resultImageUrl: 'asset://p/b.png' })],
    edges,
  );
  await canvas().loadCanvas('p');
  expect(await canvas().generateNode('b')).toBe(false);
  expect(dataOf('b')).toMatchObject({ status: 'done' });
  // Holds when the field is absent and also when it is there without a text.
  expect(dataOf('b')).not.toHaveProperty('errorMessage', expect.any(String));
  const orders = () => bridge.asked.flatMap(([channel, ask]) => (channel === 'image:generate' ? [ask] : []));
  expect(orders()).toEqual([]);
  const toast = useToastStore.getState().toasts.at(-1);
  expect(toast?.message).toContain('Ann');
  // The press on the notice insists, and only then does the order for `b` go out, without a
  // picture from `a`.
  toast?.action?.onClick();
  await vi.waitFor(() => expect(orders()).toMatchObject([{ nodeId: 'b' }]));
});

test('an order that an agent has placed already leaves the node waiting for that one', async () => {
  await canvas().loadCanvas('p');
  bridge.answer({
    'image:generate': ipcFail('busy'),
    'mediaTask:getQueue': { success: true, tasks: [job('generating')] },
  });
  // The answer speaks of this order, which was refused. The state of the node speaks of the job
  // that the queue already has for it.
  expect(await canvas().generateNode('a')).toBe(false);
  expect(dataOf('a')).toMatchObject({ status: 'generating' });
});

test.each<[string, () => unknown]>([
  ['changed outside', () => bridge.send('file:watcher:changed', { projectId: 'p', scopes: ['canvas'] })],
  ['left and entered again', () => canvas().loadCanvas('p')],
])('after its file was %s a canvas waits for no job that nobody works on', async (_, look) => {
  await canvas().loadCanvas('p');
  write(['a', 'b', 'c'].map((id) => image(id, { status: 'generating' })));
  // An agent is just ordering the third.
  const ordering = [{ projectId: 'p', nodeId: 'c' }];
  // `a` has a job in the queue and `c` an order that is just being placed, so both go on waiting.
  // Nobody works on `b`, which would otherwise wait forever.
  bridge.answer({ 'mediaTask:getQueue': { success: true, tasks: [job('generating')], ordering } });
  await look();
  const states = () => canvas().nodes.map(({ data }) => data.status);
  await vi.waitFor(() => expect(states()).toEqual(['generating', 'idle', 'generating']));
});

test('what another machine may be making is ordered at the second word only', async () => {
  write([image('a', { status: 'generating', orderedFrom: { words: 'sea' } })]);
  await canvas().loadCanvas('p');
  // The queue here knows no job for the node, so it does not wait. What it was ordered from is
  // still in it, and so the first press only asks.
  expect(dataOf('a')).toMatchObject({ status: 'idle' });
  expect(await canvas().generateNode('a')).toBe(false);
  const orders = () => bridge.asked.filter(([channel]) => channel === 'image:generate');
  expect(orders()).toEqual([]);
  bridge.answer({ 'image:generate': ipcFail('no credit') });
  useToastStore.getState().toasts.at(-1)?.action?.onClick();
  await vi.waitFor(() => expect(dataOf('a')).toMatchObject({ status: 'error' }));
  // That one was refused here, and says so.
  expect(await canvas().generateNode('a')).toBe(false);
  // One order came from the notice, the other from the plain press after it, which no longer had
  // to be insisted on.
  expect(orders()).toHaveLength(2);
});

test('a text node without a prompt is left as it was', async () => {
  write([{ id: 'a', type: 'aiText', data: { status: 'done', resultText: 'old' } }]);
  await canvas().loadCanvas('p');
  // The image node without a prompt turns to "error"; this one keeps both its state and its text.
  expect(await canvas().generateNode('a')).toBe(false);
  expect(dataOf('a')).toMatchObject({ status: 'done', resultText: 'old' });
});

test('a song that is written slowly spares what the user typed meanwhile, and every other canvas', async () => {
  write([{ id: 'm', type: 'aiMusic', data: { lyrics: 'old', caption: 'old' } }]);
  await canvas().loadCanvas('p');
  // Each request leaves its `resolve` here, so the test decides when a song is finished. Taking it
  // out with `pop` lets the next wait for length 1 start from an empty list.
  const answers: (() => void)[] = [];
  const draft = { lyrics: 'la la', caption: 'calm' };
  bridge.answer({
    'ai-music:fill': () =>
      new Promise((resolve) => answers.push(() => resolve({ success: true, draft } as never))),
  });
  const fill = () => canvas().fillAiMusic({ nodeId: 'm', prompt: 'a song' });
  const first = fill();
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  canvas().patchNodeData('m', { lyrics: 'my own' });
  answers.pop()?.();
  expect(await first).toEqual(draft);
  // The lyrics were changed after the request went out, so only the caption is taken from the
  // draft, although the caller gets the draft whole.
  expect(dataOf('m')).toMatchObject({ lyrics: 'my own', caption: 'calm' });
  canvas().undo();
  expect(dataOf('m')).toMatchObject({ lyrics: 'my own', caption: 'old' });

  const second = fill();
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  // Both projects share the one `file` of these tests. An unsaved edit of `p` would be written
  // when `q` is loaded, over the song that is put there next.
  await canvas().saveCanvas();
  write([{ id: 'm', type: 'aiMusic', data: { lyrics: 'of q' } }]);
  await canvas().loadCanvas('q');
  answers.pop()?.();
  await second;
  // Node `m` exists in both projects, so its id alone does not show that the draft belongs
  // elsewhere. Nothing of "la la" or "calm" may turn up in `q`.
  expect(dataOf('m')).toMatchObject({ lyrics: 'of q', caption: '' });
});

test('of two rewritten prompts the last one stays, and the own one comes back', async () => {
  const { nodes, edges } = readOpenCanvas(
    JSON.stringify({ nodes: [{ id: 's', type: 'quorvelStudio', data: { prompt: 'own' } }], edges: [] }),
  );
  file = serializeCanvasDocument(nodes, edges);
  const answers: ((prompt: string) => void)[] = [];
  bridge.answer({
    'quorvel.cancelEnhance': { ok: true },
    'quorvel.enhancePrompt': () =>
      new Promise((resolve) => answers.push((prompt) => resolve({ ok: true, prompt }))),
  });
  await canvas().loadCanvas('p');
  const rewritten = [canvas().enhanceStudioPrompt('s'), canvas().enhanceStudioPrompt('s')];
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  // Answered in reverse: the newer request first, then the older one, whose prompt must not
  // replace what is already there.
  answers[1]?.('second');
  answers[0]?.('first');
  await Promise.all(rewritten);
  // The second request also started from "own", and that is what has to be kept, not a prompt that
  // a model has written.
  expect(dataOf('s')).toMatchObject({ prompt: 'second', promptBeforeEnhance: 'own' });
  expect(canvas().quorvelEnhanceByNodeId).toEqual({});
  await canvas().restoreStudioPrompt('s');
  expect(dataOf('s')).toMatchObject({ prompt: 'own', promptBeforeEnhance: undefined });
});
