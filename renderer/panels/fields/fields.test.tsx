// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { create } from 'zustand';
import { renderForTest } from '../../renderForTest';
import { useCanvasStore } from '../../stores';
import { NumberField } from '../../widgets';
import { usePartedPrompt } from '.';

/**
 * `RateForm` keeps the quotient of frames and rate, here 240 / 24 = 10.
 */
const START = { prompt: 'sea | waves', rate: 24, frames: 240 };
/** The data of a node. */
const useNode = create(() => START);

let page: Awaited<ReturnType<typeof renderForTest>>;
/**
 * Takes the place of the store's own save, so that a test can count the calls.
 */
const saveCanvas = vi.fn(async () => true);
beforeEach(() => {
  // A delayed save then runs only when a test moves the clock.
  vi.useFakeTimers();
  useCanvasStore.setState({ saveCanvas });
  useNode.setState(START);
});
afterEach(async () => {
  await page.close();
  vi.useRealTimers();
});

function PromptForm() {
  const { typed, change } = usePartedPrompt({
    stored: useNode((node) => node.prompt),
    write: (prompt) => useNode.setState({ prompt }),
    split: (text) => text.split(' | '),
    // Blank parts are dropped, so ['', 'waves'] is stored as "waves". Splitting that again would
    // put "waves" first: the stored text alone can't tell which field was empty.
    join: (parts) => parts.flatMap((part) => part.trim() || []).join(' | '),
  });
  // A prompt of one part has nothing at position 1, so the second field falls back to an empty
  // text.
  return [0, 1].map((at) => (
    <textarea
      key={at}
      value={typed[at] ?? ''}
      onChange={({ target }) => change(typed.with(at, target.value))}
    />
  ));
}

test('words stay as they are typed until somebody else writes the prompt', async () => {
  page = await renderForTest(<PromptForm />);
  const [scene, motion] = page.container.querySelectorAll('textarea');
  const shown = () => [scene!.value, motion!.value];
  await page.type(scene!, 'sea ');
  expect(shown()).toEqual(['sea ', 'waves']);
  // The store now holds a single part, yet the fields must not shift: what was typed counts, not
  // the stored text split anew.
  await page.type(scene!, '');
  expect(useNode.getState().prompt).toBe('waves');
  // Both edits fall within the delay and lead to one save.
  await act(() => vi.advanceTimersByTimeAsync(500));
  expect(saveCanvas).toHaveBeenCalledOnce();
  expect(shown()).toEqual(['', 'waves']);
  // This write doesn't come from the form, so it replaces the typed words.
  await act(async () => useNode.setState({ prompt: 'wood | wind' }));
  expect(shown()).toEqual(['wood', 'wind']);
});

function RateForm() {
  const node = useNode();
  return (
    <NumberField
      label="rate"
      value={node.rate}
      min={10}
      max={60}
      basis={node}
      onChange={(rate, before) => useNode.setState({ rate, frames: (before.frames / before.rate) * rate })}
    />
  );
}

test('a number can be typed digit by digit, and each digit counts from the data before the typing', async () => {
  page = await renderForTest(<RateForm />);
  const field = page.container.querySelector('input')!;
  // 3 is below the minimum, so the node gets 10 and 240 / 24 * 10 = 100 frames, while the field
  // goes on showing the digit.
  await page.type(field, '3');
  expect(field.value).toBe('3');
  expect(useNode.getState()).toMatchObject({ rate: 10, frames: 100 });
  await page.type(field, '30');
  expect(useNode.getState()).toMatchObject({ rate: 30, frames: 300 });
  // An emptied field brings back the data from before the typing, not the last valid number.
  await page.type(field, '');
  expect(useNode.getState()).toMatchObject({ rate: 24, frames: 240 });
  await act(async () => field.blur());
  expect(field.value).toBe('24');
});
