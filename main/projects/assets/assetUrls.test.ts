import { mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { buildProjectAssetUrl } from '../../../common/assets';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import {
  assetUrlToProjectFilePath,
  getProjectDir,
  resolveAssetUrlToPath,
  resolveAudioInputPath,
  resolveCanvasMediaFileName,
  resolveCanvasMediaOutput,
} from '..';

beforeEach(async () => {
  useFreshHome();
  await makeProject({ id: 'P1' });
});

test('an address leads to its file, whatever the name', async () => {
  // The "#" matters: in an address it would end the path, so it has to travel as %23 and be
  // decoded only after the address is split.
  const file = putFile('P1', 'episodes/ep-001/assets/images/春 #1.png');
  const url = buildProjectAssetUrl({
    projectId: 'P1',
    mediaDir: 'images',
    fileName: '春 #1.png',
    episodeId: 'ep-001',
  });
  expect(await resolveAssetUrlToPath(url)).toBe(file);
  expect(
    await resolveAssetUrlToPath('projectfile://P1/episodes/ep-001/assets/images/%E6%98%A5%20%231.png'),
  ).toBe(file);
  // Text without one of the two schemes comes back unchanged, and the disk is not asked whether it
  // exists.
  for (const other of ['https://a.example/b.png', '/etc/hosts', 'a.png']) {
    expect(await resolveAssetUrlToPath(other)).toBe(other);
  }
});

test('an address that leads out of the project, or to no file, fails', async () => {
  const outside = mkdtempSync(join(tmpdir(), 'outside-'));
  writeFileSync(join(outside, 'a.png'), '');
  putFile('P1', 'assets/images/a.png');
  symlinkSync(outside, join(getProjectDir('P1'), 'assets', 'link'));
  // The faults arise at different steps. `..%2F..%2Fproject.json` is a single segment until it is
  // decoded, so segments must be checked after decoding. `images` exists but is a folder, while
  // `b.png` is missing and is reported by its bare name.
  const faults = {
    'asset://P1/link/a.png': 'assets/link/a.png 通过链接指向了项目之外',
    'asset://P1/images/..%2F..%2Fproject.json': 'Invalid asset path',
    'asset://P1/images': 'Asset must be a file',
    'asset://P1/images/b.png': '找不到 b.png',
    'asset://..%2FP1/images/a.png': 'Invalid project slug',
    'projectfile://P1/': 'Invalid project file path',
    'projectfile://P1/..%2F..%2Fsettings.json': 'Path traversal detected',
    'projectfile://P1/assets': 'File must be a file',
  };
  for (const [url, message] of Object.entries(faults)) {
    await expect(resolveAssetUrlToPath(url), url).rejects.toThrow(message);
  }
  // As agents write it by hand.
  const sale = putFile('P1', 'assets/images/50%off.png');
  // "%of" is no valid percent code, and `decodeURIComponent` would throw on it. The name has to
  // come through as written.
  expect(await resolveAssetUrlToPath('asset://P1/images/50%off.png')).toBe(sale);
  const notYet = join(getProjectDir('P1'), 'assets', 'images', 'b.png');
  // The same address failed above. This function only works out the place, so it also serves files
  // not yet written.
  expect(assetUrlToProjectFilePath('asset://P1/images/b.png')).toBe(notYet);
  expect(() => assetUrlToProjectFilePath('/etc/hosts')).toThrow('Invalid asset URL scheme');
});

test('generated media go to the episode, else to the project', async () => {
  await makeProject({ id: 'series' }, 2);
  const output = (projectId: string, more = {}) =>
    resolveCanvasMediaOutput({ projectId, mediaDir: 'videos', ...more });
  const episode = await output('series', { episodeId: 'ep-002' });
  expect(episode).toMatchObject({
    outputDir: join(getProjectDir('series'), 'episodes/ep-002/assets/videos'),
    episodeId: 'ep-002',
  });
  expect(episode.buildAssetUrl('a.mp4')).toBe('asset://series/episodes/ep-002/videos/a.mp4');
  // `P1` was made without episodes, so the episode asked for is dropped and the project takes the
  // file. In a series an unknown episode is an error instead, as the next check shows.
  expect((await output('P1', { episodeId: 'ep-002' })).buildAssetUrl('a.mp4')).toBe(
    'asset://P1/videos/a.mp4',
  );
  await expect(output('series', { episodeId: 'ep-009' })).rejects.toThrow('invalidEpisodeRoute');

  // A target folder wins over both the episode and `mediaDir`. Its outer slashes are cut, and the
  // result names no episode.
  const anchor = await output('series', { episodeId: 'ep-002', targetRelativeDir: '/anchors/characters/' });
  expect(anchor.buildAssetUrl('a b.jpg')).toBe('asset://series/anchors/characters/a%20b.jpg');
  expect(anchor).not.toHaveProperty('episodeId');
  await expect(output('P1', { targetRelativeDir: 'a/../../b' })).rejects.toThrow('Invalid asset path');
});

test('file names of generated media', () => {
  expect(resolveCanvasMediaFileName({ nodeId: 'node-a', extension: '.png' })).toBe('node-a.png');
  expect(resolveCanvasMediaFileName({ targetFileName: ' b.png ', nodeId: 'n', extension: 'png' })).toBe(
    'b.png',
  );
  // Windows allows no colon in file names, so it becomes a hyphen.
  expect(resolveCanvasMediaFileName({ nodeId: 'scene:1', extension: 'png' })).toBe('scene-1.png');
  // With neither a wished name nor a node, the caller has to make up a name.
  expect(resolveCanvasMediaFileName({ extension: 'png' })).toBeUndefined();
});

test('sound for analysis must lie in the workspace', async () => {
  const sound = putFile('P1', 'episodes/ep-001/assets/audio/v.wav');
  const locate = (audioPath: string, workspace = 'episodes/ep-001') =>
    resolveAudioInputPath({
      projectId: 'P1',
      workspaceRoot: join(getProjectDir('P1'), workspace),
      audioPath,
    });
  const found = { absolutePath: sound, workspaceRelativePath: 'assets/audio/v.wav' };
  expect(await locate('asset://P1/episodes/ep-001/audio/v.wav')).toEqual(found);
  // A relative path starts at the project, not at the workspace, though the answer is relative to
  // the workspace.
  expect(await locate('episodes/ep-001/assets/audio/v.wav')).toEqual(found);
  // The file exists, so the earlier check passes and the workspace is what refuses it.
  await expect(locate(sound, 'episodes/ep-002')).rejects.toThrow('Audio path escapes workspace');
  await expect(locate('asset://P2/audio/v.wav')).rejects.toThrow('expected P1, got P2');
  await expect(locate('missing.wav')).rejects.toThrow('Audio path is not a file: missing.wav');
});
