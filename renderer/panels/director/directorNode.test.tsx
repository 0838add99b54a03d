// @vitest-environment happy-dom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { CanvasNode, CanvasNodeData } from '../../../common/canvas';
import { normalizeDirectorNodeData } from '../../../common/generation';
import { installTestBridge } from '../../installTestBridge';
import { renderForTest } from '../../renderForTest';
import { findCanvasNode, useCanvasStore } from '../../stores';
import { addAsset } from './addAsset';
import { LtxDirectorPropertiesPanel, ltxDirectorOutputSize } from './LtxDirectorPropertiesPanel';

type Director = CanvasNodeData['ltxDirector'];

const segments = [{ type: 'text', id: 'a', start: 48, length: 24, prompt: 'rain' }];
const director = (id: string): CanvasNode => ({
  id,
  type: 'ltxDirector',
  position: { x: 0, y: 0 },
  data: normalizeDirectorNodeData({ label: id, timelineData: { segments } }),
});
const dataOf = (id: string) => findCanvasNode(useCanvasStore.getState().nodes, id)!.data as Director;

beforeEach(() => {
  installTestBridge();
  // The second director is there to show that an edit meant for the first does not land in it.
  useCanvasStore.setState({ nodes: [director('one'), director('two')], edges: [], loadedProjectId: 'p' });
});

/**
 * Reads the node from the store and writes patches back to it, so an edit returns to the panel as
 * new data.
 */
function Panel() {
  const data = useCanvasStore(({ nodes }) => findCanvasNode(nodes, 'one')!.data as Director);
  const onUpdate = (patch: Partial<Director>) => useCanvasStore.getState().patchNodeData('one', patch);
  return (
    <LtxDirectorPropertiesPanel nodeId="one" data={data} onUpdate={onUpdate} onGenerate={async () => true} />
  );
}

test('a frame rate typed digit by digit leaves everything at its second, and what comes meanwhile', async () => {
  const page = await renderForTest(<Panel />);
  const field = page.container.querySelector<HTMLInputElement>('[aria-label="Frame Rate"]')!;
  // The field is empty and then 1 before it reaches 12; neither may move the segments for good.
  for (const typed of ['', '1', '12']) await page.type(field, typed);
  const picture = { type: 'image', name: 'boat.png', size: 7 } as const;
  // At 12 frames a second this gap is the first second of the film. The picture arrives between
  // two keystrokes, so the next digit must rescale the timeline as it is by then, not one
  // remembered from before.
  await act(() => addAsset('one', 'asset://p/boat.png', picture, { frameStart: 0, frameEnd: 12 }));
  await page.type(field, '120');
  // The picture's one second becomes 120 frames. The text segment's 240 and 120 are second 2 and a
  // length of one second, the same as 48 and 24 at a rate of 24.
  expect(dataOf('one')).toMatchObject({
    frame_rate: 120,
    duration_seconds: 5,
    duration_frames: 600,
    timelineData: {
      segments: [
        { fileName: 'boat.png', start: 0, length: 120 },
        { start: 240, length: 120 },
      ],
      normalDurationFrames: 600,
    },
  });
  await page.close();
});

test('an empty timeline without a prompt cannot be ordered, nor can one with a forbidden sign', async () => {
  const page = await renderForTest(<Panel />);
  const generate = () => page.button('Generate').disabled;
  // Merges into the current timeline, so fields that are not named keep their values.
  const show = (timeline: object) =>
    useCanvasStore
      .getState()
      .patchNodeData('one', { timelineData: { ...dataOf('one').timelineData, ...timeline } });
  expect(generate()).toBe(false);
  show({ segments: [{ ...segments[0], prompt: 'rain | wind' }] });
  // The store is changed outside of act, so the panel may follow a moment later.
  await vi.waitFor(() => expect(generate()).toBe(true));
  expect(page.container.textContent).toContain('cannot contain "|"');
  show({ segments: [] });
  // The button is already disabled by the pipe. Waiting for the message to go first makes sure the
  // check below sees the empty timeline.
  await vi.waitFor(() => expect(page.container.textContent).not.toContain('cannot contain "|"'));
  expect(generate()).toBe(true);
  await page.close();
});

// A custom size wins over the ratio passed in, here 9:16, and gives its own; without one, that
// ratio decides the size.
test.each([
  [1920, 1080, { width: 1920, height: 1080, resolution: '1080p', ratio: '16:9' }],
  [0, 0, { width: 720, height: 1280, resolution: '720p', ratio: '9:16' }],
])('a frame of %i × %i', (custom_width, custom_height, shown) => {
  expect(ltxDirectorOutputSize({ custom_width, custom_height }, '9:16')).toEqual(shown);
});

test('a film lands in the node it was picked for, with what was edited meanwhile', async () => {
  // The promise runs its callback at once, so `answer` is the real resolver before the film is
  // added.
  let answer = (_seconds: number) => {};
  const measured = new Promise<number>((resolve) => {
    answer = resolve;
  });
  installTestBridge({
    'video:probeDuration': async () => ({ success: true, durationSec: await measured }),
  });
  const boat = { type: 'video', name: 'boat.mp4', size: 7 } as const;
  const added = addAsset('one', 'asset://p/boat.mp4', boat, { frameStart: 0, frameEnd: 48 });
  // Both changes come while the measuring still waits: another node is chosen, and the rate
  // becomes 10.
  useCanvasStore.getState().choose(['two']);
  useCanvasStore.getState().patchNodeData('one', { frame_rate: 10 });
  answer(3);
  await added;
  // Three seconds at the new rate are 30 frames, which shows that the rate is read when the edit
  // is made and not when the film was picked.
  expect(dataOf('one').timelineData.segments).toMatchObject([
    { type: 'video', start: 0, length: 30, videoDurationFrames: 30, fileName: 'boat.mp4', fileSize: 7 },
    { id: 'a' },
  ]);
  expect(dataOf('two').timelineData.segments).toHaveLength(1);
});
