/*
 * Checks the beat analysis with real sounds that ffmpeg makes, and the cache key and the snapping
 * with plain values. The sounds and the cached records share one temporary workspace, so a later
 * call in a test can meet the record of an earlier one.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { runFfmpeg } from '../../media';
import { analyzeAudioBeats, buildBeatCacheKey } from './analyzeAudioBeats';
import { snapTimesToBeats } from './snapTimes';

const workspaceRoot = mkdtempSync(join(tmpdir(), 'beats-'));
// Other tests may listen to music at the same time.
process.env.TMPDIR = workspaceRoot;
mkdirSync(join(workspaceRoot, 'audio'));

/**
 * Without `sound` the file of an earlier call is analysed again, untouched, which is what lets the
 * cache answer.
 */
async function analyse(name: string, sound?: string, forceRefresh = false) {
  const absolutePath = join(workspaceRoot, 'audio', name);
  if (sound) await runFfmpeg(['-f', 'lavfi', '-i', sound, absolutePath]);
  return analyzeAudioBeats({
    workspaceRoot,
    absolutePath,
    workspaceRelativePath: `audio/${name}`,
    forceRefresh,
  });
}

test('a click every half second is found, once for an unchanged file', async () => {
  // A 1000 Hz tone sounds for the first 0.02 s of every half second: two clicks a second, so 120 a
  // minute.
  const clicks = 'aevalsrc=sin(2*PI*1000*t)*lt(mod(t\\,0.5)\\,0.02):duration=12';
  const first = await analyse('clicks.wav', clicks);
  expect(first.bpm).toBeCloseTo(120, 0);
  expect(first.confidence).toBeGreaterThan(0.9);
  // Doubled, a beat on a click is a whole number; 0.15 there allows 0.075 s of real time.
  for (const beat of first.beats) expect(Math.abs(beat * 2 - Math.round(beat * 2))).toBeLessThan(0.15);
  expect(first).toMatchObject({ durationSec: 12, sampleRate: 44_100, warnings: [] });

  const cache = join(workspaceRoot, first.cachePath);
  const record = JSON.parse(readFileSync(cache, 'utf8'));
  // A tempo of 1 that no detection would give shows whether an answer came from the record.
  writeFileSync(cache, JSON.stringify({ ...record, bpm: 1 }));
  expect((await analyse('clicks.wav')).bpm).toBe(1);
  expect((await analyse('clicks.wav', undefined, true)).bpm).toBe(first.bpm);
  // `JSON.stringify` leaves out undefined fields, so this record has no onsets and must be
  // refused.
  writeFileSync(cache, JSON.stringify({ ...record, bpm: 1, onsets: undefined }));
  expect((await analyse('clicks.wav')).bpm).toBe(first.bpm);

  // Another time of change gives another key, so a second record appears beside the first.
  utimesSync(join(workspaceRoot, 'audio', 'clicks.wav'), 1, 1);
  await analyse('clicks.wav');
  expect(readdirSync(join(workspaceRoot, 'assets/analysis'))).toHaveLength(2);
  expect(readdirSync(tmpdir()).filter((name) => name.startsWith('tl-beat-'))).toEqual([]);
});

test('silence has no beats, and lengths have their limits', async () => {
  expect(await analyse('silence.wav', 'anullsrc=duration=3')).toMatchObject({
    bpm: 0,
    beats: [],
    onsets: [],
    warnings: ['no beats detected'],
  });
  const tooShort = 'Audio too short for beat analysis (1.50s < 2s)';
  await expect(analyse('short.wav', 'anullsrc=duration=1.5')).rejects.toThrow(tooShort);
  // The low sample rate keeps ten minutes of silence small.
  const tooLong = 'Audio too long for beat analysis (601.00s > 600s)';
  await expect(analyse('long.wav', 'anullsrc=r=8000:duration=601')).rejects.toThrow(tooLong);
});

test('a path of Windows names the same file', () => {
  const mark = { mtimeMs: 1, sizeBytes: 2 };
  expect(buildBeatCacheKey('a\\b.wav', mark)).toBe(buildBeatCacheKey('a/b.wav', mark));
});

// Sorted, the beats are 1, 2 and 3. From 0.96, `next` looks beyond 0.96 + 0.05 = 1.01, so it
// passes over 1 and takes 2, at index 1. At 1.5 two beats are equally near and the earlier wins.
test.each([
  ['nearest', 1.5, undefined, 1, 0],
  ['nearest', 2.9, undefined, 3, 2],
  ['next', 0.96, undefined, 2, 1],
  ['next', 2.96, undefined, 'no beat after time'],
  ['prev', 2.04, undefined, 1, 0],
  ['prev', 1.04, undefined, 'no beat before time'],
  ['next', 1.2, 0.5, 'delta exceeds maxDeltaSec'],
  ['nearest_onset', 1, undefined, 'empty beat grid'],
] as const)('%s of %d, at most %s away', (strategy, time, most, expected, index?: number) => {
  // The beats are given out of order because the index counts in sorted order.
  const [snapped] = snapTimesToBeats([time], { beats: [3, 1, 2], onsets: [] }, strategy, most);
  expect(snapped).toMatchObject(
    typeof expected === 'string'
      ? { outputSec: time, deltaSec: 0, matchedBeatIndex: null, skipped: true, warning: expected }
      : { outputSec: expected, matchedBeatIndex: index, skipped: false },
  );
});
