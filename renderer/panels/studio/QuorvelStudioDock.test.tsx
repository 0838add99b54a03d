// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CanvasNodeData } from '../../../common/canvas';
import { normalizeQuorvelStudioData } from '../../../common/generation';
import { installTestBridge } from '../../installTestBridge';
import { renderForTest } from '../../renderForTest';
import { findCanvasNode, useCanvasStore } from '../../stores';
import { useToastStore } from '../../widgets';
import { QuorvelStudioDock } from './QuorvelStudioDock';

type Studio = CanvasNodeData['quorvelStudio'];
const dataNow = () => findCanvasNode(useCanvasStore.getState().nodes, 'n')!.data as Studio;

/**
 * Subscribes to the node, so what the dock writes through onUpdate is drawn again as it would be
 * on the canvas.
 */
function Dock() {
  const data = useCanvasStore(({ nodes }) => findCanvasNode(nodes, 'n')!.data as Studio);
  const onUpdate = (patch: Partial<Studio>) => useCanvasStore.getState().patchNodeData('n', patch);
  return <QuorvelStudioDock nodeId="n" data={data} onUpdate={onUpdate} onClose={() => {}} />;
}

let page: Awaited<ReturnType<typeof renderForTest>>;
/**
 * Puts stored data through the same normalization before each render. A test that calls this twice
 * has to close the first page itself, since afterEach closes only the last one.
 */
async function show(stored: object): Promise<void> {
  const data = normalizeQuorvelStudioData(stored);
  const nodes = [{ id: 'n', type: 'quorvelStudio', position: { x: 0, y: 0 }, data }];
  useCanvasStore.setState({ nodes, edges: [], loadedProjectId: 'p' });
  page = await renderForTest(<Dock />);
}

// Each film in these tests is 8 seconds long, 640 by 360, at 30 frames per second.
beforeEach(() => {
  installTestBridge({
    'video:probeDuration': { success: true, durationSec: 8 },
    'keyframe:getVideoPreview': { success: true, videoInfo: { width: 640, height: 360, fps: 30 } },
  } as never);
  useToastStore.setState({ toasts: [] });
});
afterEach(() => page.close());

const image = (name: string) => ({ kind: 'image', assetUrl: `asset://p/${name}.png`, fileName: name });

test('pictures close up when one goes, and the user hears of it', async () => {
  await show({ mode: 'r2v', images: ['a', 'b', 'c'].map(image) });
  // The buttons are looked up at each call, because clearing a picture changes which of them are
  // there.
  const clear = (at: number) =>
    page.click(page.container.querySelectorAll<HTMLElement>('[aria-label="Clear"]')[at]!);
  // Nothing stands behind the last picture, so none moves and no toast is due.
  await clear(2);
  expect(useToastStore.getState().toasts).toHaveLength(0);
  await clear(0);
  // With c already gone, clearing a moves b from place 1 to place 0; the other seven of the eight
  // places are empty.
  expect(dataNow().images.map((slot) => slot?.fileName)).toEqual(['b', ...Array(7).fill(undefined)]);
  expect(useToastStore.getState().toasts).toHaveLength(1);
});

test('only as many pictures are asked for as can be used, and surplus ones can go', async () => {
  const tiles = () => page.container.querySelectorAll('.slot-tile').length;
  await show({ mode: 'r2v', images: [image('a')] });
  // One filled tile and four empty ones, up to the limit of five.
  expect(tiles()).toBe(5);
  await page.close();
  await show({ mode: 'r2v', images: ['a', 'b', 'c', 'd', 'e', 'f'].map(image) });
  // The sixth tile is there only because it holds a picture; once cleared, it goes together with
  // the notice.
  expect(tiles()).toBe(6);
  expect(page.container.textContent).toContain('At most 5 reference images');
  await page.click(page.container.querySelectorAll<HTMLElement>('[aria-label="Clear"]')[5]!);
  expect(tiles()).toBe(5);
  expect(page.container.textContent).not.toContain('At most 5');
});

const SOURCE = { kind: 'video', assetUrl: 'asset://p/boat.mp4', fileName: 'boat.mp4' };

test.each([
  ['a new node takes pace, length and frame of its film', {}, { fps: 30, length: 240, width: 640 }],
  ['what the user has set stays', { fps: 12, length: 97, width: 1280 }, { fps: 12, length: 97, width: 1280 }],
])('%s', async (_what, own, expected) => {
  await show({ mode: 'v2v', source: SOURCE, ...own });
  // The track appears only after the film has been probed, and the settings are taken over in an
  // effect of that same result.
  await vi.waitFor(() => expect(page.container.querySelector('.source-track')).not.toBeNull());
  // In the first case 8 seconds at 30 frames per second make a length of 240.
  expect(dataNow()).toMatchObject(expected);
  // A film sets them once. What looks like a new node is one that the user wants so.
  const own81 = { fps: 24, length: 81, width: 1280 };
  // These values look untouched, yet the node already records this film as the one that has set
  // them, so reopening must leave them alone.
  useCanvasStore.getState().patchNodeData('n', own81);
  await page.click(page.button('Fine-Grained Full-Parameter Video Edit'));
  await page.close();
  // The data is read before show replaces the nodes, so the second dock starts from what the first
  // one left, as after reopening a project.
  await show(dataNow());
  await vi.waitFor(() => expect(page.container.querySelector('.source-track')).not.toBeNull());
  expect(dataNow()).toMatchObject({ mode: 'mv2v', ...own81 });
});
