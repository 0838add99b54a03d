// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ipcOk } from '../../../bridge';
import type { DialogueCastMember } from '../../../common/generation';
import { normalizeCharacter } from '../../../common/series';
import { installTestBridge } from '../../installTestBridge';
import { useCanvasStore, useProjectStore, useSettingsStore } from '../../stores';
import { useToastStore } from '../../widgets';
import { openPanelForTest } from '../openPanelForTest';

const voiceOf = (id: string) => `asset://p/${id}.wav`;
/**
 * The id doubles as the name, and the mute one gets an address too, so that voiceStatus is what
 * sets them apart.
 */
const character = (id: string, voiceStatus: 'ready' | 'missing' = 'ready') =>
  normalizeCharacter({ id, name: id, voiceStatus, referenceAudioUrl: voiceOf(id) });
/**
 * Takes its address from `voiceOf` as `character` does, so an entry compares equal to the one the
 * panel builds from that character.
 */
const member = (characterId: string, speakerIndex: number): DialogueCastMember => ({
  characterId,
  name: characterId,
  speakerIndex,
  referenceAudioUrl: voiceOf(characterId),
});

let page: Awaited<ReturnType<typeof openPanelForTest<'aiMultiDialogue'>>>;
// The stores outlive a single test, so what the panel reads is put back before it opens, with the
// list of characters already waiting behind the bridge.
beforeEach(() => {
  const characters = [character('Anna'), character('Bert'), character('Mute', 'missing')];
  installTestBridge({ 'series:listCharacters': ipcOk({ characters }) });
  useCanvasStore.setState({ saveCanvas: async () => true });
  useProjectStore.setState({ activeProject: { id: 'p' } as never });
  useSettingsStore.setState({
    availableModels: [{ id: 'indextts2-mc', displayName: '', type: 'voice-clone', tags: [], sortOrder: 1 }],
  });
  useToastStore.setState({ toasts: [] });
});
// The panel is closed first, so that it does not see its project vanish while still mounted.
afterEach(async () => {
  await page.close();
  useProjectStore.setState({ activeProject: null });
});

const script = () => page.field('Script');
/**
 * React listens at the root, so a key press that did not bubble would go unheard; the async `act`
 * lets state settle before the next check.
 */
const press = (key: string, more: KeyboardEventInit = {}) =>
  act(async () => script().dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, ...more })));
const offered = () => [...document.querySelectorAll('[role="option"]')].map((entry) => entry.textContent);

test('"@" offers those who have a voice, and puts the tag of the chosen one in its place', async () => {
  page = await openPanelForTest('aiMultiDialogue');
  await page.type(script(), '@');
  expect(offered()).toEqual(['Anna', 'Bert']);
  // An Enter that ends the composing of a character must choose nobody.
  await press('Enter', { isComposing: true });
  expect(page.data().cast).toEqual([]);
  // Up from the top of the list comes out at its last entry, Bert, who becomes speaker 1 of an
  // empty cast.
  await press('ArrowUp');
  await press('Enter');
  expect(page.data()).toMatchObject({ scriptText: '[s1]', cast: [member('Bert', 1)] });
  expect(offered()).toEqual([]);

  // Bert is in the cast already, so his second mention takes the same tag; `toMatchObject`
  // compares array lengths, so a second entry for him would fail.
  await page.type(script(), '[s1] hi\n@ber');
  await press('Tab');
  expect(page.data()).toMatchObject({ scriptText: '[s1] hi\n[s1]', cast: [{ characterId: 'Bert' }] });
});

test('a ninth speaker is refused, and the text stays', async () => {
  // Ids 0 to 7 speak as 1 to 8; Anna is not among them, so she would need a ninth place.
  const cast = Array.from({ length: 8 }, (_, at) => member(`${at}`, at + 1));
  page = await openPanelForTest('aiMultiDialogue', { cast });
  await page.type(script(), '@Anna');
  await press('Enter');
  expect(page.data()).toMatchObject({ scriptText: '@Anna', cast });
  expect(useToastStore.getState().toasts[0]?.message).toBe('At most 8 characters');
});
