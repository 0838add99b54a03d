/*
 * Drives the subtitle tool and the keyframe tool in their own windows, with films that ffmpeg
 * makes on the spot. Tones take the place of speech, and a model written for the test turns their
 * pitch into sentences. The tests share one program and one home folder and build on each other:
 * the third needs the subtitle window that the first has left open with its film and its
 * ferry_2.srt, and the cuts.mp4 of the second.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { runFfmpeg } from '../../main/media';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { type Doubles, startDoubles } from '../doubles';
import { writeSpeechModel } from '../doubles/speechModel';
import { findFaults } from './findFaults';
import { startStudio } from './startStudio';

/** That of the page. */
declare const appBridge: AppBridge;

let doubles: Doubles;
let studio: TestProgram;
let film: string;

/** What is said, and when it begins: half a minute of film. */
const SPEECH = { 400: '船要开了', 800: '再等一等', 1600: '我答应过她' };
/**
 * The frequencies have to be keys of SPEECH: the tone of 400 Hz at second 1 is to be heard as
 * 船要开了.
 */
const SAID: [start: number, hertz: number][] = [
  [1, 400],
  [4, 800],
  [25, 1600],
];

beforeAll(async () => {
  doubles = await startDoubles();
  film = join(doubles.home, 'ferry.mp4');
  // [1, 400] becomes sin(2*PI*400*t)*between(t\,1\,1.5), half a second of sound. The backslashes
  // keep ffmpeg from reading the commas as the end of the filter.
  const tones = SAID.map(([start, hertz]) => `sin(2*PI*${hertz}*t)*between(t\\,${start}\\,${start + 0.5})`);
  const sound = `aevalsrc=0.2*(${tones.join('+')}):sample_rate=16000:duration=30`;
  const picture = 'color=blue:size=160x90:rate=10:duration=30';
  await runFfmpeg(['-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', sound, film]);
  studio = await startStudio(doubles);
});
afterAll(async () => {
  await studio.quit();
  await doubles.stop();
});

async function openTool(): Promise<TestWindow> {
  const models = join(doubles.home, 'models');
  writeSpeechModel(models, SPEECH);
  const main = await studio.window();
  await main.evaluate(async (modelPath) => {
    const answer = await appBridge.settings.get();
    if (!answer.success) throw new Error(answer.error);
    const localAsr = { enabled: true, modelPath, modelDownloaded: true };
    await appBridge.settings.save({ settings: { ...answer.data, localAsr } });
    await appBridge.tools.openAsrTool();
  }, models);
  return studio.window('/asr-tool');
}

/** The right edge of the chosen cue on the waveform, and the middle of it. */
async function edgeOfCue(window: TestWindow) {
  // The waveform lives in a shadow root, which a selector from the document does not enter, so it
  // is waited for by hand. The ~= matches one word among the names in part.
  await window.page.waitForFunction(() => {
    const waveform = document.querySelector('.cue-wave__surface > div')?.shadowRoot;
    return waveform?.querySelector('[part~="cue-selected"]');
  });
  return window.evaluate(() => {
    const waveform = document.querySelector('.cue-wave__surface > div')!.shadowRoot!;
    const { right, top, height } = waveform.querySelector('[part~="cue-selected"]')!.getBoundingClientRect();
    // Three pixels inside the edge, so that the press still lands on the cue, where its end can be
    // dragged.
    return { x: right - 3, y: top + height / 2 };
  });
}

test('a film with speech becomes subtitles, which are corrected and lie beside it', async () => {
  // Somebody has written some by hand before.
  writeFileSync(join(doubles.home, 'ferry.srt'), 'by hand');
  let window = await openTool();
  studio.choose(film);
  await window.click('.tool-drop');
  await window.click('button:enabled ::-p-text(开始识别)');
  await window.waitFor('.tool-window__head ::-p-text(3 条字幕)');
  expect(await findFaults(window)).toEqual([]);
  const { keyboard, mouse } = window.page;

  // By double click, as with the keys: Enter opens the next one, and Escape leaves it as it was.
  const text = await (await window.page.waitForSelector('.cue:nth-child(1) .cue__text'))!.boundingBox();
  await mouse.click(text!.x + 10, text!.y + 10, { count: 2 });
  await keyboard.type('船就要开了');
  await keyboard.press('Enter');
  await keyboard.press('ArrowDown');
  await keyboard.press('Enter');
  await window.waitFor('.cue:nth-child(2) input');
  await keyboard.type('x');
  await keyboard.press('Escape');
  await window.waitFor('.cue:nth-child(2) ::-p-text(再等一等)');

  // A cue plays alone, and ends by itself.
  await window.click('.cue:nth-child(2) button');
  // The cue begins at 4 and the film runs to 30, so a pause between 4.1 and 5 means that it played
  // and then stopped by itself. A film that has not started yet does not pass.
  await window.page.waitForFunction(() => {
    const { paused, currentTime } = document.querySelector<HTMLVideoElement>('.subtitles-film video')!;
    return paused && currentTime > 4.1 && currentTime < 5;
  });

  // A hundred pixels are a second.
  const before = await window.text('.cue:nth-child(2) time');
  const { x, y } = await edgeOfCue(window);
  await mouse.move(x, y);
  await mouse.down();
  await mouse.move(x + 100, y, { steps: 5 });
  await mouse.up();
  await window.page.waitForFunction(
    (old) => document.querySelector('.cue:nth-child(2) time')?.textContent !== old,
    {},
    before,
  );

  // The window is closed over a text that is still being typed. All comes back with the film.
  await window.page.focus('.cue-list');
  await keyboard.press('ArrowDown');
  await keyboard.press('Enter');
  await window.waitFor('.cue:nth-child(3) input');
  await keyboard.type('我答应过他');
  await window.close();
  window = await openTool();
  studio.choose(film);
  await window.click('.tool-drop');
  await window.waitFor('.cue:nth-child(3) ::-p-text(我答应过他)');

  await window.click('.tool-window__foot ::-p-text(导出 SRT)');
  await window.waitFor('.tool-path ::-p-text(ferry_2.srt)');
  expect(readFileSync(join(doubles.home, 'ferry.srt'), 'utf8')).toBe('by hand');
  const subtitles = readFileSync(join(doubles.home, 'ferry_2.srt'), 'utf8').split('\n\n');
  // A cue is a number, a time and then the text, so the last line is the text. trim drops a line
  // break at the end of the last block, which would otherwise yield an empty line.
  expect(subtitles.map((cue) => cue.trim().split('\n').at(-1))).toEqual([
    '船就要开了',
    '再等一等',
    '我答应过他',
  ]);
  // An end of 00:00:05,600 gives 05 and 600, joined to 5.6. If the list showed 4.6 before the
  // drag, the difference is the one second of the hundred pixels.
  const end = Number(/--> 00:00:(\d+),(\d+)/.exec(subtitles[1]!)?.slice(1).join('.'));
  expect(end - Number(before.split(':').at(-1))).toBeCloseTo(1, 1);
});

test('the best frame of every scene lies in a folder, beside what was there', async () => {
  const cuts = join(doubles.home, 'cuts.mp4');
  const shots = ['black', 'white', 'black'].flatMap((colour) => {
    return ['-f', 'lavfi', '-i', `color=${colour}:size=320x180:rate=10:duration=2`];
  });
  await runFfmpeg([...shots, '-filter_complex', '[0][1][2]concat=n=3', cuts]);
  const folder = join(doubles.home, 'frames');
  mkdirSync(folder);
  writeFileSync(join(folder, 'keyframe_01_1.0s.png'), 'of another film');

  await (await studio.window()).evaluate(() => appBridge.tools.openKeyframeExtractor());
  const window = await studio.window('/keyframe-extractor');
  studio.choose(cuts);
  await window.click('.tool-drop');
  await window.click('.tool-job__name:enabled ::-p-text(关键帧导出)');
  await window.click('::-p-text(开始分析)');
  await window.waitFor('.tool-window__head ::-p-text(已选 3/3)');
  expect(await findFaults(window)).toEqual([]);
  // The second scene falls into two, and the last one is left out.
  await window.page.hover('.scene-card:nth-child(2)');
  // Scene two, from 2 to 4, becomes 2 to 3 and 3 to 4. That makes four cards, and the last scene
  // moves to the fourth.
  await window.click('.scene-card:nth-child(2) [aria-label="分割"]');
  await window.click('.scene-card:nth-child(4) [role="checkbox"]');
  // The frame of the third card lies at 3.5, the middle; one press goes on by a frame, a tenth of
  // a second at this rate, to the 3.6 in the file name.
  await window.page.focus('.scene-card:nth-child(3) input');
  await window.page.keyboard.press('ArrowRight');
  studio.choose(folder);
  await window.click('.tool-window__foot ::-p-text(导出选中 (3))');
  await window.waitFor('.saved-note ::-p-text(导出完成)');
  expect(readdirSync(folder).sort()).toEqual([
    'keyframe_01_1.0s.png',
    'keyframe_01_1.0s_2.png',
    'keyframe_02_2.5s.png',
    'keyframe_03_3.6s.png',
  ]);
});

test('corrections that no file holds are not lost to another file', async () => {
  const window = await studio.window('/asr-tool');
  await window.click('.cue:nth-child(3) .cue__text');
  await window.page.keyboard.press('Enter');
  await window.waitFor('.cue:nth-child(3) input');
  await window.page.keyboard.type('我答应过她们');
  // The press that asks for another film also ends the typing.
  studio.choose(join(doubles.home, 'cuts.mp4'));
  await window.click('.tool-source ::-p-text(更换文件)');
  // The cues must be seen to go before the film is chosen again, or the next wait could be met by
  // the old list.
  await window.page.waitForSelector('.cue', { hidden: true });
  studio.choose(film);
  await window.click('.tool-source ::-p-text(更换文件)');
  await window.waitFor('.cue:nth-child(3) ::-p-text(我答应过她们)');
  // They would go with another recognition.
  await window.click('button:enabled ::-p-text(开始识别)');
  // The dialog stands between the corrections and the new recognition; choosing the export writes
  // them out first, into the same ferry_2.srt.
  await window.click('[role="dialog"] ::-p-text(导出 SRT)');
  await window.page.waitForSelector('.cue:nth-child(3) ::-p-text(我答应过她们)', { hidden: true });
  expect(readFileSync(join(doubles.home, 'ferry_2.srt'), 'utf8')).toContain('我答应过她们');
});
