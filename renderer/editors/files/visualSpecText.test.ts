// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import type { VisualSpec } from '../../../common/visual-spec';
import { mergeVisualSpecs, writeVisualSpecText } from './visualSpecText';

const saved: VisualSpec = {
  version: '1',
  aspectRatio: '16:9',
  style: 'noir',
  promptAnchor: 'fog',
  revision: 1,
  source: 'default',
  updatedAt: '2026-01-01T00:00:00.000Z',
};
const write = (changes: Partial<VisualSpec>) => writeVisualSpecText({ ...saved, ...changes });

test.each<[string, Partial<VisualSpec>, Partial<VisualSpec>, Partial<VisualSpec> | undefined]>([
  [
    'different fields',
    { promptAnchor: 'rain' },
    { notes: 'cold', revision: 2 },
    { promptAnchor: 'rain', notes: 'cold', revision: 2 },
  ],
  ['the same change', { style: 'anime' }, { style: 'anime', revision: 2 }, { style: 'anime', revision: 2 }],
  ['one field in two ways', { style: 'anime' }, { style: 'comic', revision: 2 }, undefined],
])('a spec typed here and changed elsewhere: %s', (_, typed, found, merged) => {
  const text = mergeVisualSpecs(write(typed), write({}), write(found));
  expect(text && JSON.parse(text)).toEqual(merged && { ...saved, ...merged });
});
