/*
 * Pins how pages of stock results merge by id, how the ending of a GIF's file is chosen, and which
 * asset filter a request may name.
 */
import { expect, test } from 'vitest';
import { normalizeAssetFilter } from '../assets/assetLibrary';
import { giphyFileExtension, mergeStockResults } from './stockSearch';

test('a result that comes again keeps its place and takes the newer data', () => {
  const [a, b, newer, c] = [{ id: 1 }, { id: 2 }, { id: 2, title: 'new' }, { id: 3 }];
  expect(mergeStockResults([a!, b!], [newer!, c!])).toEqual([a, newer, c]);
});

// Only the path counts, so `.webp` in the query is ignored. The match is case-sensitive, and text
// that is no URL yields an empty path, hence `.gif`.
test.each([
  ['https://gifs.example/a/giphy.mp4?cid=1.webp', '.mp4'],
  ['https://gifs.example/a/giphy.MP4', '.gif'],
  ['https://gifs.example/a', '.gif'],
  ['no address.mp4', '.gif'],
])('%s is kept as %s', (address, extension) => {
  expect(giphyFileExtension(address)).toBe(extension);
});

test.each([
  ['giphy', false, 'giphy'],
  ['anchors', true, 'anchors'],
  ['anchors', false, 'all'],
  ['other', true, 'all'],
  [null, true, 'all'],
])('the address names the filter %s, anchors offered: %s', (requested, offersAnchors, filter) => {
  expect(normalizeAssetFilter(requested, offersAnchors)).toBe(filter);
});
