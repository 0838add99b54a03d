// @vitest-environment happy-dom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ModelType } from '../../../common/settings';
import { installTestBridge } from '../../installTestBridge';
import { renderForTest } from '../../renderForTest';
import { useCanvasStore, useSettingsStore } from '../../stores';
import { useToastStore } from '../../widgets';
import { openPanelForTest } from '../openPanelForTest';
import { AiMusicDock } from './AiMusicDock';

/**
 * Takes the place of the store's order action and answers true, as if the order had gone out. All
 * tests share it, so its calls are cleared before each one.
 */
const generateNode = vi.fn(async () => true);
beforeEach(() => {
  installTestBridge();
  generateNode.mockClear();
  useToastStore.setState({ toasts: [] });
  // The panel's orders end in the mock, and saving succeeds without doing anything.
  useCanvasStore.setState({ generateNode, saveCanvas: async () => true });
  // The music model has to be in the list, or the panel would close its button and hide the model
  // setting.
  const model = { id: 'ace-step-1.5', displayName: 'Music', type: 'sfx' as const, tags: [], sortOrder: 1 };
  useSettingsStore.setState({ availableModels: [model], modelsLoading: false });
});

test('what is typed stays until the field is left; the node holds what can be made of it', async () => {
  const page = await openPanelForTest('aiMusic');
  // Each row gives the field's name, the whole content after each step of typing, what it shows
  // once left, and what the node holds. The rows run on one open panel, so the last one clears the
  // seed that the row before it has set.
  for (const [label, keys, shown, stored] of [
    ['BPM', ['9', '95'], '95', { bpm: 95 }],
    ['Duration', ['300'], '240', { duration: 240 }],
    ['Tags', ['retro', 'retro,', 'retro, ', 'retro, calm，'], 'retro, calm', { tags: ['retro', 'calm'] }],
    ['Seed', ['3000000000'], '2147483647', { seed: 2_147_483_647 }],
    ['Seed', [''], '', { seed: undefined }],
  ] as const) {
    const field = page.field(label);
    for (const typed of keys) {
      await page.type(field, typed);
      expect(field.value).toBe(typed);
    }
    // Read before the field is left: 240 is already stored while the field still says 300.
    expect(page.data()).toMatchObject(stored);
    await act(async () => field.blur());
    expect(field.value).toBe(shown);
  }
  await page.close();
});

test('each panel offers the models that can do its work, and says when the chosen one is none of them', async () => {
  const model = (id: string, type: ModelType) => ({ id, displayName: id, type, tags: [], sortOrder: 1 });
  const sounds = ['whoosh', 'ace-step-1.5'].map((id) => model(id, 'sfx'));
  const films = ['quorvel-studio', 'ltx2.3-director', 'film-1'].map((id) => model(id, 'video'));
  useSettingsStore.setState({ availableModels: [...sounds, ...films] });
  // A row holds the kind, the stored model, the expected options and whether the notice appears.
  // "whoosh" is in the list, yet the music panel tells of it because it takes one model alone. An
  // empty model is not reported, and the two studio and director models are not offered for
  // aiVideo.
  for (const [kind, stored, offered, isTold] of [
    ['aiMusic', 'whoosh', ['ace-step-1.5'], true],
    ['aiSfx', 'whoosh', ['whoosh'], false],
    ['aiVideo', '', ['film-1'], false],
    ['aiVideo', 'film-0', ['film-1'], true],
  ] as const) {
    const page = await openPanelForTest(kind, { model: stored });
    // Searched in the whole document, so every panel is closed before the next one opens.
    const field = document.querySelector<HTMLElement>('[role="combobox"][aria-label="Model"]')!;
    await page.click(field);
    expect([...document.querySelectorAll('[role="option"]')].map((id) => id.textContent)).toEqual(offered);
    expect(page.container.textContent?.includes('no longer among the models')).toBe(isTold);
    await page.close();
  }
});

test('a piece that is not complete is not ordered, and the first thing missing is named', async () => {
  const page = await openPanelForTest('aiMusic');
  const press = () => page.click(page.button('Generate Music'));
  // Caption and lyrics are both empty here, yet this press adds one message, the one about the
  // description.
  await press();
  await page.type(page.field('Music Description'), 'calm');
  await press();
  expect(useToastStore.getState().toasts.map(({ message }) => message)).toEqual([
    'Music description is required',
    'Lyrics are required',
  ]);
  // Two presses have been refused by now, and neither may have reached the store.
  expect(generateNode).not.toHaveBeenCalled();
  // A mark for a piece without singing is enough to count as lyrics.
  await page.type(page.field('Lyrics'), '[Instrumental]');
  await press();
  expect(generateNode).toHaveBeenCalledOnce();
  // Without an account the list is empty, and tells nothing.
  const other = { id: 'sfx-1', displayName: 'Sounds', type: 'sfx' as const, tags: [], sortOrder: 1 };
  // An empty list leaves the button open; a list that has a model, but not the one for music,
  // closes it.
  for (const [availableModels, isClosed] of [[[], false] as const, [[other], true] as const]) {
    await act(async () => useSettingsStore.setState({ availableModels: [...availableModels] }));
    expect(page.button('Generate Music').disabled).toBe(isClosed);
  }
  await page.close();
});

test('a sentence for the music outlives its dock and a model that fails', async () => {
  // Null is the answer of a fill that has failed.
  const fillAiMusic = vi.fn(async () => null);
  useCanvasStore.setState({ fillAiMusic });
  const panel = await openPanelForTest('aiMusic');
  const open = () =>
    renderForTest(<AiMusicDock nodeId="n" data={panel.data()} onUpdate={() => {}} onClose={() => {}} />);
  const sentence = (dock: Awaited<ReturnType<typeof open>>) => dock.container.querySelector('textarea')!;
  // The dock is closed and mounted anew, so the sentence can't come from the component's own
  // state.
  let dock = await open();
  await dock.type(sentence(dock), 'a waltz');
  await dock.close();
  dock = await open();
  expect(sentence(dock).value).toBe('a waltz');
  await dock.click(dock.button('Send message'));
  expect(fillAiMusic).toHaveBeenCalledWith(expect.objectContaining({ nodeId: 'n', prompt: 'a waltz' }));
  expect(dock.container.querySelector('[role="alert"]')?.textContent).toBe('Generation failed');
  expect(sentence(dock).value).toBe('a waltz');
  // Since the sentence outlives the dock, it is emptied here, or it would still be there for a
  // later dock of node "n".
  await dock.type(sentence(dock), '');
  await dock.close();
  await panel.close();
});
