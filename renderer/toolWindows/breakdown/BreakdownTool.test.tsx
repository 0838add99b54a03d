// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test } from 'vitest';
import { ipcOk } from '../../../bridge';
import { installTestBridge } from '../../installTestBridge';
import { renderForTest } from '../../renderForTest';
import { useVideoVudeziToolStore, useVudeziRunStore } from '../../stores';
import { BreakdownTool } from './BreakdownTool';

test('a breakdown that fails while the scenes are looked through says so in its closed card', async () => {
  installTestBridge({ 'keyframe:cancel': ipcOk() });
  // The stores live outside the component, so the film has to be set before rendering for the
  // window to open with it.
  useVideoVudeziToolStore.setState({ videoPath: '/film.mp4', videoName: 'film.mp4' });
  const { container, close } = await renderForTest(<BreakdownTool query={new URLSearchParams()} />);
  // The breakdown is the open job at first. This click turns to the scenes, so its card is closed
  // when the failure comes.
  act(() => container.querySelector<HTMLElement>('.tl-sense--seen')!.click());
  act(() => useVudeziRunStore.setState({ status: 'error', error: 'No credit' }));
  expect(container.querySelector('.tool-job:not([data-open])')!.textContent).toContain('No credit');
  await close();
});

test('that another film must wait is said no longer than the breakdown goes on', async () => {
  installTestBridge({ 'keyframe:cancel': ipcOk() });
  // The dropped file is made up and has no place on a disk, so the bridge is made to name one.
  appBridge.file.getPathForFile = () => '/other.mp4';
  useVideoVudeziToolStore.setState({ videoPath: '/film.mp4', videoName: 'film.mp4' });
  useVudeziRunStore.setState({ status: 'foreground', error: '' });
  const { container, close } = await renderForTest(<BreakdownTool query={new URLSearchParams()} />);
  // A plain event has no `dataTransfer`, so it is added by hand. It must bubble to reach React's
  // listener at the root.
  const drop = new Event('drop', { bubbles: true });
  Object.assign(drop, { dataTransfer: { files: [new File([], 'other.mp4')], types: ['Files'] } });
  const refusal = () => container.querySelector('[role="alert"]')?.textContent ?? '';
  await act(async () => void container.querySelector('.tool-window')!.dispatchEvent(drop));
  expect(refusal()).toContain('under way');
  // The end of the run, not another drop, has to take the refusal away.
  act(() => useVudeziRunStore.setState({ status: 'done', reportMarkdown: '# Report' }));
  expect(refusal()).toBe('');
  await close();
});
