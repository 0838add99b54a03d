// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test } from 'vitest';
import { installTestBridge } from '../../installTestBridge';
import { renderForTest } from '../../renderForTest';
import { useVideoVudeziToolStore, useVudeziRunStore } from '../../stores';
import { BreakdownTool } from './BreakdownTool';

test('a breakdown that fails while the scenes are looked through says so in its closed card', async () => {
  installTestBridge();
  useVideoVudeziToolStore.setState({ videoPath: '/film.mp4', videoName: 'film.mp4' });
  const { container } = await renderForTest(<BreakdownTool query={new URLSearchParams()} />);
  act(() => container.querySelector<HTMLElement>('.tl-sense--seen')!.click());
  act(() => useVudeziRunStore.setState({ status: 'error', error: 'No credit' }));
  expect(container.querySelector('.tool-job:not([data-open])')!.textContent).toContain('No credit');
});
