// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { renderForTest } from '../renderForTest';
import { IconButton } from './Button';
import { Dialog } from './Dialog';

test('Escape leaves a dialog at once, though a tooltip lies over it', async () => {
  const onClose = vi.fn();
  const view = await renderForTest(
    <Dialog title="Delete" onClose={onClose}>
      <IconButton label="Undo">↶</IconButton>
    </Dialog>,
  );
  // Focus opens the tooltip, so no pointer has to be played.
  await act(async () => view.button('Undo').focus());
  // Makes sure the tooltip is really there; without it the Escape below would prove nothing.
  expect(document.querySelector('[role="tooltip"]')?.textContent).toBe('Undo');
  await act(async () => {
    view
      .button('Undo')
      .dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }));
  });
  // Once: the tooltip did not use up the key, and the dialog did not answer it twice.
  expect(onClose).toHaveBeenCalledOnce();
});
