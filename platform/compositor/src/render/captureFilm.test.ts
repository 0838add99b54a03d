/*
 * Runs the film's capture against a stub page and an opener that throws prepared errors, to pin
 * down which failed starts are tried again. The film is drained to its end, so its picture count
 * or its error is the result.
 */
import { expect, test } from 'vitest';
import type { Composition } from '../composition/Composition';
import type { FramePage } from '../engine/Engine';
import { Problem } from '../Problem';
import { captureFilm } from './captureFilm';
import { planRender } from './RenderPlan';

// Short enough for one browser.
const second = { start: 0, duration: 1, media: [] as Composition['media'] } as Composition;
/**
 * One second at 10 fps gives 10 frames, fewer than the 20 of a JPEG range: one range, and so one
 * browser on any machine.
 */
const plan = planRender(second, { fps: 10, quality: 'draft', format: 'mp4', workers: 1 });
const page: FramePage = {
  frame: async (time) => new Uint8Array([time * 10]),
  volumes: async () => ({}),
  close: async () => {},
};

test.each([
  ['one that breaks while it starts is replaced', [new Error('the browser ended')], 10],
  [
    'a second one is not',
    [new Error('the browser ended'), new Error('the browser ended')],
    'the browser ended',
  ],
  ['nor is one whose page is wrong', [new Problem('no timeline')], 'no timeline'],
])('of the browsers, %s', async (_, failures, expected) => {
  // All starts share this iterator: each uses up one failure, and once they are spent the page
  // opens.
  const starts = failures.values();
  const open = async () => {
    const { value } = starts.next();
    if (value) throw value;
    return page;
  };
  const film = (async () => {
    let pictures = 0;
    for await (const _ of captureFilm(plan, open)) pictures++;
    return pictures;
  })();
  if (typeof expected === 'string') await expect(film).rejects.toThrow(expected);
  else expect(await film).toBe(expected);
});
