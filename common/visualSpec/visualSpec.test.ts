/*
 * Checks the choice of a project's frame, the pixel sizes, the built-in catalog and the matching
 * of a size to those on offer.
 */
import { expect, test } from 'vitest';
import type { ProjectRecord } from '../project';
import {
  listBundledStyleCatalog,
  matchSizeOption,
  nearestAspectRatio,
  resolveProjectAspectRatio,
  resolveVideoSize,
  resolveVideoSizeForDimensions,
  visualSpecGalleryEntrySchema,
} from '.';

// The order of sources shows here: the spec's ratio, then the project's own field, then the
// default of its type.
test.each([
  [{ projectType: 'tvc', aspectRatio: '9:16' }, '16:9'],
  [{ projectType: 'tvc', aspectRatio: '9:16', visualSpecAspectRatio: '1:1' }, '1:1'],
  [{ projectType: 'short-drama' }, '9:16'],
  [{ projectType: 'short-drama', aspectRatio: ' 4:3 ' }, '4:3'],
  [{ projectType: 'science', aspectRatio: '21:9' }, '16:9'],
  [{}, '16:9'],
] as [Partial<ProjectRecord>, string][])('the frame of %j is %s', (project, ratio) => {
  expect(resolveProjectAspectRatio(project)).toBe(ratio);
});

// The cast gets an unknown resolution past the compiler to reach the check at run time.
test('video sizes', () => {
  expect(resolveVideoSize('480p', '16:9').size).toBe('853x480');
  expect(resolveVideoSize('720p', '3:4').size).toBe('720x960');
  expect(resolveVideoSizeForDimensions(700, 1300)).toMatchObject({ size: '720x1280', ratio: '9:16' });
  expect(nearestAspectRatio(0, 720)).toBe('16:9');
  expect(() => resolveVideoSize('4k' as never, '1:1')).toThrow('Unknown video size');
});

// The thirteenth entry has index 12 but an id ending in "0d", as ids count from 1.
test('every built-in style makes a valid catalog entry', () => {
  const entries = listBundledStyleCatalog().map((entry) => visualSpecGalleryEntrySchema.parse(entry));
  expect(entries).toHaveLength(13);
  expect(entries.at(-1)).toMatchObject({
    id: '00000000-0000-4000-8000-00000000000d',
    style: 'other',
    sortOrder: 12,
  });
});

// 1080x1920 has exactly the shape of 720x1280. 960x720 is 1.33, which is 0.17 from 1536x1024 and
// 0.44 from 1280x720. A text without numbers has no shape and matches nothing.
test.each([
  ['1080x1920', '720x1280'],
  [' 1536x1024 ', '1536x1024'],
  ['960x720', '1536x1024'], // of a 4:3 project
  ['wide', undefined],
])('of the offered sizes, %s is %s', (size, value) => {
  const options = ['1280x720', '720x1280', '1536x1024'].map((each) => ({ value: each }));
  expect(matchSizeOption(size, options)?.value).toBe(value);
});
