// @vitest-environment happy-dom
// The canvas as a window holds it, with the handlers, the queue and the files of the main process behind it.
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createAppBridge, IPC_CHANNELS } from '../../bridge';
import type { NodeOrderRequests } from '../../common/canvas';
import { applyCanvasPatch, registerCanvasHandlers } from '../../main/canvas';
import { openMemoryDatabase } from '../../main/memory';
import { fileWatcher, getProjectDir, registerFileHandlers } from '../../main/projects';
import { registerIpcHandler } from '../../main/requests';
import { enqueueForNode, registerMediaTaskHandlers, taskQueueService } from '../../main/tasks';
import { ipc } from '../../platform/desktop';
import { useCanvasStore } from '../../renderer/stores';
import { makeWindow } from '../askAsWindow';
import { makeProject, putFile, readText, useFreshHome } from '../projects';

/**
 * Asks for the state anew at each call, so an assertion after an await sees what the store holds
 * by then and not an earlier snapshot.
 */
const canvas = () => useCanvasStore.getState();
const dataOf = (nodeId: string) => canvas().nodes.find(({ id }) => id === nodeId)?.data;
/**
 * Reads the file on disk and not the store. A node that is not there gives undefined, which lets
 * the assertions inside vi.waitFor fail and try again.
 */
const storedData = (nodeId: string, projectId = 'p1') =>
  JSON.parse(readText(projectId, 'canvas.json')).nodes.find(({ id }: { id: string }) => id === nodeId)?.data;

/**
 * One resolver for each job that has started and not ended. The generate-image handler below
 * pushes them, and finishJob takes them out.
 */
const running: ((file: string) => void)[] = [];
/** Ends the job that runs, or is about to. */
async function finishJob(file: string): Promise<void> {
  // The queue may call the handler some time after the order was accepted, hence the waiting.
  // Asking for exactly one also means that a second job started by mistake fails the test here.
  await vi.waitFor(() => expect(running).toHaveLength(1));
  running.pop()?.(file);
}
let stopQueue: () => unknown;

beforeAll(async () => {
  useFreshHome();
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  // Stands for the way from the main process to the window: what is sent on a channel goes to
  // those who subscribed through the bridge. Each listener gets a copy of its own, so it cannot
  // share objects with the sender.
  const page = makeWindow((channel, payload) => {
    for (const listener of listeners.get(channel) ?? []) listener(structuredClone(payload));
  });
  ipc.connect(page);
  globalThis.appBridge = createAppBridge({
    platform: 'linux',
    getPathForFile: () => '',
    // The answer is copied too, as it would be between two processes. Otherwise the store could
    // change objects that the main process still holds.
    request: async (channel, payload) => structuredClone(await ipc.invoke(page, channel, payload)),
    on(channel, listener) {
      const all = listeners.get(channel) ?? new Set();
      // Set.add gives back the set itself, so this one line both subscribes the listener and
      // stores the set for a channel that had none.
      listeners.set(channel, all.add(listener));
      return () => all.delete(listener);
    },
  });

  registerFileHandlers({ getAssetServerUrl: () => '' });
  registerMediaTaskHandlers();
  registerCanvasHandlers();
  // The order goes into the real queue with its arguments unaltered, under the type that the
  // handler below serves. No image service is asked.
  registerIpcHandler(IPC_CHANNELS.image.generate, (order) => {
    const args = { ...(order as NodeOrderRequests['image:generate']) };
    return enqueueForNode('generate-image', args, () => args);
  });
  taskQueueService.registerHandler({
    type: 'generate-image',
    // The promise stays pending until a test calls finishJob, so a test decides what happens while
    // the job is still at work. The file it names becomes the only path of the result.
    run: () =>
      new Promise((resolve) => {
        running.push((file) => resolve({ result: {}, paths: [file] }));
      }),
  });
  stopQueue = await taskQueueService.init(openMemoryDatabase(':memory:'));
});
afterAll(async () => {
  canvas().resetCanvas();
  await Promise.all([stopQueue(), fileWatcher.stopAll()]);
});

/**
 * What a test passes as data comes last and wins over the defaults: image('lost', { status:
 * 'generating' }) keeps the prompt 'sea' and the model 'm' and gains the status.
 */
const image = (id: string, data: object = {}) => ({
  id,
  type: 'aiImage',
  position: { x: 0, y: 0 },
  data: { label: id, prompt: 'sea', model: 'm', ...data },
});

// The store is one for all tests, so it is emptied before the files beneath it are written anew.
beforeEach(async () => {
  canvas().resetCanvas();
  // Both projects get nodes with the same ids, so a mix-up between them would show in the data of
  // node a.
  for (const id of ['p1', 'p2']) {
    await makeProject({ id, slug: id });
    putFile(id, 'canvas.json', JSON.stringify({ nodes: [image('a'), image('b')], edges: [] }));
  }
  await fileWatcher.startWatching('p1', getProjectDir('p1'));
});

test('the user drags and types while an agent patches and a job ends: all of it holds', async () => {
  await canvas().loadCanvas('p1');
  // True means that the job was accepted, not that it is done; it ends only at finishJob below.
  expect(await canvas().generateNode('a')).toBe(true);
  canvas().patchNodeData('b', { prompt: 'typed' });
  canvas().applyNodeChanges([{ id: 'b', type: 'position', position: { x: 70, y: 9 }, dragging: true }]);
  // The patch goes to the project and not to the store, while the window holds edits for which the
  // test has not yet called a save. It touches the label of b and the user its prompt and
  // position, so all three must survive.
  await applyCanvasPatch('p1', [
    { op: 'updateNode', nodeId: 'b', data: { label: 'by the agent' } },
    { op: 'appendNodes', nodes: [image('c')] },
  ]);
  await finishJob('asset://p1/images/a.png');

  const result = { status: 'done', resultImageUrl: 'asset://p1/images/a.png' };
  // The result and the new node reach the window by messages. Saving before both have come would
  // not test that the window's state and the file were brought together.
  await vi.waitFor(() => expect(dataOf('a')).toMatchObject(result));
  await vi.waitFor(() => expect(dataOf('c')).toBeDefined());
  await canvas().saveCanvas();
  const stored = JSON.parse(readText('p1', 'canvas.json')).nodes;
  // For arrays toMatchObject also compares the length, so the file must hold exactly these three
  // nodes in this order.
  expect(stored).toMatchObject([
    { id: 'a', data: result },
    { id: 'b', data: { prompt: 'typed', label: 'by the agent' }, position: { x: 70, y: 9 } },
    { id: 'c' },
  ]);
  expect(canvas()).toMatchObject({ isDirty: false, saveStatus: 'saved' });
  expect(canvas().nodes.map(({ data }) => data)).toMatchObject(
    stored.map(({ data }: { data: object }) => data),
  );
});

test('a film whose link an agent leads to another picture no longer starts from the first', async () => {
  const made = (id: string) => image(id, { resultImageUrl: `asset://p1/images/${id}.png` });
  const film = { ...image('film'), type: 'aiVideo' };
  const edges = [{ id: 'link', source: 'a', target: 'film' }];
  putFile('p1', 'canvas.json', JSON.stringify({ nodes: [made('a'), made('b'), film], edges }));
  await canvas().loadCanvas('p1');
  // Gives the save something to write. The last test shows that saving an unedited canvas leaves
  // its file as it was.
  canvas().patchNodeData('film', { prompt: 'waves' });
  await canvas().saveCanvas();
  expect(storedData('film').sourceImageUrls).toEqual(['asset://p1/images/a.png']);
  // The path names the link by its id. Nothing is loaded again after this, so the window has to
  // learn of the change and work out the film's source picture anew.
  await applyCanvasPatch('p1', [{ op: 'replace', path: '/edges/link/source', value: 'b' }]);
  await vi.waitFor(() => expect(dataOf('film')?.sourceImageUrls).toEqual(['asset://p1/images/b.png']));
});

test('a node is generated, the window is closed meanwhile, and the result is there', async () => {
  await canvas().loadCanvas('p1');
  const id = canvas().addNode({ kind: 'aiImage', data: { prompt: 'new', model: 'm' } })!;
  // Deliberately not awaited, so the second press comes while the first order is still under way.
  const ordered = canvas().generateNode(id);
  // A second press finds the node at work.
  expect(await canvas().generateNode(id)).toBe(false);
  expect(await ordered).toBe(true);
  // From here on the window no longer holds the node, so the result has to find its way into the
  // file without it.
  canvas().resetCanvas();
  await finishJob('asset://p1/images/new.png');
  const result = { status: 'done', resultImageUrl: 'asset://p1/images/new.png' };
  await vi.waitFor(() => expect(storedData(id)).toMatchObject(result));
  await canvas().loadCanvas('p1');
  expect(dataOf(id)).toMatchObject(result);
});

test('a switch of project right after an edit loses nothing, and mixes nothing up', async () => {
  const other = readText('p2', 'canvas.json');
  await canvas().loadCanvas('p1');
  canvas().patchNodeData('a', { prompt: 'just typed' });
  // No save is called between the edit and this load, so the switch itself must store p1 before p2
  // takes its place.
  await canvas().loadCanvas('p2');
  expect(canvas()).toMatchObject({ loadedProjectId: 'p2', isDirty: false });
  expect(dataOf('a')).toMatchObject({ prompt: 'sea' });
  expect(storedData('a')).toMatchObject({ prompt: 'just typed' });
  expect(readText('p2', 'canvas.json')).toBe(other);
});

test('opening and drawing a canvas changes no byte of its file; a lost job frees its node', async () => {
  // No job in the queue belongs to the node 'lost', though its status says that one is at work.
  // The text is kept to compare the file with it byte for byte.
  const text = JSON.stringify({
    nodes: [image('lost', { status: 'generating' }), image('b')],
    edges: [],
    zoom: 2,
  });
  putFile('p1', 'canvas.json', text);
  await canvas().loadCanvas('p1');
  // Measured sizes and selection come from drawing and clicking. They must not make the canvas
  // dirty, unlike the move in the first test, which has to be stored.
  canvas().applyNodeChanges([
    { id: 'lost', type: 'dimensions', dimensions: { width: 260, height: 311 } },
    { id: 'b', type: 'select', selected: true },
  ]);
  // The node is freed in the store alone; the file still says 'generating' until a real edit is
  // saved.
  expect(dataOf('lost')).toMatchObject({ status: 'idle' });
  expect(canvas().isDirty).toBe(false);
  await canvas().saveCanvas();
  expect(readText('p1', 'canvas.json')).toBe(text);

  // The first real edit writes the file: the freed status goes along with it, and zoom is still
  // there.
  canvas().patchNodeData('b', { prompt: 'typed' });
  await canvas().saveCanvas();
  expect(JSON.parse(readText('p1', 'canvas.json'))).toMatchObject({ zoom: 2 });
  expect(storedData('lost')).toMatchObject({ status: 'idle' });
});
