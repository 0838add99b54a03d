// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type AppSettings, DEFAULT_TTS_VOICES } from '../../../common/settings';
import { installTestBridge } from '../../installTestBridge';
import { useCanvasStore, useProjectStore, useSettingsStore } from '../../stores';
import { useToastStore } from '../../widgets';
import { openPanelForTest } from '../openPanelForTest';

/**
 * Just the part of the settings that the voices are read from, hence the cast. Each id also serves
 * as the name and as the file name of the sample.
 */
const settingsWith = (...ids: string[]) =>
  ({
    newApi: { ttsVoices: ids.map((id) => ({ id, name: id, previewUrl: `http://voices/${id}.mp3` })) },
  }) as unknown as AppSettings;

// The stores outlive a test, so what the tests build on is set anew before each one.
beforeEach(() => {
  installTestBridge();
  // useOfferedVoice warns whenever it replaces a voice, which several tests bring about on
  // purpose.
  vi.spyOn(console, 'warn').mockReturnValue();
  // No sound has a wave to draw.
  vi.spyOn(globalThis, 'fetch').mockRejectedValue(new Error('offline'));
  useCanvasStore.setState({ saveCanvas: async () => true });
  // With null settings useVoices gives undefined, so no voice is judged until a test puts settings
  // in.
  useSettingsStore.setState({ settings: null, availableModels: [], modelsLoading: false });
});
afterEach(() => vi.restoreAllMocks());

test('a voice that is not offered gives way to the first one, but not before the voices are known', async () => {
  const page = await openPanelForTest('aiAudio', { voice: 'anna', responseFormat: 'flac' });
  // The format has already changed here, while the voice still waits for the settings.
  expect(page.data()).toMatchObject({ voice: 'anna', responseFormat: 'wav' });
  // What the program offers while the service is away.
  await act(async () => useSettingsStore.setState({ settings: settingsWith(DEFAULT_TTS_VOICES[0]!.id) }));
  expect(page.data().voice).toBe('anna');
  // The id is in no list, so it serves as its own label.
  expect(page.container.querySelector('[role="combobox"][aria-label="Voice"]')?.textContent).toBe('anna');
  await act(async () => useSettingsStore.setState({ settings: settingsWith('bert', 'anna') }));
  // Being on the list is enough; anna need not come first.
  expect(page.data().voice).toBe('anna');
  await act(async () => useSettingsStore.setState({ settings: settingsWith('bert', 'carl') }));
  // Neither bert nor carl is built in, so this is a real list without anna, and its first entry
  // takes over.
  expect(page.data().voice).toBe('bert');
  await page.close();
});

test('a voice that the own gateway does not have gives way to one of its own, but not where it has spoken', async () => {
  // One string holds both ids. They count only while accountLoggedIn is false.
  const settings = { newApi: { ownVoices: 'alloy, nova' } } as AppSettings;
  useSettingsStore.setState({ settings });
  const voice = DEFAULT_TTS_VOICES[1]!.id;
  const made = await openPanelForTest('aiAudio', { voice, resultAudioPath: 'asset://p/audio/a.wav' });
  expect(made.data().voice).toBe(voice);
  // The raw id must not show up: useVoiceName also searches the listed voices, so a built-in one
  // keeps its name beside a gateway that lacks it.
  expect(made.container.textContent).not.toContain(voice);
  await made.close();
  const planned = await openPanelForTest('aiAudio', { voice });
  // Not alloy, the first entry: with own voices the replacement comes from toOwnVoice, which is
  // given the old id.
  expect(planned.data().voice).toBe('nova');
  await planned.close();

  // With an account nobody reads them.
  useProjectStore.setState({ accountLoggedIn: true });
  // Now ownVoicesOf gives an empty list and the built-in voices apply, among which this one is
  // found.
  const signedIn = await openPanelForTest('aiAudio', { voice });
  expect(signedIn.data().voice).toBe(voice);
  await signedIn.close();
  // beforeEach does not reset this flag, so it would leak into the tests below.
  useProjectStore.setState({ accountLoggedIn: false });
});

test("the program's own voices have names in the language of the window", async () => {
  // Without ttsVoices the list falls back to the built-in voices, whose names go through the
  // translation.
  useSettingsStore.setState({ settings: { newApi: {} } as AppSettings });
  const page = await openPanelForTest('aiAudio', { voice: DEFAULT_TTS_VOICES[2]!.id });
  const shown = page.container.querySelector('[role="combobox"][aria-label="Voice"]');
  expect(shown?.textContent).toBe('Middle-aged woman');
  await page.close();
});

test('a text that an agent wrote is shown, and stays away once it is deleted', async () => {
  const page = await openPanelForTest('aiAudio', { text: 'Hello' });
  const words = page.field('Text Content');
  expect(words.value).toBe('Hello');
  await page.type(words, '');
  expect(words.value).toBe('');
  // The agent's words came in `text`, so clearing the field has to empty that as well as `prompt`.
  expect(page.data()).toMatchObject({ prompt: '', text: '' });
  await page.close();
});

/** A browser that finds recordings as long as their names say. */
class MeasuredAudio {
  /**
   * Empty handlers, to be replaced by the code that measures the recording.
   */
  onloadedmetadata = () => {};
  onerror = () => {};
  duration = Number.NaN;
  /**
   * The length is read from the file name: 4.9.mp3 lasts 4.9 seconds, while broken.mp3 has no
   * digits and gives NaN.
   */
  set src(url: string) {
    this.duration = Number(/([\d.]+)\.mp3/.exec(url)?.[1]);
    // Answers a microtask later, as a real element never answers during the assignment; handlers
    // set right after it are still heard. NaN is falsy and leads to the error.
    queueMicrotask(() => (this.duration ? this.onloadedmetadata() : this.onerror()));
  }
  pause() {}
  load() {}
  removeAttribute() {}
  addEventListener() {}
}

// Both limits belong to the allowed range: 5 and 60 pass, 4.9 and 60.1 are refused.
test.each([
  ['4.9', 'Reference audio must be between 5 seconds and 1 minute'],
  ['5', undefined],
  ['60', undefined],
  ['60.1', 'Reference audio must be between 5 seconds and 1 minute'],
  ['broken', 'Failed to read audio file'],
])('a voice to clone from a recording of %s seconds', async (length, refusal) => {
  vi.stubGlobal('Audio', MeasuredAudio);
  useToastStore.setState({ toasts: [] });
  // The length becomes the id, the name and the file name of the single voice, so the option can
  // be found by it and the fake audio can read it.
  useSettingsStore.setState({ settings: settingsWith(length) });
  // A refused recording must leave exactly this in place.
  const before = { sourceAudioPath: 'asset://p/old.wav', audioSource: 'manual' } as const;
  const page = await openPanelForTest('aiVoiceClone', before);
  const select = page.container.querySelector<HTMLElement>('[role="combobox"][aria-label="Voice library"]')!;
  await act(async () => select.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })));
  // The options are looked up in the whole document, as the opened list need not lie inside the
  // panel's container.
  const option = [...document.querySelectorAll<HTMLElement>('[role="option"]')].find(
    ({ textContent }) => textContent === length,
  )!;
  await act(async () => {
    option.focus();
    option.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  });
  const taken = {
    sourceAudioPath: `http://voices/${length}.mp3`,
    audioSource: 'voice',
    sourceVoiceId: length,
  };
  expect(page.data()).toMatchObject(refusal ? before : taken);
  // Compares the whole list, so a refusal must give exactly one message and a success none.
  expect(useToastStore.getState().toasts.map(({ message }) => message)).toEqual(refusal ? [refusal] : []);
  await page.close();
  // restoreAllMocks takes back spies, not stubbed globals.
  vi.unstubAllGlobals();
});
