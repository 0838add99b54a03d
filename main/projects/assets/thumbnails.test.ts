/*
 * Asks for thumbnails and covers through the registered schemes, as a page would, with real files
 * in a fresh home for each test. The handlers are registered once, before the first request, and
 * find the current project by its id each time. Stills of films need ffmpeg on the machine, and
 * the last test needs mkfifo.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync, rmSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { projectCoverUrl } from '../../../common/assets';
import { schemes } from '../../../platform/desktop';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { getProjectDir, registerAssetProtocol, registerProjectFileProtocol } from '..';
import { deleteProjectAsset } from './assetFiles';

const drawing = (colour: string, width = 1600) =>
  sharp({ create: { width, height: width / 2, channels: 3, background: colour } })
    .png()
    .toBuffer();

/** What a page gets for an address: the picture's format, width and the red in it, or the status. */
async function look(url: string) {
  const { signal } = new AbortController();
  const answer = await schemes.answer(url.split(':')[0]!, { url, method: 'GET', headers: {}, signal });
  // Only a body of bytes is taken for a picture; refusals, with a text or no body, are told by
  // their status.
  if (!(answer.body instanceof Uint8Array)) return answer.status;
  const { format, width } = await sharp(answer.body).metadata();
  const { dominant } = await sharp(answer.body).stats();
  // WebP at this quality may shift colours a little, so half of the red range decides instead of
  // an exact value.
  return [format, width, dominant.r > 128 ? 'red' : 'dark'];
}

beforeAll(() => {
  registerAssetProtocol();
  registerProjectFileProtocol();
});
beforeEach(async () => {
  useFreshHome();
  await makeProject();
});

test('a picture comes in the size it is drawn in, and anew when another takes its place', async () => {
  const url = 'asset://p1/images/%E6%98%A5.png?v=1&width=300';
  const file = putFile('p1', 'assets/images/春.png', await drawing('#f00'));
  // The 300 asked for is rounded to 320 before the copy is made, and the original is 1600 wide, so
  // nothing has to be enlarged.
  expect(await look(url)).toEqual(['webp', 320, 'red']);
  putFile('p1', 'assets/images/春.png', await drawing('#000'));
  // Copied from elsewhere, it may be older than the one before.
  utimesSync(file, new Date('2020-01-01'), new Date('2020-01-01'));
  expect(await look(url)).toEqual(['webp', 320, 'dark']);

  const kept = () => readdirSync(join(getProjectDir('p1'), '.thumbnails'));
  // Copies are named after path and width, so the second picture's copy has replaced the first
  // one's.
  expect(kept()).toHaveLength(1);
  await deleteProjectAsset('p1', '春.png');
  expect(kept()).toHaveLength(0);
  // With the original gone the request throws, which the scheme answers with 500.
  expect(await look(url)).toBe(500);
});

test('a drawing is sharp in any size, and one that takes for ever is no picture', async () => {
  // What stands before it tells nothing of what it is.
  const svg = (content: string) =>
    `<!--${' '.repeat(5000)}--><svg xmlns="http://www.w3.org/2000/svg" width="16" height="16">${content}</svg>`;
  const spot = '<rect id="a0" width="16" height="16" fill="#f00"/>';
  putFile('p1', 'assets/images/icon.svg', svg(spot));
  expect(await look('asset://p1/images/icon.svg?width=300')).toEqual(['webp', 320, 'red']);
  // Each level draws the one below ten times, so nine levels ask for 10^9 copies of the spot.
  const levels = [1, 2, 3, 4, 5, 6, 7, 8, 9].map(
    (level) => `<g id="a${level}">${`<use href="#a${level - 1}"/>`.repeat(10)}</g>`,
  );
  putFile('p1', 'assets/images/icon.svg', svg(spot + levels.join('')));
  // The thumbnail fails, and an SVG is then held back with 204 where another picture would be sent
  // in full.
  expect(await look('asset://p1/images/icon.svg?width=300')).toBe(204);
});

test('a project shows its newest picture, and its film while it has none', async () => {
  const cover = `${projectCoverUrl('p1', '1')}&width=240`;
  expect(await look(cover)).toBe(204);
  putFile('p1', 'exports/final.mp4', 'damaged');
  expect(await look(cover)).toBe(204);
  const film = join(getProjectDir('p1'), 'exports/final.mp4');
  // At 0.4 seconds the film ends before the one-second mark where stills are first sought, so the
  // frame must come from its start.
  const red = ['-f', 'lavfi', '-i', 'color=red:s=640x360:d=0.4'];
  execFileSync('ffmpeg', ['-y', '-v', 'error', ...red, film]);
  expect(await look(cover)).toEqual(['webp', 240, 'red']);
  putFile('p1', 'assets/images/a.png', await drawing('#000'));
  // The picture wins although the film is still there.
  expect(await look(cover)).toEqual(['webp', 240, 'dark']);
});

test.skipIf(process.platform === 'win32')(
  'a pipe in the place of the film is no picture, and nobody waits for it',
  async () => {
    // Writing the file first makes sure that its folder exists; it must go again because mkfifo
    // refuses a path that is taken.
    const film = putFile('p1', 'exports/final.mp4');
    rmSync(film);
    execFileSync('mkfifo', [film]);
    expect(await look(`${projectCoverUrl('p1', '1')}&width=240`)).toBe(204);
  },
);
