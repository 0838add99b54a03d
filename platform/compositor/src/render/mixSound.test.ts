/*
 * Mixes sounds made with FFmpeg and measures the raw result: loops, more voices than one pass
 * takes, and excerpts from far inside a file. The output has no header, so its bytes are read
 * directly as 16-bit samples, left and right in turn, 96,000 values a second.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ffmpeg } from '../../test/program';
import { mixSound, type Voice } from './mixSound';

test.each(['mp3', 'm4a'])('an %s is repeated without a gap, as loud as it is', async (kind) => {
  const folder = mkdtempSync(join(tmpdir(), 'sounds-'));
  const file = join(folder, `tone.${kind}`);
  ffmpeg('-f', 'lavfi', '-i', 'aevalsrc=0.5*sin(880*PI*t):s=48000:d=0.5', file);
  const media = { kind: 'audio', span: { start: 0 }, sourceStart: 0, loop: true, volume: 1 };
  const voice = { media, file, facts: { duration: 0.5, audio: { channels: 1 } } } as Voice;
  await mixSound([voice], 0, 3, join(folder, 'sound'));
  const bytes = readFileSync(join(folder, 'sound'));
  const samples = new Int16Array(bytes.buffer, bytes.byteOffset, bytes.length / 2);
  // The loudest sample of every hundredth of a second, two waves and more.
  const peaks = Array.from({ length: 299 }, (_, index) =>
    Math.max(...samples.subarray(index * 960, (index + 1) * 960)),
  );
  // The tone peaks at 0.5, so a pause at a joint, one every half second, would pull the peak of
  // its window below 0.4.
  expect(Math.min(...peaks) / 32768).toBeGreaterThan(0.4);
  rmSync(folder, { recursive: true });
});

test('more sounds than a command line takes are all heard', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sounds-'));
  const file = join(folder, 'level.wav');
  ffmpeg('-f', 'lavfi', '-i', 'aevalsrc=0.5:s=48000:d=1', '-c:a', 'pcm_f32le', file);
  const voice = (start: number) => ({
    media: { kind: 'audio', span: { start, end: start + 0.5 }, sourceStart: 0, loop: false, volume: 0.01 },
    file,
    facts: { duration: 1, audio: { channels: 1 } },
  });
  // 120 voices take three passes of 50, 50 and 20, each later one adding to the sum so far. Even
  // ones sound in the first half second, odd ones in the second.
  const voices = Array.from({ length: 120 }, (_, index) => voice(index % 2 ? 0.5 : 0)) as Voice[];
  await mixSound(voices, 0, 1, join(folder, 'sound'));
  const samples = readFileSync(join(folder, 'sound'));
  // 48,000 moments of two channels with two bytes each.
  expect(samples.length).toBe(48_000 * 4);
  // 60 sounds of 0.005 at any time.
  for (const second of [0.1, 0.4, 0.6, 0.9]) {
    expect(samples.readInt16LE(48_000 * second * 4) / 32768).toBeCloseTo(0.3, 2);
  }
  rmSync(folder, { recursive: true });
});

test.each(['mp3', 'm4a', 'flac', 'mkv'])('an excerpt from far inside an %s keeps its times', async (kind) => {
  const folder = mkdtempSync(join(tmpdir(), 'sounds-'));
  const file = join(folder, `beeps.${kind}`);
  // Each second begins with a beep, which is a little louder than the one before.
  const beeps = 'aevalsrc=if(lt(mod(t\\,1)\\,0.05)\\,floor(t)/50*sin(6283*t)\\,0):s=44100:d=40';
  ffmpeg('-f', 'lavfi', '-i', beeps, file);
  // The film starts at 2, one second into the span, so the excerpt begins at 29.6 + 1 = 30.6 s of
  // the file. Of the seekable kinds the first 20 seconds are skipped; an mkv is read from its
  // start.
  const media = { kind: 'audio', span: { start: 1, end: 4 }, sourceStart: 29.6, loop: false, volume: 1 };
  const voice = { media, file, facts: { duration: 40, audio: { channels: 1 } } } as Voice;
  // The film itself is made from its second second on.
  await mixSound([voice], 2, 3, join(folder, 'sound'));
  const bytes = readFileSync(join(folder, 'sound'));
  const samples = new Int16Array(bytes.buffer, bytes.byteOffset, bytes.length / 2);
  const first = samples.findIndex((level) => level > 8000) / 96_000;
  // The first beep after 30.6 s is at 31 s, thus 0.4 s into the result, and its height is 31 / 50.
  expect(first).toBeCloseTo(0.4, 2);
  expect(Math.max(...samples.subarray(0, 96_000)) / 32768).toBeCloseTo(31 / 50, 1);
  rmSync(folder, { recursive: true });
});
