// @vitest-environment happy-dom
import { type NodeTypes, ReactFlow, ReactFlowProvider } from '@xyflow/react';
import { act, type ComponentType } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { ipcFail, ipcOk } from '../../bridge';
import { type CanvasNodeType, normalizeNodeData } from '../../common/canvas';
import type { ProjectRecord } from '../../common/project';
import { installTestBridge } from '../installTestBridge';
import { renderForTest } from '../renderForTest';
import { useCanvasStore, useChatSessionStore, useMediaTaskStore, useProjectStore } from '../stores';
import { useToastStore } from '../widgets';
import { runBatch } from './batch/runBatch';
import { CanvasView } from './CanvasView';
import { canvasNodeTypes } from './nodeTypes';
import { OpenCanvas } from './OpenCanvas';

// Gives each test a fresh bridge. Tests that need certain answers install another one over it.
beforeEach(() => {
  installTestBridge();
  // No sound has a wave to draw.
  vi.spyOn(globalThis, 'fetch').mockRejectedValue(new Error('offline'));
});

// Each kind is paired with the field that holds its result, so that the second half of the test
// can plant an earlier result where that kind looks for it.
test.each<[CanvasNodeType, string]>([
  ['aiImage', 'resultImageUrl'],
  ['aiText', 'resultText'],
  ['aiAudio', 'resultAudioPath'],
  ['aiSfx', 'resultAudioPath'],
  ['aiMusic', 'resultAudioPath'],
  ['aiVoiceClone', 'resultAudioPath'],
  ['aiMultiDialogue', 'resultAudioPath'],
  ['aiVideo', 'resultVideoUrl'],
])('a node of the kind %s shows why it failed, also over an earlier result', async (kind, resultField) => {
  const View = canvasNodeTypes[kind] as ComponentType<object>;
  // Renders the view of one node inside a provider, which gives it React Flow's store without a
  // whole canvas. The page is closed before its HTML is returned, so two calls in one test don't
  // mix.
  const show = async (data: object) => {
    const node = { id: 'n', type: kind, data: normalizeNodeData(kind, data) };
    const page = await renderForTest(
      <ReactFlowProvider>
        <View {...node} />
      </ReactFlowProvider>,
    );
    const { innerHTML } = page.container;
    await page.close();
    return innerHTML;
  };
  const failure = { status: 'error', errorMessage: 'No light' };
  expect(await show(failure)).toMatch(/role="alert"[^>]*title="No light"/);
  // The later status replaces the one from failure, so this node is done, has a result and still
  // carries the message. Both the old result and the reason must show.
  const kept = await show({ ...failure, status: 'done', [resultField]: 'asset://p/old' });
  expect(kept).toContain('Previous result');
  expect(kept).toContain('title="No light"');
});

test.each<CanvasNodeType>(['aiImage', 'aiVideo', 'aiAudio'])(
  'a %s node says why its order waits',
  async (kind) => {
    useProjectStore.setState({ activeProject: { id: 'p' } as ProjectRecord });
    // The order belongs to the node through the project id and the node id, so both must match the
    // active project and the node rendered below. It is still queued, and its error is the reason
    // for the wait, not a failure.
    const order = { id: 't', projectId: 'p', nodeId: 'n', status: 'queued', request: {} };
    useMediaTaskStore.setState({ tasks: [{ ...order, error: 'No more orders' } as never] });
    const data = normalizeNodeData(kind, { status: 'generating' });
    const page = await renderForTest(
      <ReactFlow
        nodeTypes={canvasNodeTypes as unknown as NodeTypes}
        nodes={[{ id: 'n', type: kind, data, position: { x: 0, y: 0 } }]}
      />,
    );
    expect(page.container.textContent).toContain('No more orders');
    // Stores outlive a test, so the order is removed before the next kind is rendered.
    useMediaTaskStore.setState({ tasks: [] });
    await page.close();
  },
);

test('a film whose picture does not load says so', async () => {
  const View = canvasNodeTypes.video as ComponentType<object>;
  const data = normalizeNodeData('video', { videoUrl: 'asset://p/videos/a.mp4' });
  const page = await renderForTest(
    <ReactFlowProvider>
      <View {...{ id: 'n', type: 'video', data }} />
    </ReactFlowProvider>,
  );
  // The error event is sent by hand, as a browser would send it for a picture that can't be
  // loaded, and act lets the view redraw before the text is read.
  await act(async () => page.container.querySelector('img')?.dispatchEvent(new Event('error')));
  expect(page.container.textContent).toContain('File missing or damaged');
  await page.close();
});

// Both nodes have a prompt and no result, so both are runnable. The film state holds up lost as
// unanswered, which means that an order for it may already have gone out, and the batch must order
// refused alone.
test('"generate all" leaves what may be paid for already to a press of its own', async () => {
  const nodes = ['lost', 'refused'].map((id) => ({ id, type: 'aiImage', data: { prompt: id, model: 'm' } }));
  const media = { total: 2, generating: 0, missing: 1, outdated: 0, left: [] };
  const film = { step: 'none' as const, hasShots: false, media, bareShots: [] };
  const bridge = installTestBridge({
    'file:exists': ipcOk({ exists: true }),
    'file:open': ipcOk({ path: '', content: JSON.stringify({ nodes, edges: [] }) }),
    'file:save': ({ content = '' }) => ipcOk({ path: '', content }),
    'image:generate': { success: true, taskId: 't' },
    'mediaTask:getQueue': { success: true, tasks: [] },
    'zeravuraru:filmState': ipcOk({ ...film, heldUp: { lost: { why: 'unanswered' } } }),
  });
  // A batch run ends at once when no project is loaded, so the canvas has to be loaded first.
  await useCanvasStore.getState().loadCanvas('paid');
  await runBatch('all');
  const ordered = bridge.asked.filter(([channel]) => channel === 'image:generate');
  expect(ordered).toMatchObject([['image:generate', { nodeId: 'refused' }]]);
  // The reasons for held-up nodes come in a second toast after the summary, so the last toast is
  // the one to look at.
  expect(useToastStore.getState().toasts.at(-1)?.message).toContain('“lost”');
  // The canvas store is shared between tests, so the loaded canvas is cleared.
  useCanvasStore.getState().resetCanvas();
});

// Goes through a failed save, a save still under way and a save that succeeds, and checks the
// message at each point.
test('a full disk is named over the canvas, until a save succeeds', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const bridge = installTestBridge({
    'file:exists': ipcOk({ exists: true }),
    'file:open': ipcOk({ path: '', content: '{"nodes": [], "edges": []}' }),
    'file:save': ipcFail('No space left'),
    'mediaTask:getQueue': { success: true, tasks: [] },
  });
  const { loadCanvas, addNode, saveCanvas, resetCanvas } = useCanvasStore.getState();
  await loadCanvas('p');
  const page = await renderForTest(<OpenCanvas place="p" />);
  // The new node changes the canvas, which gives the save something to write.
  addNode({ kind: 'aiText' });
  await act(saveCanvas);
  expect(page.container.textContent).toContain('No space left');
  // It stays while the next save is on its way.
  let free = () => {};
  // Holds the answer to the second save back until free is called, so that the time in between can
  // be looked at.
  const isFree = new Promise<void>((resolve) => {
    free = resolve;
  });
  bridge.answer({ 'file:save': ({ content = '' }) => isFree.then(() => ipcOk({ path: '', content })) });
  // Not awaited here, because the save can't end before free is called. The empty act below lets
  // React draw what the start of the save has changed.
  const saved = saveCanvas();
  await act(async () => undefined);
  expect(page.container.textContent).toContain('No space left');
  free();
  await act(() => saved);
  expect(page.container.textContent).not.toContain('No space left');
  await page.close();
  resetCanvas();
});

test('a canvas that cannot be read can be given to the agents for repair', async () => {
  const sent = vi.fn(async () => undefined);
  useChatSessionStore.setState({ sendOrchestratorMessage: sent as never });
  const activeProject = { id: 'p', topic: 'Tea', projectType: 'general' } as ProjectRecord;
  useProjectStore.setState({ activeProject });
  // loadCanvas is replaced by one that does nothing, so that opening the view can't load over the
  // error set here.
  useCanvasStore.setState({ error: 'cut off', loading: false, loadCanvas: async () => undefined });
  const page = await renderForTest(<CanvasView />, '/project/p/canvas');
  await page.click(page.button('Have it repaired'));
  // One press sends one message to the agents and leaves the canvas for the project's page, whose
  // path has no canvas part.
  expect(sent).toHaveBeenCalledOnce();
  expect(page.path()).toBe('/project/p');
  await page.close();
});
