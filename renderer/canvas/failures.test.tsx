// @vitest-environment happy-dom
import { ReactFlowProvider } from '@xyflow/react';
import type { ComponentType } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { type CanvasNodeType, normalizeNodeData } from '../../common/canvas';
import type { ProjectRecord } from '../../common/project';
import { installTestBridge } from '../installTestBridge';
import { renderForTest } from '../renderForTest';
import { useCanvasStore, useChatSessionStore, useProjectStore } from '../stores';
import { CanvasView } from './CanvasView';
import { canvasNodeTypes } from './nodeTypes';

beforeEach(() => {
  installTestBridge();
  // No sound has a wave to draw.
  vi.spyOn(globalThis, 'fetch').mockRejectedValue(new Error('offline'));
});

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
  const kept = await show({ ...failure, status: 'done', [resultField]: 'asset://p/old' });
  expect(kept).toContain('Previous result');
  expect(kept).toContain('title="No light"');
});

test('a canvas that cannot be read can be given to the agents for repair', async () => {
  const sent = vi.fn(async () => undefined);
  useChatSessionStore.setState({ sendOrchestratorMessage: sent as never });
  const activeProject = { id: 'p', topic: 'Tea', projectType: 'general' } as ProjectRecord;
  useProjectStore.setState({ activeProject });
  useCanvasStore.setState({ error: 'cut off', loading: false, loadCanvas: async () => undefined });
  const page = await renderForTest(<CanvasView />, '/project/p/canvas');
  await page.click(page.button('Have it repaired'));
  expect(sent).toHaveBeenCalledOnce();
  expect(page.path()).toBe('/project/p');
  await page.close();
});
