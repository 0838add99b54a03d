// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TimelinePlayer } from './TimelinePlayer';

/** What the window's players are told; their own time does not run. */
const played: HTMLMediaElement[] = [];
beforeEach(() => {
  // The player reads the clock and asks for animation frames, so advancing the fake time is what
  // moves the playhead.
  vi.useFakeTimers();
  played.length = 0;
  // The mock leaves `paused` as it is, so the player asks again at each frame and an element can
  // be listed many times. The tests therefore look for elements and do not count calls.
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (this: HTMLMediaElement) {
    played.push(this);
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const FRAME_RATE = 10;
const SOUND = {
  type: 'audio',
  id: 's',
  start: 10,
  length: 20,
  trimStart: 20,
  assetUrl: 'asset://p/a.wav',
} as const;
const FILM = { type: 'video', id: 'f', start: 0, length: 50, prompt: '', trimStart: 5 } as const;

function show(visibleFrames = 50) {
  const player = new TimelinePlayer();
  player.show({
    timeline: { segments: [FILM], audioSegments: [SOUND] },
    frameRate: FRAME_RATE,
    visibleFrames,
  });
  const film = document.createElement('video');
  player.attachFilm('f', film);
  return { player, film };
}

test('sounds begin when the playhead reaches them, where they were trimmed to', () => {
  const { player, film } = show();
  player.play();
  vi.advanceTimersByTime(900);
  // 0.9 seconds at 10 frames a second is frame 9, one short of the sound's start.
  expect(played.every((element) => element === film)).toBe(true);
  vi.advanceTimersByTime(200);
  const sound = played.find((element) => element !== film)!;
  expect(sound.src).toContain('a.wav');
  // At frame 11 the source stands at (11 - 10 + 20) / 10 = 2.1 seconds; the precision of 0 allows
  // half a second either way.
  expect(sound.currentTime).toBeCloseTo(2, 0);
  player.close();
  expect(sound.getAttribute('src')).toBeNull();
});

test('it stops at the end, and begins again from there', () => {
  const { player } = show();
  player.play();
  vi.advanceTimersByTime(6000);
  expect([player.frame, player.isPlaying]).toEqual([50, false]);
  player.toggle();
  vi.advanceTimersByTime(1000);
  // Playing from the end starts over at 0, so one second gives about frame 10.
  expect(player.frame).toBeCloseTo(10, -1);
  expect(player.isPlaying).toBe(true);
  player.close();
});

test('scrubbing shows the frame of the film and leaves the sounds silent', () => {
  const { player, film } = show();
  player.seek(25);
  // (25 + 5 trimmed frames) / 10 = 3 seconds.
  expect(film.currentTime).toBe(3);
  expect(played).toEqual([]);
});
