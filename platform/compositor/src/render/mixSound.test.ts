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
  const voices = Array.from({ length: 120 }, (_, index) => voice(index % 2 ? 0.5 : 0)) as Voice[];
  await mixSound(voices, 0, 1, join(folder, 'sound'));
  const samples = readFileSync(join(folder, 'sound'));
  expect(samples.length).toBe(48_000 * 4);
  // 60 sounds of 0.005 at any time.
  for (const second of [0.1, 0.4, 0.6, 0.9]) {
    expect(samples.readInt16LE(48_000 * second * 4) / 32768).toBeCloseTo(0.3, 2);
  }
  rmSync(folder, { recursive: true });
});
