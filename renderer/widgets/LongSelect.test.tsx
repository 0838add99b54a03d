// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { renderForTest } from '../renderForTest';
import { Select } from './Select';

// The value prop stays 'v1' throughout because onChange is a mock, so each round starts again from
// Voice 1.
test('a long list is chosen from by its keys', async () => {
  // With only Date faked the clock stands still, so all letters of one round fall into the same
  // word.
  vi.useFakeTimers({ toFake: ['Date'] });
  // happy-dom lays nothing out and would report no height.
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(300);
  const onChange = vi.fn();
  const options = Array.from({ length: 5000 }, (_, at) => ({
    value: `v${at}`,
    label: `Voice ${at}`,
    group: at % 2 ? 'Odd' : 'Even',
    disabled: at === 4998,
  }));
  const view = await renderForTest(<Select label="Voice" value="v1" options={options} onChange={onChange} />);
  const button = view.container.querySelector('button')!;
  expect(button.textContent).toBe('Voice 1');
  const press = (key: string) =>
    act(async () => {
      // Until the list is open there is no listbox, so the first key goes to the button.
      const target = document.querySelector('[role="listbox"]') ?? button;
      target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
    });
  const choose = async (...keys: string[]) => {
    // The leading ArrowDown just opens the list; it doesn't move the mark.
    for (const key of ['ArrowDown', ...keys, 'Enter']) await press(key);
    return onChange.mock.lastCall?.[0];
  };
  expect(await choose('ArrowDown')).toBe('v3');
  expect(await choose(...'voice 4711')).toBe('v4711');
  // Over the name of a group, and over what cannot be chosen.
  expect(await choose('ArrowUp')).toBe('v4996');
  expect(await choose('End')).toBe('v4999');
  expect(document.querySelectorAll('[role="option"]').length).toBeLessThan(100);
  await view.close();
  vi.useRealTimers();
});
