/*
 * Measures how much the page's thread works while a long list of recognised subtitles is scrolled
 * and edited. A sound file of tone bursts and a speech model for that tone are written first; then
 * the recogniser is switched on in the settings, its window opened and the recording chosen. Every
 * figure comes from one helper that repeats an action and keeps the costliest step. They are taken
 * in order on the same window: the release at the end needs the mouse button that the drag left
 * pressed.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { AppBridge } from '../bridge';
import type { TestWindow } from '../platform/desktop/testing';
import { startDoubles } from './doubles';
import { wav } from './doubles/media';
import { writeSpeechModel } from './doubles/speechModel';
import { startStudio } from './e2e/startStudio';
import type { Figure } from './figures';
import { type Clock, startClock } from './startClock';

/** That of the page. */
declare const appBridge: AppBridge;

const CUES = 2000;
const CUE_SEC = 1.5;
const TONE = 400;

/** A recording of fifty minutes whose subtitles are corrected: each figure is the dearest of many frames. */
export async function bench(): Promise<Figure[]> {
  const doubles = await startDoubles();
  const [folder, recording] = [join(doubles.home, 'models'), join(doubles.home, 'talk.wav')];
  writeSpeechModel(folder, { [TONE]: '灯塔的光扫过海面' });
  // Every 1.5 seconds begin with 0.4 seconds of tone and go on in silence: 1.6 s is heard (0.1
  // into its stretch), 2.0 s is not (0.5 into it).
  const isHeard = (time: number) => time % CUE_SEC < 0.4;
  const sound = wav(CUES * CUE_SEC, (time) =>
    isHeard(time) ? 0.2 * Math.sin(time * TONE * 2 * Math.PI) : 0,
  );
  writeFileSync(recording, sound);
  const studio = await startStudio(doubles);
  try {
    const main = await studio.window();
    await main.evaluate(async (modelPath) => {
      const answer = await appBridge.settings.get();
      if (!answer.success) throw new Error(answer.error);
      const localAsr = { enabled: true, modelPath, modelDownloaded: true };
      await appBridge.settings.save({ settings: { ...answer.data, localAsr } });
      await appBridge.tools.openAsrTool();
    }, folder);
    const window = await studio.window('/asr-tool');
    studio.choose(recording);
    await window.click('.tool-drop');
    await window.waitFor('.cue-wave__surface');
    await window.click('button:enabled ::-p-text(开始识别)');
    await window.waitFor('.cue');
    // The number that leads the heading goes into the names of the figures, so they tell how many
    // subtitles the window showed, not how many were planned.
    const count = Number.parseInt(await window.text('.tool-window__head h2'), 10);
    const clock = await startClock(window);
    const figure = (name: string, work: number): Figure => ({
      name: `${count.toLocaleString('en')} subtitles: work of the page for a frame that ${name}`,
      value: `${work.toFixed(1)} ms`,
      aim: 'under 16 ms',
    });
    return [
      figure('scrolls the list', await scroll(window, clock, '.cue-list')),
      figure('scrolls the waveform', await scroll(window, clock, '.cue-wave__surface')),
      figure('types a letter', await type(window, clock)),
      figure('drags a time', await drag(window, clock)),
      figure('lets it go', await release(window, clock)),
    ];
  } finally {
    await studio.quit();
    await doubles.stop();
  }
}

/** The dearest of many steps: what the page's thread works until each has been painted. */
async function dearest(
  { page }: TestWindow,
  clock: Clock,
  steps: number,
  act: (step: number) => Promise<void>,
): Promise<number> {
  let most = 0;
  for (let step = 0; step < steps; step++) {
    const before = await clock();
    await act(step);
    // An animation frame callback runs before its frame is painted. The timeout set within it runs
    // as a later task, so the second reading of the clock includes the painting.
    await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn))));
    // Steps of 4, 19 and 7 ms give 19, where a mean of 10 would hide the one that stutters.
    most = Math.max(most, (await clock()) - before);
  }
  return most;
}

async function centreOf({ page }: TestWindow, selector: string) {
  const { x, y, width, height } = (await (await page.waitForSelector(selector))!.boundingBox())!;
  return { x: x + width / 2, y: y + height / 2 };
}

async function scroll(window: TestWindow, clock: Clock, selector: string): Promise<number> {
  const { x, y } = await centreOf(window, selector);
  // The wheel acts on what lies under the pointer.
  await window.page.mouse.move(x, y);
  return dearest(window, clock, 60, () => window.page.mouse.wheel({ deltaY: 240 }));
}

async function type(window: TestWindow, clock: Clock): Promise<number> {
  await window.click('.cue__text');
  await window.page.keyboard.press('Enter');
  await window.waitFor('.cue .tl-input');
  const { keyboard } = window.page;
  const typed = await dearest(window, clock, 20, () => keyboard.type('a'));
  // The Enter that ends the editing is measured as a step of its own: letters at 6 ms and an Enter
  // at 11 ms give 11.
  const kept = await dearest(window, clock, 1, () => keyboard.press('Enter'));
  return Math.max(typed, kept);
}

async function drag(window: TestWindow, clock: Clock): Promise<number> {
  // The waveform is drawn in a shadow root, which selectors from the document do not reach. The
  // press lands three pixels inside the right edge of the selected cue, at half its height.
  const { x, y } = await window.evaluate(() => {
    const waveform = document.querySelector('.cue-wave__surface > div')!.shadowRoot!;
    const { right, top, height } = waveform.querySelector('[part~="cue-selected"]')!.getBoundingClientRect();
    return { x: right - 3, y: top + height / 2 };
  });
  const { mouse } = window.page;
  await mouse.move(x, y);
  await mouse.down();
  // Step 0 stays where the button was pressed, and the last step is 39 pixels further right. The
  // button stays down.
  return dearest(window, clock, 40, (step) => mouse.move(x + step, y));
}

const release = (window: TestWindow, clock: Clock) => dearest(window, clock, 1, () => window.page.mouse.up());
