import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { copyCompositionTemplate } from './compositionTemplate';

test('the composition template fills a workspace and spares it when asked to', async () => {
  const home = mkdtempSync(join(tmpdir(), 'template-'));
  const [source, target] = [join(home, 'template'), join(home, 'workspace')];
  mkdirSync(join(source, 'compositions'), { recursive: true });
  writeFileSync(join(source, 'index.html'), 'template');
  writeFileSync(join(source, 'compositions', 'page.html'), 'page');
  mkdirSync(target);
  writeFileSync(join(target, 'index.html'), 'mine');

  await copyCompositionTemplate(target, { aspectRatio: '9:16', source, keepExisting: true });
  expect(readFileSync(join(target, 'index.html'), 'utf8')).toBe('mine');
  expect(readFileSync(join(target, 'compositions', 'page.html'), 'utf8')).toBe('page');
  await copyCompositionTemplate(target, { aspectRatio: '9:16', source });
  expect(readFileSync(join(target, 'index.html'), 'utf8')).toBe('template');
  const missing = join(home, 'missing');
  await expect(copyCompositionTemplate(target, { aspectRatio: '9:16', source: missing })).rejects.toThrow(
    `Zeravuraru template directory not found: ${missing}`,
  );
});
