/*
 * Checks that a project's files keep one address and one identity wherever the projects folder
 * lies, with POSIX and Windows paths alike. Paths are plain text here and no file is opened, so
 * the cases need no set-up and share no state. Stored addresses are built first, then turned into
 * page addresses or, from their segments, into places in the project folder.
 */
import { expect, test } from 'vitest';
import {
  assetIdentityKey,
  assetSegmentsToRelativePath,
  assetTypeOfFile,
  buildProjectAssetUrl,
  mergeAssetLists,
  projectFilePageUrl,
  toPageUrl,
  toProjectAssetUrl,
} from '.';

test('addresses carry any file name', () => {
  const url = buildProjectAssetUrl({
    projectId: 'p1',
    mediaDir: 'images',
    fileName: ' 春 #1.png ',
    episodeId: 'ep-002',
  });
  expect(url).toBe('asset://p1/episodes/ep-002/images/%E6%98%A5%20%231.png');
  expect(toPageUrl(url)).toBe('/~asset/p1/episodes/ep-002/images/%E6%98%A5%20%231.png');
  // The scheme is replaced only at the very start, so one inside another address stays.
  expect(toPageUrl('https://a.example/asset://b')).toBe('https://a.example/asset://b');
  expect(() => buildProjectAssetUrl({ projectId: 'p1', mediaDir: 'images', fileName: ' ' })).toThrow(
    'fileName',
  );
});

test.each([
  [['images', 'a.png'], 'assets/images/a.png'],
  [['episodes', 'ep-002', 'audio', 'v.wav'], 'episodes/ep-002/assets/audio/v.wav'],
  [['episodes', 'ep-002', 'a.png'], 'Invalid episode asset path'],
  [['images', '../a.png'], 'Invalid asset path'],
  [['..', 'a.png'], 'Invalid asset path'],
  [[], 'Invalid asset path'],
])('%j lies at %s', (segments, path) => {
  const locate = () => assetSegmentsToRelativePath(segments);
  // The second column is either the path or the start of the error's message.
  if (path.startsWith('Invalid')) expect(locate).toThrow(path);
  else expect(locate()).toBe(path);
});

test('kinds by extension', () => {
  expect(['a.PNG', 'b.vtt', 'c.pptx', 'notes.txt', 'png'].map(assetTypeOfFile)).toEqual([
    'image',
    'srt',
    'ppt',
    undefined,
    undefined,
  ]);
});

// The path is cut at the project's folder before "assets" is looked for, so the outer "D:\assets"
// does no harm. A path without "p1" falls back to the folder of its type and its name.
test.each([
  ['/projects/p1/assets/anchors/characters/a.png', 'asset://p1/anchors/characters/a.png'],
  ['D:\\assets\\films\\p1\\assets\\images\\b c.png', 'asset://p1/images/b%20c.png'],
  ['/films/p1/episodes/ep-002/assets/images/a.png', 'asset://p1/episodes/ep-002/images/a.png'],
  ['/films/other/assets/images/a.png', 'asset://p1/images/a.png'],
  ['/films/p1/exports/final #2.mp4', 'projectfile://p1/exports/final%20%232.mp4'],
])('the asset at %s is %s, wherever the projects lie', (path, url) => {
  const name = path.split(/[/\\]/).at(-1)!;
  expect(toProjectAssetUrl('p1', { name, path, type: 'image' })).toBe(url);
});

test('an asset is known again under another projects folder', () => {
  const paths = [
    '/projects/p1/assets/a.png',
    'D:\\assets\\films\\p1\\assets\\a.png',
    '/p1/episodes/e/assets/a.png',
  ];
  // The last "assets" counts; the key starts one folder above it, or three for an episode.
  expect(paths.map((path) => assetIdentityKey({ path }))).toEqual([
    'p1/assets/a.png',
    'p1/assets/a.png',
    'p1/episodes/e/assets/a.png',
  ]);
});

test('one file listed twice is one asset, and the first list tells more', () => {
  const known = { path: '/projects/p1/assets/a.png', size: 0 };
  const listed = { path: '/films/p1/assets/a.png', size: 7 };
  const other = { path: '/tmp/c.png', size: 1 };
  // A Map keeps a key's first place but its last value: a.png stays ahead of c.png, yet has size
  // 7.
  expect(mergeAssetLists([listed], [known, other])).toEqual([listed, other]);
});

test('a page finds files of any name', () => {
  const name = '第 1 集 #2 100%.mp4';
  const url = `/~projectfile/p1/exports/${encodeURIComponent(name)}`;
  expect(projectFilePageUrl('p1', `/films/p1/exports/${name}`)).toBe(url);
});
