import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { buildDefaultCompositionHtml, copyCompositionTemplate } from './compositionTemplate';

test('the composition template fills a workspace and spares it when asked to', async () => {
  const home = mkdtempSync(join(tmpdir(), 'template-'));
  const [source, target] = [join(home, 'template'), join(home, 'workspace')];
  mkdirSync(join(source, 'compositions'), { recursive: true });
  writeFileSync(join(source, 'compositions', 'page.html'), 'page');
  mkdirSync(target);
  writeFileSync(join(target, 'index.html'), 'mine');

  await copyCompositionTemplate(target, { aspectRatio: '9:16', source, keepExisting: true });
  expect(readFileSync(join(target, 'index.html'), 'utf8')).toBe('mine');
  expect(readFileSync(join(target, 'compositions', 'page.html'), 'utf8')).toBe('page');
  await copyCompositionTemplate(target, { aspectRatio: '9:16', source });
  expect(readFileSync(join(target, 'index.html'), 'utf8')).toBe(
    buildDefaultCompositionHtml({ aspectRatio: '9:16' }),
  );
  const missing = join(home, 'missing');
  await expect(copyCompositionTemplate(target, { aspectRatio: '9:16', source: missing })).rejects.toThrow(
    `Zeravuraru template directory not found: ${missing}`,
  );
});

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
  expect(page.match(new RegExp(`width: ${width}px;\\s+height: ${height}px;`, 'g'))).toHaveLength(2);
});
