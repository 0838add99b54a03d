// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import type { AssetType, ProjectAsset } from '../../../common/assets';
import type { AssetPickerFilter } from '../../stores';
import { listPickableAssets } from './pickableAssets';

/**
 * The name is the last piece of the path, so the expectations below can be given as bare file
 * names.
 */
const asset = (path: string, type: AssetType): ProjectAsset => ({
  name: path.split('/').at(-1)!,
  path: `/home/projects/p1/${path}`,
  type,
  size: 1,
  createdAt: '',
});
/**
 * `lin.png` is here twice, under an absolute path and under one that begins at `/projects`, to
 * show that both count as one picture.
 */
const assets = {
  project: [
    asset('assets/images/Cover.png', 'image'),
    asset('assets/anchors/characters/lin.png', 'image'),
    asset('assets/audio/a.mp3', 'audio'),
    asset('assets/documents/a.srt', 'srt'),
  ],
  anchors: [
    { ...asset('', 'image'), name: 'lin.png', path: '/projects/p1/assets/anchors/characters/lin.png' },
    { ...asset('', 'image'), name: 'dock.png', path: '/projects/p1/assets/anchors/locations/dock.png' },
  ],
  episode: [
    asset('episodes/ep-001/assets/images/e.png', 'image'),
    asset('episodes/ep-001/assets/audio/e.mp3', 'audio'),
  ],
  exports: [asset('exports/final.mp4', 'video')],
};

// With reference pictures given, `lin.png` is missing from `all` and `image` and appears once
// under `anchors`. The capital in `Cover.png` shows that case is ignored, and the last row that a
// leading blank counts as part of the search.
test.each<[AssetPickerFilter, object, string[]]>([
  ['all', {}, ['Cover.png', 'a.mp3', 'a.srt']],
  ['image', {}, ['Cover.png']],
  ['anchors', {}, ['lin.png', 'dock.png']],
  ['documents', {}, ['a.srt']],
  ['episode', { episodeKind: 'image' }, ['e.png']],
  ['exports', {}, ['final.mp4']],
  ['all', { search: 'cov' }, ['Cover.png']],
  ['all', { search: ' cov' }, []],
])('%s %j', (filter, options, names) => {
  expect(listPickableAssets(assets, filter, options).map(({ name }) => name)).toEqual(names);
});

// Without a list of reference pictures, the project's own `lin.png` is no longer held back from
// the tab of images.
test('outside a series such pictures are like any other', () => {
  const listed = listPickableAssets({ ...assets, anchors: undefined }, 'image');
  expect(listed.map(({ name }) => name)).toEqual(['Cover.png', 'lin.png']);
});
