/*
 * A temporary folder stands for the program's resources in the first test, with a template of two
 * tiny files. Its steps build on each other: each copy or reframe finds the page that the step
 * before has left. The second test reads the page that really ships, and checks that every option
 * reaches it.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { app } from '../../../platform/desktop';
import { buildDefaultCompositionHtml, copyCompositionTemplate, reframeTemplate } from './compositionTemplate';

test('the composition template fills a workspace and spares it when asked to', async () => {
  const resources = mkdtempSync(join(tmpdir(), 'resources-'));
  const folder = vi.spyOn(app, 'folder').mockReturnValue(resources);
  // The next test needs the real resources folder, so the spy must go even when this test fails.
  onTestFinished(() => folder.mockRestore());
  const [source, target] = [join(resources, 'composition-template'), join(resources, 'workspace')];
  mkdirSync(join(source, 'compositions'), { recursive: true });
  writeFileSync(join(source, 'compositions', 'page.html'), 'page');
  // One length is enough to tell frames apart: 1280 before "px" becomes the frame's width, which
  // is 720 for 9:16.
  writeFileSync(join(source, 'index.html'), 'width: 1280px');
  mkdirSync(target);
  writeFileSync(join(target, 'index.html'), 'mine');

  await copyCompositionTemplate(target, { aspectRatio: '9:16', keepExisting: true });
  expect(readFileSync(join(target, 'index.html'), 'utf8')).toBe('mine');
  expect(readFileSync(join(target, 'compositions', 'page.html'), 'utf8')).toBe('page');
  await copyCompositionTemplate(target, { aspectRatio: '9:16' });
  expect(readFileSync(join(target, 'index.html'), 'utf8')).toBe('width: 720px');
  // The project has another frame by now, and nobody has worked at the page.
  await reframeTemplate(target, '16:9');
  expect(readFileSync(join(target, 'index.html'), 'utf8')).toBe('width: 1280px');
  writeFileSync(join(target, 'index.html'), 'mine');
  // A page is replaced only if it equals, letter for letter, the template in one of the other
  // ratios, and "mine" equals none.
  await reframeTemplate(target, '9:16');
  expect(readFileSync(join(target, 'index.html'), 'utf8')).toBe('mine');
  // The copy now fails with ENOENT on the source folder itself, the one failure that gets a
  // message of its own.
  rmSync(source, { recursive: true });
  await expect(copyCompositionTemplate(target, { aspectRatio: '9:16' })).rejects.toThrow(
    `Zeravuraru template directory not found: ${source}`,
  );
});

// A width of 0 counts as missing, and then the height of 500 is dropped too: 3:4 alone gives 720 ×
// 960.
test.each([
  [{}, 'default', 6, 1280, 720],
  [{ aspectRatio: '9:16' }, 'default', 6, 720, 1280],
  [{ width: 0, height: 500, aspectRatio: '3:4' }, 'default', 6, 720, 960],
  [{ compositionId: 'intro', durationSec: 2.5, width: 720, height: 500 }, 'intro', 2.5, 720, 500],
] as const)('the default composition with %j', (options, id, seconds, width, height) => {
  const page = buildDefaultCompositionHtml(options);
  const frame = `data-width="${width}" data-height="${height}"`;
  expect(page).toContain(`data-composition-id="${id}" data-start="0" data-duration="${seconds}" ${frame}>`);
  expect(page).toContain(`window.__timelines["${id}"] = tl;`);
  // The page states its size in two style rules besides the data attributes, and both must follow
  // the frame.
  expect(page.match(new RegExp(`width: ${width}px;\\s+height: ${height}px;`, 'g'))).toHaveLength(2);
});
