// @vitest-environment happy-dom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { installTestBridge } from '../../installTestBridge';
import { useSettingsStore } from '../../stores';
import { openPanelForTest } from '../openPanelForTest';
import { estimateTalkWork } from './talkLength';

beforeEach(() => {
  installTestBridge();
  // A request made through fetch fails at once, so the outcome does not depend on a network.
  vi.spyOn(globalThis, 'fetch').mockRejectedValue(new Error('offline'));
});

test.each([
  [30, '10m–18m'],
  [2, '1m–1m'],
])('a talking film of %i seconds takes %s', (seconds, minutes) => {
  expect(estimateTalkWork(seconds)).toBe(minutes);
});

test('a film needs its model, a face and a voice, and has a size whatever is typed', async () => {
  // With both inputs present, the empty model list is the one thing that holds the button back.
  useSettingsStore.setState({ availableModels: [] });
  const inputs = { sourceImageUrl: 'asset://p/face.png', sourceAudioPath: 'asset://p/100%.wav' };
  const page = await openPanelForTest('digitalHuman', { ...inputs, width: 640, height: 640 });
  expect(page.container.querySelector('[role="alert"]')?.textContent).toContain('infinitalk');
  expect(page.button('Generate Video').disabled).toBe(true);
  expect(page.container.textContent).toContain('→ 720×720');
  // Somebody who signs in meanwhile need not open it again.
  const model = { id: 'infinitalk', displayName: '', type: 'video' as const, tags: [], sortOrder: 1 };
  await act(async () => useSettingsStore.setState({ availableModels: [model] }));
  expect(page.button('Generate Video').disabled).toBe(false);
  // A stray "%" in a name is no reason to fail.
  expect(page.container.textContent).toContain('100%.wav');
  for (const [side, usual] of [
    ['Width', 720],
    ['Height', 1280],
  ] as const) {
    // Zero counts as no size, so the field has to return to its usual side.
    await page.type(page.field(side), '0');
    await act(async () => page.field(side).blur());
    expect(page.field(side).value).toBe(String(usual));
  }

  // Both sides are now 720×1280, which needs no adjusting, so the arrow is gone.
  expect(page.container.textContent).not.toContain('→');
  // The model is still there: losing one input is enough to disable the action.
  await page.click(page.button('Remove'));
  expect(page.button('Generate Video').disabled).toBe(true);
  await page.close();
});
