// @vitest-environment happy-dom
import { act, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { renderForTest } from '../renderForTest';
import { Button } from './Button';
import { Dialog } from './Dialog';

const start = vi.fn();

/**
 * Without a field to begin with, the dialog itself takes the focus, which Enter needs to reach the
 * main button.
 */
function Question() {
  const main = (
    <Button tone="primary" onClick={start}>
      Start
    </Button>
  );
  return <Dialog title="Film" footer={main} />;
}

function Page() {
  const [isAsked, ask] = useState(false);
  return isAsked ? <Question /> : <Button onClick={() => ask(true)}>Render</Button>;
}

/**
 * Sent to whatever has the focus, as a real key is; it must bubble to reach React's handlers.
 */
const press = (more: KeyboardEventInit) =>
  act(async () => {
    const key = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, ...more });
    document.activeElement!.dispatchEvent(key);
  });

test('Enter does the main action of a dialog that the user has opened', async () => {
  const shown = await renderForTest(<Page />);
  // The dialog reads its opener from the focus while it first renders, and listens for Enter only
  // if that is a button.
  shown.button('Render').focus();
  await shown.click(shown.button('Render'));
  // The key that opened it is still down.
  await press({ repeat: true });
  expect(start).not.toHaveBeenCalled();
  await press({});
  expect(start).toHaveBeenCalledOnce();
  await shown.close();
});

test('a dialog that comes by itself takes no key that was meant for something else', async () => {
  // The mock is shared, and the test before has already called it once.
  start.mockClear();
  const shown = await renderForTest(<Question />);
  await press({});
  expect(start).not.toHaveBeenCalled();
  await shown.close();
});

const behind = vi.fn();

function Left() {
  const [isOpen, setOpen] = useState(true);
  if (!isOpen) return <Button onClick={behind}>Behind</Button>;
  return <Dialog title="Film" footer={<Button onClick={() => setOpen(false)}>Done</Button>} />;
}

test('a double click that closes a dialog presses nothing behind it', async () => {
  const shown = await renderForTest(<Left />);
  // `detail` is the number of the click in a quick row: 2 is the second half of a double click.
  const click = (name: string, detail: number) =>
    act(async () => {
      shown.button(name).dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
    });
  await click('Done', 1);
  await click('Behind', 2);
  expect(behind).not.toHaveBeenCalled();
  // A first click ends the dialog's guard, so this one and the second click after it both count.
  await click('Behind', 1);
  await click('Behind', 2);
  expect(behind).toHaveBeenCalledTimes(2);
  await shown.close();
});
