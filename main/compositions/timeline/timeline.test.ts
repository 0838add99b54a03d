/*
 * Retiming patches run here against PAGE, first on its text alone and then on a file in a
 * project's folder. The text tests get the expected page from PAGE itself by replacing one or two
 * pieces, so any other character that changes fails them. The last test goes through
 * patchZeravuraruTimeline and compares what is on disk before and after.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { getProjectDir } from '../../projects';
import { moveHome } from '../fixtures';
import { patchZeravuraruTimeline } from './patchZeravuraruTimeline';
import { applyTimelinePatches, type TimelinePatch } from './timelinePatches';

/**
 * Each oddity is a trap: a commented-out video with the same id, a clip tag inside a script's
 * string, single quotes, two spaces after the tag name, and "loop" straight after a quote. An edit
 * that searched the text instead of reading the tags would hit the wrong place.
 */
const PAGE = `<!doctype html>
<!-- <video id="shot" class="clip" data-start="9"> -->
<div id="root" data-composition-id="film" data-duration='6'>
  <video  id="shot" class="clip wide" data-start="0"loop src=a.mp4></video>
  <audio id="tune" class="audio-clip" data-start="1" data-duration="2"></audio>
  <script>tl.to("#shot", { x: 1, repeat : -1 }); const text = '<video id="shot" class="clip">';</script>
</div>`;
const clip = (clipId: string, change: Partial<TimelinePatch>): TimelinePatch => ({
  target: 'clip',
  clipId,
  ...change,
});

// 1.23456 is rounded to milliseconds: 1234.56 becomes 1235, so 1.235. An attribute that is missing
// goes in right after the tag name, and of two patches for one clip the later wins. Moving shot
// brings no warning, since its tl.to call ends without a position in seconds.
test.each([
  [[clip('shot', { dataStart: 1.23456 })], 'data-start="0"', 'data-start="1.235"'],
  [[clip('shot', { dataDuration: 4 })], '<video  id="shot"', '<video data-duration="4"  id="shot"'],
  [[clip('tune', { dataStart: 3 }), clip('tune', { dataStart: 2.5 })], 'data-start="1"', 'data-start="2.5"'],
  [[{ target: 'root', dataDuration: 8 }], "data-duration='6'", 'data-duration="8"'],
] as [TimelinePatch[], string, string][])('%j changes just its tag', (patches, before, after) => {
  expect(applyTimelinePatches(PAGE, patches)).toEqual({
    html: PAGE.replace(before, after),
    appliedPatches: patches,
    warnings: [],
  });
});

test('a loop ends in the tag and in the scripts that name the clip', () => {
  const { html, warnings } = applyTimelinePatches(PAGE, [clip('shot', { removeLoop: true })]);
  expect(html).toBe(PAGE.replace('loop', '').replace('repeat : -1', 'repeat:0'));
  expect(warnings).toEqual([]);
  // The script names neither "tune" nor the root's id "root", so it is passed over, and a text
  // that comes back unchanged gives the warning.
  expect(
    applyTimelinePatches(PAGE.replace('-1', '1'), [clip('tune', { removeLoop: true })]).warnings,
  ).toEqual(['no loop removed for tune']);
});

test('who moves a clip hears of animations that stay behind', () => {
  const page = PAGE.replace('tl.to(', 'tl.from("#shot b", { opacity: 0 }, 0.5); tl.to(');
  const warningsOf = (...patches: TimelinePatch[]) => applyTimelinePatches(page, patches).warnings;
  // Both clips move, but only shot is animated at a fixed second (0.5), so tune is not named.
  expect(warningsOf(clip('shot', { dataStart: 2 }), clip('tune', { dataStart: 2 }))).toEqual([
    expect.stringMatching(/^the animations of shot still play/),
  ]);
  // The start is 0 already, so this is no move, and a new duration alone does not warn.
  expect(warningsOf(clip('shot', { dataStart: 0, dataDuration: 2 }))).toEqual([]);
});

test('patches are applied all or none', async () => {
  moveHome();
  const file = join(getProjectDir('film'), 'index.html');
  mkdirSync(getProjectDir('film'));
  writeFileSync(file, PAGE);
  const patch = (patches: TimelinePatch[]) =>
    patchZeravuraruTimeline({ scope: 'single', projectId: 'film' }, patches);
  // The first patch fits and the second does not, so a write after each patch would show in the
  // file.
  const patches = [clip('shot', { dataStart: 1 }), clip('gone', { dataStart: 1 })];
  await expect(patch(patches)).rejects.toThrow('clip not found: gone; availableClipIds: [shot, tune]');
  expect(readFileSync(file, 'utf8')).toBe(PAGE);
  const done = await patch(patches.slice(0, 1));
  expect(done.message).toBe('Patched 1 timeline change(s) in index.html');
  expect(readFileSync(file, 'utf8')).toContain('data-start="1"loop');
  // "中文" as an older editor saves it.
  const saved = Buffer.from(`${PAGE}\xd6\xd0\xce\xc4`, 'latin1');
  // PAGE is plain ASCII, but the four bytes after it are not valid UTF-8; decoded as such they
  // would be lost.
  writeFileSync(file, saved);
  await patch(patches.slice(0, 1));
  expect(readFileSync(file).subarray(-4)).toEqual(saved.subarray(-4));
});
