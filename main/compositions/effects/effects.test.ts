/*
 * Tests effect packs from the catalog to the finished page, mostly through the same tool and
 * requests that the program uses. The setup starts doubles for the hosted service, fills the
 * catalogs and makes the project "p1". Most tests then write a fresh page, apply packs to it and
 * compare the text of the file. The database and the doubles are shared by all tests, so what one
 * test does to the catalog is still there for the next.
 */
import { readFileSync } from 'node:fs';
import { runInNewContext } from 'node:vm';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { ask } from '../../../tests/askAsWindow';
import { callTool } from '../../../tests/callTool';
import { type Doubles, startDoubles } from '../../../tests/doubles';
import { makeProject, putFile, readText } from '../../../tests/projects';
import { openMemoryDatabase } from '../../memory';
import { initializeSfxCatalogService } from '../../sounds';
import { createApplyEffectPackTool } from '../../tools';
import { fontCatalogService, initializeFontCatalogService } from '../fonts/fontCatalog';
import { registerCatalogHandlers } from '../registerCatalogHandlers';
import { buildEffectPreview } from './buildEffectPreview';
import { type CaptionGroup, parseCaptionGroups } from './captionGroups';
import { effectPackCatalogService, initializeEffectPackCatalogService } from './effectPackCatalog';
import { fillEffectPackCode, resolveEffectPackParams } from './effectPackParams';

let doubles: Doubles;
const database = openMemoryDatabase(':memory:');

beforeAll(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  // Font and effect services must exist before a pack is applied, as applyEffectPack refuses
  // without them. The plain initializer is used because startEffectPackCatalog would also begin a
  // sync in the background.
  initializeFontCatalogService(database);
  initializeEffectPackCatalogService(database);
  registerCatalogHandlers();
  // Without these entries a pack with a sound would bring a warning, and pageWith accepts none.
  await initializeSfxCatalogService(database).syncFromSupabase();
  // Nothing is stored yet.
  expect(await ask('effectPackCatalog:list')).toMatchObject({ entries: { length: 12 } });
  expect(await ask('effectPackCatalog:sync')).toEqual({ success: true, count: 12 });
  await makeProject();
});
afterAll(() => doubles.stop());

/**
 * Each oddity here has its use. The caption in the comment must not count, and the first script
 * mentions gsap but registers no timeline, so code must not land there. The time "09:10" stands
 * outside "caption-text" and is not part of the words. The second caption has no id and holds its
 * text directly. The line before the registration lacks its semicolon, and the font link keeps the
 * font warning away.
 */
const PAGE = `<!doctype html>
<html>
  <head>
    <link rel="stylesheet" href="fonts/font-face.css" />
    <script>gsap.defaults({ overwrite: false });</script>
  </head>
  <body>
    <div id="root" data-composition-id="film" data-duration="6">
      <!-- <div id="old" class="caption-group">gone</div> -->
      <div id="one" class="caption-group clip" data-start="1.5" data-duration="2" style="color: red">
        <i>09:10</i>
        <div class="caption-text"><span>Tom &amp; </span><span>Jerry's "day"</span></div>
      </div>
      <div class="caption-group clip" data-start="4" data-duration="2">The end</div>
      <script>
        const tl = gsap.timeline({ paused: true });
        tl.from("#root", { opacity: 0 })
        window.__timelines["film"] = tl;
      </script>
    </div>
  </body>
</html>
`;

/**
 * A target that is given replaces the default as a whole, so { index: 1 } comes without a
 * captionId, which would otherwise win.
 */
const apply = (packId: string, target: object = { captionId: 'one' }, overrides?: object) =>
  callTool(createApplyEffectPackTool(), {
    projectId: 'p1',
    packId,
    target: { type: 'caption', ...target },
    overrides,
  });
const page = () => readText('p1', 'index.html');
/** The page with this effect put on a fresh one. */
async function pageWith(...packs: string[]): Promise<string> {
  // The packs go one after another onto the same caption "one". Without packs the plain page comes
  // back.
  putFile('p1', 'index.html', PAGE);
  for (const pack of packs) expect(await apply(pack)).toMatchObject({ success: true, warnings: [] });
  return page();
}
const withoutStyles = (html: string) =>
  html.replace(/ *<style data-effect-pack-style[\s\S]*?<\/style>\n/g, '');

test('an effect on a caption', async () => {
  const html = await pageWith('stamp');
  // The name of the sound file is taken from the page, since the test does not fix it.
  const id = /sfx-[\w-]+\.wav/.exec(html)?.[0];
  expect(html).toContain(`<audio id="sfx-one" class="clip" src="assets/audio/${id}" data-start="1.5" \
data-duration="2" data-track-index="15"></audio>
<div data-caption-text="Tom &amp; Jerry&#39;s &quot;day&quot;" id="one" class="caption-group clip effect-pack-stamp" \
data-start="1.5" data-duration="2" style="color: red; --ep-color:#FF3B30;--ep-size:72px">
        <i>09:10</i>
        <div class="caption-text"><div class="effect-pack-content" data-effect-pack-content="stamp">\
<b class="ep-word">Tom &amp; Jerry&#39;s &quot;day&quot;</b></div></div>`);
  // The code goes in at the start of the registration's line, whose indentation stays behind it.
  // The start of the caption, 1.5, has been filled in as the position on the timeline.
  expect(html).toContain(`tl.from("#root", { opacity: 0 })
/* pack:one:stamp:entrance */
tl.from("#one .ep-word", { scale: 3, opacity: 0, duration: 0.25, ease: "power3.in" }, 1.5);
        window.__timelines["film"] = tl;`);
  // An empty part gets no marker, so this pack has an entrance and no exit.
  expect(html.match(/pack:one/g)).toHaveLength(1);
});

// A br or a block parts words by a space, but not between two Chinese characters, even with
// quotation marks or dots at the break. So "渡船，" and "午夜" are joined, while "船" and "Tea" are
// parted. An inline element parts nothing, and a space that was typed between Chinese characters
// stays.
test.each([
  ['The ferry leaves<br>\n  at midnight', 'The ferry leaves at midnight'],
  [
    '<p>The ferry</p><div>leaves</div><span style="display: block">at</span>midnight',
    'The ferry leaves at midnight',
  ],
  ['un<b>believ</b>able', 'unbelievable'],
  ['渡船，<br>\n  午夜开<p>船</p><br>Tea', '渡船，午夜开船 Tea'],
  ['他说：“走。”<br>好……<br>“再见”', '他说：“走。”好……“再见”'],
  ['渡船 午夜', '渡船 午夜'],
])('the words of %j', (inside, words) => {
  expect(parseCaptionGroups(`<div class="caption-group">${inside}</div>`)).toMatchObject([{ words }]);
});

test('an effect takes the place of any other, and of itself', async () => {
  const answer = await ask('effectPackCatalog:list', { category: 'caption' });
  const slugs = answer.success ? answer.entries.map(({ slug }) => slug) : [];
  // Keeps the loop below from passing because it had nothing to go through.
  expect(slugs).toHaveLength(12);
  for (const [index, slug] of slugs.entries()) {
    const fresh = await pageWith(slug);
    // For index 0 this is at(-1), the last pack, so each pack has a different one before it.
    const before = slugs.at(index - 1)!;
    // Putting the same pack on twice at the end shows that its own earlier code, sound and markup
    // are replaced and not piled up.
    expect(withoutStyles(await pageWith(before, slug, slug))).toBe(withoutStyles(fresh));
  }
  // A film may have hundreds of captions.
  const sounds = doubles.hosted.seen({ path: /\.wav$/ }).map(({ path }) => path);
  // The loop applies 4 packs in each of 12 rounds, 48 in all, yet no sound may be requested twice.
  expect(sounds).toEqual([...new Set(sounds)]);
});

test('what the caller names is shown, and stays with the next effect', async () => {
  await pageWith();
  // The inner {{text}} must come out as written: filling a template goes over it once and does not
  // look into the values.
  const words = '<3 {{text}} `x`';
  const { appliedCaptionId } = await apply('neon', { index: 1 }, { text: words, color: '#000', sizePx: 9 });
  expect(appliedCaptionId).toBe('caption-1');
  expect(page()).toContain('--ep-color:#000;--ep-size:9px');
  // The caption starts at 4, so 4.05 lies at the edge of the 0.05 seconds allowed. No text is
  // given this time; the words come from those kept on the caption by the effect before.
  await apply('pop', { startTime: 4.05 });
  expect(page()).toContain('<b class="ep-word">&lt;3 {{text}} `x`</b>');
  expect(page()).not.toContain('The end');
});

test('words of any kind fit into the code of a pack', () => {
  const words = `"It's" \`\${1}\` </script>\n\\`;
  // The cast leaves out words, which do not matter here because the override gives the text.
  const caption = { captionId: 'one', dataStart: 1 } as CaptionGroup;
  const params = resolveEffectPackParams({ slug: 'a', paramSchema: {} }, { text: words }, caption);
  // One placeholder for each kind of quote, a number without quotes, and a name that nobody knows,
  // which has to stay.
  const code = fillEffectPackCode(
    '["{{text}}", \'{{text}}\', `{{text}}`, {{start}}, "{{x}}"]',
    params,
    caption,
  );
  expect(code).not.toContain('</script');
  // Running the code turns the escapes back into characters, so equal words prove that nothing was
  // lost or ended a string early.
  expect(runInNewContext(code)).toEqual([words, words, words, 1, '{{x}}']);
});

// Each row gives a title, the page, the pack, the target and the expected message. An empty target
// means the caption "one".
test.each([
  ['no such pack', PAGE, 'gone', {}, 'Pack not found: gone'],
  ['no captions', '<p>', 'pop', {}, 'No caption-group clips found.'],
  [
    'no such caption',
    PAGE,
    'pop',
    { index: 2 },
    'Caption target not resolved. Use captionId, index, or startTime.',
  ],
  [
    'a caption that does not end',
    '<div class="caption-group" id="one"><p>a</p>',
    'pop',
    {},
    /no closing tag/,
  ],
  [
    'a script with a fault',
    PAGE.replace('const tl', 'const const'),
    'pop',
    {},
    /script of the composition cannot be read/,
  ],
  ['another encoding than UTF-8', Buffer.from(`${PAGE}\xd6\xd0`, 'latin1'), 'breaking', {}, /UTF-8/],
])('%s: nothing is written', async (_, html, pack, target, message) => {
  const file = putFile('p1', 'index.html', html);
  // For a row with a target of its own, captionId is emptied, because a filled one is looked at
  // before the index. Index 2 is then one past the two captions of PAGE.
  const answer = await apply(pack, {
    captionId: 'one',
    ...(Object.keys(target).length && { captionId: '' }),
    ...target,
  });
  expect(answer).toMatchObject({ success: false, message: expect.stringMatching(message) });
  // Bytes are compared, not text, since one of the pages is not valid UTF-8 and would change by
  // being decoded.
  expect(readFileSync(file).equals(Buffer.from(html))).toBe(true);
});

test('a catalog that cannot be read, or breaks a rule, leaves the last one', async () => {
  const table = doubles.hosted.table('effect_pack_catalog');
  const rows = [...table.rows];
  // One bad row after twelve good ones has to fail the whole sync.
  table.set([...rows, { ...rows[0], id: rows[0]!.id, slug: 'Upper' }]);
  expect(await ask('effectPackCatalog:sync')).toMatchObject({ success: false });
  // The second breaks the table's own rule, half way through.
  table.set([rows[1]!, rows[1]!]);
  expect(await ask('effectPackCatalog:sync')).toMatchObject({ success: false });
  for (const name of ['effect_pack_catalog', 'font_catalog']) {
    doubles.hosted.fail({ path: `/rest/v1/${name}` }, { status: 500 });
  }
  expect(await ask('effectPackCatalog:sync')).toMatchObject({ success: false });
  expect(await ask('fontCatalog:sync')).toMatchObject({ success: false });
  expect(await ask('effectPackCatalog:list')).toMatchObject({ entries: { length: 12 } });
  // An unknown slug is a successful answer without an entry, whereas the unknown font below is an
  // error with a code.
  expect(await ask('effectPackCatalog:getBySlug', { slug: 'gone' })).toEqual({ success: true, entry: null });
  expect(await ask('fontCatalog:downloadFull', { fontId: 'gone' })).toMatchObject({ code: 'NOT_FOUND' });
});

test("the film of an episode reaches its effect's sound", async () => {
  await makeProject({ id: 'series' }, 1);
  putFile('series', 'episodes/ep-001/index.html', PAGE);
  const target = { type: 'caption' as const, captionId: 'one' };
  const call = { projectId: 'series', packId: 'stamp', target };
  const answer = await callTool(createApplyEffectPackTool(), call, { projectId: 'series' });
  expect(answer).toMatchObject({ success: true, warnings: [] });
  const sound = /src="(assets\/audio\/.+?)"/.exec(readText('series', 'episodes/ep-001/index.html'))?.[1];
  // The src is looked up from the episode's folder, so a sound that lay in the project's shared
  // folder alone would not be found.
  expect(readText('series', `episodes/ep-001/${sound}`)).not.toBe('');
});

test('a preview has its fonts in it, and one whose code cannot be read stands still', async () => {
  const pack = effectPackCatalogService!.getBySlug('pixel')!;
  // In a plain replacement "$&" would bring in the matched text. It stands in the sample text and
  // in the GSAP text below, and has to survive in both.
  const previewConfig = { ...pack.previewConfig, sampleText: '<b>1 & $& 2' };
  const build = (more: object) =>
    buildEffectPreview(
      { ...pack, previewConfig, ...more },
      {
        gsap: '/* $& */',
        // The font "gone" is in no catalog; the preview must still be built with the others.
        fontFaces: (text) =>
          fontCatalogService!.embedFonts([...pack.fontSpecs, { fontId: 'gone', weight: 1 }], text),
      },
    );
  const moving = await build({});
  expect(moving).toContain('&lt;b&gt;1 &amp; $&amp; 2</b>');
  expect(moving).toContain('<script>/* $& */</script>');
  expect(moving).toMatch(/font-family: "Press Start 2P";[^}]+url\("data:font\/woff2;base64,/);
  expect(moving).toContain('pack:caption:pixel:entrance');
  // This call never closes, so parsing fails and withEffect puts the pack on again without
  // entrance and exit. The words are then there, but no marker.
  const still = await build({ gsapEntrance: 'tl.from(' });
  expect(still).toContain('$&amp; 2</b>');
  expect(still).not.toContain('pack:caption');
});
