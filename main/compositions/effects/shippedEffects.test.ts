/*
 * Fills the effect catalog without a hosted one and applies each of its effects to a small page
 * through the tool that agents use. The catalog service is a module-wide value that exists after
 * startEffectPackCatalog, and it has to be filled before it is listed. At the end the same
 * database is started again with a single effect in its table.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { callTool } from '../../../tests/callTool';
import { makeProject, putFile, readText, useFreshHome } from '../../../tests/projects';
import { openMemoryDatabase } from '../../memory';
import { createApplyEffectPackTool } from '../../tools';
import { initializeFontCatalogService } from '../fonts/fontCatalog';
import { EffectPackTable } from './EffectPackTable';
import { effectPackCatalogService, startEffectPackCatalog } from './effectPackCatalog';

/**
 * Holds a timeline script on purpose: without one, applying an effect would answer with a warning,
 * and the test expects none.
 */
const PAGE = `<!doctype html>
<html>
  <head><link rel="stylesheet" href="fonts/font-face.css" /></head>
  <body>
    <div id="one" class="caption-group clip" data-start="1" data-duration="2">Hello</div>
    <script>
      const tl = gsap.timeline({ paused: true });
      window.__timelines["film"] = tl;
    </script>
  </body>
</html>
`;

test('without a hosted catalog the effects of the program are there, and agents can apply each', async () => {
  useFreshHome();
  await makeProject();
  const database = openMemoryDatabase(':memory:');
  initializeFontCatalogService(database);
  startEffectPackCatalog(database);
  await effectPackCatalogService!.ensureFilled();
  const effects = effectPackCatalogService!.listCatalog();
  expect(effects).toHaveLength(8);

  const fonts = readFileSync(join(import.meta.dirname, '../../../resources/fonts/manifest.json'), 'utf8');
  // One entry for each pair of font and weight, the shape of fontSpecs: a font with the weights
  // 400 and 700 gives two.
  const shipped = JSON.parse(fonts).fonts.flatMap(
    ({ fontId, weights }: { fontId: string; weights: { weight: number }[] }) =>
      weights.map(({ weight }) => ({ fontId, weight })),
  );
  for (const { slug, fontSpecs, sfxId } of effects) {
    expect(shipped).toEqual(expect.arrayContaining(fontSpecs));
    expect(sfxId).toBeUndefined();
    // The page is written afresh for each effect, so none meets the traces of the one before.
    putFile('p1', 'index.html', PAGE);
    const target = { type: 'caption', captionId: 'one' };
    const answer = await callTool(createApplyEffectPackTool(), { projectId: 'p1', packId: slug, target });
    expect(answer).toMatchObject({ success: true, warnings: [] });
    expect(readText('p1', 'index.html')).toContain(`pack:one:${slug}:entrance`);
  }

  // What a service had given before stays.
  new EffectPackTable(database).replace(effects.slice(0, 1));
  // The table now holds one effect, and filling it again must not bring back the other seven.
  startEffectPackCatalog(database);
  await effectPackCatalogService!.ensureFilled();
  expect(effectPackCatalogService!.listCatalog()).toHaveLength(1);
});
