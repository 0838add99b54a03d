// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { renderForTest } from '../../renderForTest';
import { Dialog } from '../Dialog';
import { UnifiedVideoPlayer } from './UnifiedVideoPlayer';

// The films are controlled with `playing={false}`, so a press does not start them and only calls
// `onPlayingChange`, whose calls are counted.
test('Space plays the film on top, and not while somebody types', async () => {
  const [onPage, inDialog] = [vi.fn(), vi.fn()];
  const film = (ask: () => void) => (
    <UnifiedVideoPlayer src="a.mp4" controls="below" playing={false} onPlayingChange={ask} />
  );
  const press = (target: EventTarget) =>
    act(async () => target.dispatchEvent(new KeyboardEvent('keydown', { key: ' ', bubbles: true })));

  const page = await renderForTest(
    <>
      <input />
      {film(onPage)}
    </>,
  );
  await press(document.querySelector('input')!);
  expect(onPage).not.toHaveBeenCalled();
  await press(document.body);
  expect(onPage).toHaveBeenCalledOnce();
  const dialog = await renderForTest(<Dialog title="Film">{film(inDialog)}</Dialog>);
  await press(document.body);
  // The press after the dialog opened reached the dialog's film alone: the page's count is still
  // the 1 from before.
  expect([onPage.mock.calls.length, inDialog.mock.calls.length]).toEqual([1, 1]);
  await dialog.close();
  await page.close();
});

test('a film of which only the sound can be played says so', async () => {
  const page = await renderForTest(<UnifiedVideoPlayer src="phone.mov" />);
  const film = document.querySelector('video')!;
  // A width of 0 at `loadedmetadata` is how the player knows that there is no picture, so it is
  // set before the event. As no `onError` is given, the player shows its own message.
  Object.defineProperty(film, 'videoWidth', { value: 0 });
  await act(async () => film.dispatchEvent(new Event('loadedmetadata')));
  expect(page.container.textContent).toMatch(/No preview/i);
  await page.close();
});
