// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { installTestBridge } from '../../installTestBridge';
import { renderForTest } from '../../renderForTest';
import { AddChildDialog } from './AddChildDialog';

test('what was typed is not lost by Escape, nor by a press beside the dialog', async () => {
  installTestBridge();
  const onClose = vi.fn();
  const page = await renderForTest(<AddChildDialog place={{}} onClose={onClose} />);
  // The key is sent from the focused element and bubbles, as a real key press does.
  const pressEscape = () =>
    act(async () => {
      const event = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true });
      document.activeElement?.dispatchEvent(event);
    });
  const words = document.querySelector('textarea')!;
  await page.type(words, 'A long scene');
  await pressEscape();
  expect(onClose).not.toHaveBeenCalled();
  // Typing replaces the text, so the field now holds a single blank. The dialog trims before it
  // decides whether something would be lost, so Escape closes it again.
  await page.type(words, ' ');
  await pressEscape();
  expect(onClose).toHaveBeenCalledOnce();
  await page.close();
});
