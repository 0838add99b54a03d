// @vitest-environment happy-dom
import { act } from 'react';
import { createPortal } from 'react-dom';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { create } from 'zustand';
import type { CanvasNodeStatus } from '../../../common/canvas';
import { renderForTest } from '../../renderForTest';
import { GenerationPanel } from './GenerationPanel';

/**
 * The empty film counts as no result, so the panel begins without tabs and on its form.
 */
const START = { label: 'Fog', status: 'idle' as CanvasNodeStatus, errorMessage: '', film: '', isReady: true };
/**
 * Setting this store renders `Panel` again, so a test plays the canvas by patching it.
 */
const useNode = create(() => START);
/**
 * It leaves the store alone: an order changes no status until the test says so.
 */
const onGenerate = vi.fn(async () => true);

function Panel() {
  const { film, isReady, ...data } = useNode();
  return (
    <GenerationPanel
      node={{ nodeId: 'a', data, onUpdate: (patch) => useNode.setState(patch), onGenerate }}
      label="Film"
      placeholder=""
      tabNames={{ prompt: 'Prompt', result: 'Result' }}
      result={film}
      againFailed="The old film stays"
      action={{ label: 'Make', busyLabel: 'Making...', isReady }}
    >
      <textarea />
      {createPortal(<input type="search" />, document.body)}
    </GenerationPanel>
  );
}

let page: Awaited<ReturnType<typeof renderForTest>>;
beforeEach(async () => {
  // The mock outlives a single test, and the counts below start from zero.
  onGenerate.mockClear();
  useNode.setState(START);
  page = await renderForTest(<Panel />);
});
afterEach(() => page.close());

const change = (patch: Partial<typeof START>) => act(async () => useNode.setState(patch));
/**
 * Passing through "generating" matters: the panel takes a result for news when it turns from not
 * done to done. The second call in the first test brings the same film again and still opens it.
 */
const finish = async () => {
  await change({ status: 'generating' });
  await change({ status: 'done', film: 'sea.mp4' });
};
const field = () => page.container.querySelector('textarea');

test('the result opens by itself, but not under the hands of somebody who types', async () => {
  // The focus stays in the field after the typing, which holds the result back behind its tab.
  await page.type(field()!, 'more fog');
  await finish();
  expect(field()?.value).toBe('more fog');
  // A start forgets the earlier typing, so the next result may open.
  await page.click(page.button('Make'));
  await finish();
  expect(page.container.textContent).toContain('sea.mp4');
  expect(field()).toBeNull();
});

test('the work is started by the button or Ctrl and Enter, once, and only when all is there', async () => {
  const press = (options: object, target: Element = field()!) =>
    act(async () => {
      const event = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, ...options });
      target.dispatchEvent(event);
    });
  // Enter alone belongs to the text.
  await press({});
  // The search of a dialog that the panel has opened is none of its fields.
  await press({ ctrlKey: true }, document.querySelector('[type="search"]')!);
  expect(onGenerate).not.toHaveBeenCalled();
  await press({ ctrlKey: true });
  expect(onGenerate).toHaveBeenCalledTimes(1);
  // A key that is held down, and the second half of a double click, are no second wish.
  await press({ ctrlKey: true, repeat: true });
  await act(async () => {
    page.button('Make').dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }));
  });
  expect(onGenerate).toHaveBeenCalledTimes(1);
  // `isReady` is still true here, so it is the running work that stops the second order.
  await change({ status: 'generating' });
  await press({ ctrlKey: true });
  // Now it is the missing readiness that has to stop both the button and the keys.
  await change({ status: 'error', errorMessage: 'No light', isReady: false });
  expect(page.container.textContent).toContain('No light');
  expect(page.button('Make').disabled).toBe(true);
  await press({ ctrlKey: true });
  expect(onGenerate).toHaveBeenCalledTimes(1);
});

test('a failure over an earlier result is told on both tabs, and the old result is no news', async () => {
  // "done" together with a reason means that a further try failed and the old film was kept.
  await change({ status: 'done', film: 'sea.mp4', errorMessage: 'No light' });
  expect(field()).not.toBeNull();
  // The line break between the two leaves no trace in `textContent`, hence no space.
  expect(page.container.textContent).toContain('The old film staysNo light');
  await page.click(page.button('Result'));
  expect(page.container.textContent).toContain('The old film staysNo light');
  await page.click(page.button('Prompt'));
  await change({ status: 'error' });
  // With the status "error" the foot of the form tells the reason, and the warning above the form
  // must give way.
  expect(page.container.textContent?.match(/No light/g)).toHaveLength(1);
});
