/*
 * Checks that the genres, platforms, goals and tones on offer have a Chinese text and that each
 * genre has a playbook, then pins edge cases of upload names, extensions and lengths.
 */
import { expect, test } from 'vitest';
import { getGenrePlaybook } from '../series/playbooks';
import { translate } from '../text';
import {
  countCodePoints,
  hasSourceMaterialExtension,
  hostPhotoUploadName,
  productImageUploadName,
  SHORT_DRAMA_GENRES,
  SHORT_DRAMA_PLATFORMS,
  shortDramaGenreLabelKey,
  shortDramaPlatformLabelKey,
  TVC_GOALS,
  TVC_TONES,
} from '.';

test('every option has a label, and every genre its playbook', () => {
  const keys = [
    ...SHORT_DRAMA_GENRES.map(shortDramaGenreLabelKey),
    ...SHORT_DRAMA_PLATFORMS.map(shortDramaPlatformLabelKey),
    ...TVC_GOALS.map((id) => `createProject.tvc.goals.${id}`),
    ...TVC_TONES.map((id) => `createProject.tvc.tones.${id}`),
  ];
  // A key that comes back unchanged counts as untranslated; comparing with an empty list makes a
  // failure name the keys.
  expect(keys.filter((key) => translate('zh', key) === key)).toEqual([]);
  for (const genre of SHORT_DRAMA_GENRES) expect(getGenrePlaybook(genre)).toBeDefined();
});

test('names and lengths', () => {
  expect(hostPhotoUploadName('ME.JPG')).toBe('人物照片.jpg');
  expect(productImageUploadName(2, 'no dot')).toBe('商品主图2');
  expect(hasSourceMaterialExtension(' Novel.MD ')).toBe(true);
  expect(hasSourceMaterialExtension('novel.txt.docx')).toBe(false);
  // The emoji takes two code units, so a length of 3 less one surrogate pair gives 2.
  expect(countCodePoints('a😀')).toBe(2);
});
