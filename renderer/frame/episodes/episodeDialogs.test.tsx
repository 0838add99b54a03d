// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { ipcFail } from '../../../bridge';
import type { ProjectRecord } from '../../../common/project';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { useProjectStore } from '../../stores';
import { useToastStore } from '../../widgets';
import { AddEpisodeDialog } from './EpisodeTitleDialog';

// Four presses of Enter run in a fixed order: without a title, while composing, on a button of the
// foot, and in the filled field. Just the last may reach the bridge, so the count of what was
// asked tells them apart.
test('Enter makes an episode from the title alone, and a refusal is told in a sentence', async () => {
  setUiLanguage('en');
  // The toast store outlives a render, and the list is compared whole further down, so it has to
  // start empty.
  useToastStore.setState({ toasts: [] });
  useProjectStore.setState({ activeProject: { id: 'p', seriesMode: 'multi' } as ProjectRecord });
  // The bridge answers with a refusal, so the one valid press ends in the failure path and not in
  // a new episode.
  const bridge = installTestBridge({ 'series:addEpisode': ipcFail('episodeLimitReached') });
  const onClose = vi.fn();
  const shown = await renderForTest(
    <AddEpisodeDialog projectId="p" onClose={onClose} onCreated={() => {}} />,
  );
  const field = document.querySelector<HTMLInputElement>('.tl-dialog input')!;
  const told = () => useToastStore.getState().toasts.map(({ message }) => message);
  const press = (target: HTMLElement, options: KeyboardEventInit = {}) =>
    act(async () => {
      target.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, ...options }));
    });

  await press(field);
  expect(told()).toEqual(['Episode title is required']);
  await shown.type(field, '雾');
  // Enter that confirms a candidate of an input method comes with isComposing. For a title such as
  // 雾 it ends the typing of the character and must not send the form.
  await press(field, { isComposing: true });
  // A keydown on a button of the foot bubbles up through the dialog too, and must not be taken for
  // Enter in the field.
  await press([...document.querySelectorAll<HTMLElement>('.tl-dialog__foot button')][0]!);
  expect(bridge.asked).toEqual([]);
  await press(field);
  expect(bridge.asked).toHaveLength(1);
  expect(told()).toContain('Maximum 24 episodes reached');
  // After the refusal the dialog stays with the title still in it, so the user need not type it
  // again.
  expect(onClose).not.toHaveBeenCalled();
  expect(field.value).toBe('雾');
  await shown.close();
});

test('while an episode is being made Escape does nothing, and a press beside the dialog leaves it', async () => {
  useProjectStore.setState({ activeProject: { id: 'p', seriesMode: 'multi' } as ProjectRecord });
  // This promise never settles, so from Enter on the dialog stays in the state of making for the
  // rest of the test.
  installTestBridge({ 'series:addEpisode': () => new Promise(() => {}) });
  const onClose = vi.fn();
  const shown = await renderForTest(
    <AddEpisodeDialog projectId="p" onClose={onClose} onCreated={() => {}} />,
  );
  const field = document.querySelector<HTMLInputElement>('.tl-dialog input')!;
  await shown.type(field, '雾');
  // The void drops the boolean that dispatchEvent returns, as act expects a callback that gives
  // nothing back.
  const send = (target: Element, event: Event) => act(async () => void target.dispatchEvent(event));
  await send(field, new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  await send(field, new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }));
  expect(onClose).not.toHaveBeenCalled();
  // Presses beside a dialog are heard once it stands.
  await act(async () => new Promise((resolve) => setTimeout(resolve)));
  const beside = document.querySelector('.tl-dialog__scrim')!;
  // A real press gives a pointerdown and then a click, so both are sent. The close must still be
  // counted once.
  await send(beside, new PointerEvent('pointerdown', { bubbles: true, button: 0 }));
  await send(beside, new MouseEvent('click', { bubbles: true }));
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  await shown.close();
});
