// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AudioPlayerManager, type Playback } from './AudioPlayerManager';
import { formatMinutesSeconds } from './formatMinutesSeconds';
import { claimPlayback, releasePlayback } from './playbackSlot';
import { readPeaks, waveformBarLayout, waveformXToRatio } from './waveform';

/** Plays as far as the test says. */
class Element extends EventTarget {
  currentTime = 0;
  playbackRate = 1;
  paused = true;
  ended = false;
  preload = '';
  src = '';
  load() {
    // Loading resets the speed along with the time, so a player that set it only once would fall
    // back to 1 after a load.
    this.currentTime = 0;
    this.playbackRate = 1;
  }
  async play() {
    this.paused = false;
    this.dispatchEvent(new Event('play'));
  }
  pause() {
    // A pause while paused raises no event.
    if (this.paused) return;
    this.paused = true;
    this.dispatchEvent(new Event('pause'));
  }
}

let element: Element;
let player: AudioPlayerManager;
let heard: Playback[];
beforeEach(() => {
  // Only animation frames are faked, so that a test can step them one by one; other timers stay
  // real.
  vi.useFakeTimers({ toFake: ['requestAnimationFrame', 'cancelAnimationFrame'] });
  element = new Element();
  player = new AudioPlayerManager(() => element as unknown as HTMLAudioElement);
  heard = [];
  player.subscribe((playback) => heard.push(playback));
});
afterEach(() => vi.useRealTimers());

test('one sound plays, at the chosen speed, until another one or a click takes over', () => {
  player.toggle('asset://p1/audio/a.mp3', 9);
  // A speed of 9 comes out as 4, and the next sound, started without a speed, keeps the 4.
  expect([player.isPlaying, element.playbackRate, element.src]).toEqual([true, 4, '/~asset/p1/audio/a.mp3']);
  player.toggle('asset://p1/audio/b.mp3');
  expect([player.isCurrentUrl('asset://p1/audio/a.mp3'), player.isPlaying, element.playbackRate]).toEqual([
    false,
    true,
    4,
  ]);
  player.toggle('asset://p1/audio/b.mp3');
  expect([player.isPlaying, element.paused]).toEqual([false, true]);
});

test('holding a sound tells its listeners once, holding it again nothing', () => {
  // Drops what was heard during setup, so that only the loads below count.
  heard.length = 0;
  player.load('a');
  const first = heard.length;
  player.load('a');
  expect([first > 0, heard.length, heard.at(-1)?.isPlaying]).toEqual([true, first, false]);
});

test('a sound that stops moving is paused after 90 frames', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  player.play('a');
  // The time moves once and then stands still: the sound must survive 90 frames and be paused,
  // with one warning, on the next.
  element.currentTime = 1;
  for (let frame = 0; frame < 90; frame += 1) vi.advanceTimersToNextFrame();
  expect(player.isPlaying).toBe(true);
  vi.advanceTimersToNextFrame();
  expect([player.isPlaying, warn.mock.calls.length]).toEqual([false, 1]);
});

test('starting a film or a sound pauses what played before, unless that is gone', () => {
  const [one, two, three] = [vi.fn(), vi.fn(), vi.fn()];
  claimPlayback(one);
  claimPlayback(two);
  // Empties the slot, so the claim of `three` finds nobody to pause and `two` is never called.
  releasePlayback(two);
  claimPlayback(three);
  expect([one, two, three].map((pause) => pause.mock.calls.length)).toEqual([1, 0, 0]);
  player.play('a');
  expect(three).toHaveBeenCalled();
  claimPlayback(one);
  expect(player.isPlaying).toBe(false);
});

test('a wave is the loudest sample of each block, with its bars in the middle', () => {
  // Five samples in 2 blocks make 2 each: the -1 counts as 1 in the first, 0.25 wins the second,
  // and the fifth sample is left out.
  expect(readPeaks(Float32Array.of(0.5, -1, 0.25, 0, 1), 2)).toEqual([1, 0.25]);
  expect(readPeaks(Float32Array.of(0.5), 2)).toEqual([0, 0]);
  // 48 * 3 + 47 * 5 = 379, and (400 - 379) / 2 = 10.5. Below, 5 lies before that start and 399
  // past the end at 389.5, so both are clamped.
  expect(waveformBarLayout(48, 400)).toMatchObject({ totalWidth: 379, startX: 10.5 });
  expect([5, 200, 399].map((x) => waveformXToRatio(x, 48, 400))).toEqual([0, 0.5, 1]);
});

test.each([
  [62.9, false, '1:02'],
  [62.9, true, '01:02'],
  [Number.NaN, false, '0:00'],
  [-1, true, '00:00'],
])('%d seconds, padded: %s', (seconds, padded, text) => {
  expect(formatMinutesSeconds(seconds, padded)).toBe(text);
});
