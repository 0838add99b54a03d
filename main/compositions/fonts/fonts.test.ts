/*
 * Runs the font catalog against the fonts in the resources folder, a database in memory and real
 * files in temporary folders. Hosted tables and downloads come from local doubles, which are
 * started once and shared by the tests. Each test gets a new home folder and a new catalog, so
 * nothing that one has downloaded or copied reaches the next. The last two tables check how file
 * names and font addresses are read.
 */
import { createHash } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { zipSync } from 'fflate';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { FontSpec } from '../../../common/compositions';
import { openDatabase } from '../../../platform/database';
import { type Doubles, startDoubles } from '../../../tests/doubles';
import { FontCatalogService } from './FontCatalogService';
import { FontSet } from './FontSet';
import { workspaceFontFileName } from './fontFaces';
import { forgetUnusedFonts } from './placeFont';
import { parseBundledFontUrl } from './registerBundledFontProtocol';
import { weightFromFontFileName } from './userFonts';

const shipped = join(import.meta.dirname, '../../../resources/fonts');
let scratch: string;
let doubles: Doubles;
let catalog: FontCatalogService;
beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
});
afterAll(() => doubles.stop());
// User fonts lie below HOME, so moving it gives every test an empty store of downloaded and shared
// fonts.
beforeEach(() => {
  scratch = mkdtempSync(join(tmpdir(), 'fonts-'));
  process.env.HOME = scratch;
  catalog = new FontCatalogService({ db: openDatabase(':memory:'), bundledFontsDir: shipped });
});

test('every caption font ships with the program, undamaged', async () => {
  expect(await catalog.validateBundledFonts()).toEqual({ ok: true, errors: [] });
  const specs = await catalog.getBundledCatalogFontSpecs();
  // Styles are left out of the comparison, and further fonts may ship without breaking it.
  expect(specs.map(({ fontId, weight }) => `${fontId} ${weight}`)).toEqual(
    expect.arrayContaining([
      'alimama-shuheiti 700',
      'harmonyos-sans 500',
      'source-han-sans 400',
      'source-han-sans 900',
      'jf-open-huninn 400',
      'source-han-serif 300',
      'source-han-serif 400',
      'alibaba-puhuiti 500',
      'alibaba-puhuiti 700',
      'press-start-2p 400',
    ]),
  );
  // Quotes, punctuation and digits have to be covered as well; spaces are skipped. One character
  // is lacking and the new home has no full font, hence needsFullFont.
  const check = await catalog.checkMissingGlyphs('今天，嗯，约翰·列农 said “Hi” 1！龘', 'source-han-sans');
  expect(check).toEqual({ missing: ['龘'], needsFullFont: true, fullFontInstalled: false, subsetOnly: true });
  // With a font chosen, a character must also be among that font's own code points, so the answer
  // can differ from font to font.
  expect((await catalog.checkMissingGlyphs('Go 开始', 'press-start-2p')).missing).toEqual(['开', '始']);
});

test('a workspace gets the fonts it lacks and keeps those of its other captions', async () => {
  const workspace = join(scratch, 'film');
  const css = () => readFileSync(join(workspace, 'fonts/font-face.css'), 'utf8');
  // A workspace that does not exist is reported in the answer and is not created.
  expect(await catalog.ensureWorkspaceFontsReady(workspace)).toMatchObject({
    ok: false,
    error: `Workspace not found: ${workspace}`,
  });
  mkdirSync(workspace);
  const first = await catalog.ensureWorkspaceFontsReady(workspace);
  // In an empty workspace all faces are missing, so what was copied equals what was expected.
  expect(first).toMatchObject({ ok: true, materialized: first.expected });
  expect(css().match(/@font-face/g)).toHaveLength(first.expected.length);
  // Files and stylesheet are both there now, so the second call returns before it copies anything.
  expect((await catalog.ensureWorkspaceFontsReady(workspace)).materialized).toEqual([]);

  const folder = join(workspace, 'fonts');
  // The rule for this file is still in the stylesheet. The next merge has to drop it, even though
  // that merge is about another font.
  rmSync(join(folder, 'press-start-2p-400.woff2'));
  const spec: FontSpec = { fontId: 'long-cang', weight: 400 };
  // Three specs give one file and two rules: both styles share long-cang-400.woff2, and the
  // repeated spec yields the same rule text, which the set holds once.
  await catalog.materializeFontsToDir(folder, [spec, { ...spec, style: 'italic' }, spec]);
  expect(css()).not.toContain('Press Start 2P');
  expect(css()).toContain('Source Han Sans SC');
  // The rule from the first run was replaced, not added to; otherwise there would be three.
  expect(css().match(/Long Cang/g)).toHaveLength(2);
  expect(css().endsWith('url("./long-cang-400.woff2") format("woff2");\n}\n')).toBe(true);

  // The stylesheet as a user or an agent went on with it.
  writeFileSync(join(folder, '品牌 字体 (1).otf'), '');
  const face = (name: string, source: string) => `@font-face { font-family: ${name}; src: url(${source}); }`;
  // Each rule names its source in another way. The first loses ?v=2 and is then decoded before the
  // file is looked up; the second has a space and brackets inside its quotes; the third carries
  // its data and needs no file. The comment and the .title rule are no font faces and must pass
  // through unchanged.
  const own = [
    '/* 品牌 */',
    face('Brand', `"./${encodeURIComponent('品牌 字体 (1).otf')}?v=2"`),
    face('Plain', "'品牌 字体 (1).otf'"),
    face('Inside', 'data:font/woff2;base64,AAAA'),
    '.title { letter-spacing: 0.1em; }',
  ].join('\n');
  // No file is called gone.otf, so this is the one rule that has to go.
  writeFileSync(join(folder, 'font-face.css'), `${own}\n${face('Gone', 'gone.otf')}\n`);
  await catalog.materializeFontsToDir(folder, [spec]);
  // The user's text stays to the letter, with the new rule after a blank line.
  expect(css().startsWith(`${own}\n\n@font-face {\n  font-family: "Long Cang";`)).toBe(true);
  expect(css()).not.toContain('Gone');

  // The cast lets a string through where the type asks for a number.
  const wrong = (fontId: string, weight: unknown) =>
    catalog.materializeFontsToDir(folder, [{ fontId, weight: weight as number }]);
  await expect(wrong('none', 400)).rejects.toThrow('Unknown font_id: none');
  // Weights are compared strictly, so the string matches no face and the call throws before a
  // target path is made from it.
  await expect(wrong('long-cang', '../long-cang/400')).rejects.toThrow('Font file not found');
});

test('whoever finds all fonts in a workspace also finds them declared', async () => {
  const folder = join(scratch, 'fonts');
  mkdirSync(folder);
  // The workspace has a caption of its own, but not yet the fonts of this version.
  writeFileSync(join(folder, 'font-face.css'), '.title { letter-spacing: 0.1em; }');
  // Not awaited, so that the second call can come in between. The stylesheet already has text, so
  // that call regenerates nothing once it sees all the files; it relies on the rules having been
  // written before them.
  const first = catalog.ensureWorkspaceFontsReady(scratch);
  const files = (await catalog.getBundledCatalogFontSpecs()).map((spec) => workspaceFontFileName(spec));
  // Each turn hands control back to the event loop; without that the first call could not go on
  // and the loop would not end.
  while (!files.every((file) => existsSync(join(folder, file)))) await new Promise(setImmediate);
  expect((await catalog.ensureWorkspaceFontsReady(scratch)).ok).toBe(true);
  expect(readFileSync(join(folder, 'font-face.css'), 'utf8')).toContain('Source Han Sans SC');
  // Comes after the checks on purpose: awaited earlier, it would hide a stylesheet that is written
  // last.
  await first;
});

test('a font takes room once, however many workspaces have it', async () => {
  const spec: FontSpec = { fontId: 'press-start-2p', weight: 400 };
  const place = async (name: string) =>
    (await catalog.materializeFontsToDir(join(scratch, name), [spec])).fontFiles[0]!;
  const [one, other] = [await place('ep-001'), await place('ep-002')];
  // Placing a font again in the same folder gives the same path and, as the listing shows, leaves
  // no other files behind.
  expect(await place('ep-002')).toBe(other);
  expect(readdirSync(join(scratch, 'ep-002'))).toEqual(['font-face.css', 'press-start-2p-400.woff2']);
  // Equal inode numbers mean that both paths lead to one file on the disk.
  expect(statSync(one).ino).toBe(statSync(other).ino);

  const shared = join(scratch, '.tessaloom/fonts/.shared');
  // Both workspaces still use the font, so this first cleaning must keep it. Once their folders
  // are gone, the second one empties the store.
  await forgetUnusedFonts();
  expect(readdirSync(shared)).not.toEqual([]);
  for (const name of ['ep-001', 'ep-002']) rmSync(join(scratch, name), { recursive: true });
  await forgetUnusedFonts();
  expect(readdirSync(shared)).toEqual([]);
});

test('the hosted catalog is copied, and full fonts are fetched and then preferred', async () => {
  const row = { display_name: 'Cang', family_name: 'Long Cang', category: 'handwriting', license: 'OFL' };
  // The null list has to come out as an empty one.
  const lists = { scene_tags: ['vlog'], emotion_tags: null, weights: [{ weight: 400, bundled: true }] };
  // One font lies in a subfolder and tells its weight by name, Bold for 700. The other names none
  // and gets the first weight of its catalog entry, 400. The third file is no font and is passed
  // over.
  const archive = zipSync({
    'a/Font-Bold.woff2': new Uint8Array([7]),
    'Font.woff2': new Uint8Array([4]),
    'read.me': new Uint8Array(),
  });
  const address = doubles.files.put('/cang.zip', archive);
  const cang = { ...row, ...lists, id: '1', font_id: 'long-cang', full_font_oss_url: address, enabled: true };
  // The second row is switched off, so the sync below counts one.
  doubles.hosted.table('font_catalog').set([cang, { ...cang, id: '2', font_id: 'off', enabled: false }]);

  // Nothing has been synced yet, so the list comes from the shipped manifest.
  expect((await catalog.listCatalog())[0]).toMatchObject({ fontId: 'source-han-sans', category: 'sans' });
  expect(await catalog.syncFromSupabase()).toBe(1);
  // Knowing an address is not enough: until the package is downloaded, the shipped file is used.
  expect(await catalog.resolveFontFile('long-cang', 400)).toBe(join(shipped, 'long-cang-400.woff2'));
  const folder = await catalog.downloadFullFont('long-cang');
  expect(readdirSync(folder)).toEqual(['400.woff2', '700.woff2']);
  expect(await catalog.resolveFontFile('long-cang', 400)).toBe(join(folder, '400.woff2'));

  // A package that is broken leaves the font as it was.
  doubles.files.put('/cang.zip', zipSync({ 'read.me': new Uint8Array() }));
  await expect(catalog.downloadFullFont('long-cang')).rejects.toThrow('No .woff2 files found in package');
  doubles.files.put('/cang.zip', Buffer.from('<html>Sign in</html>'));
  await expect(catalog.downloadFullFont('long-cang')).rejects.toThrow('no ZIP archive');
  await catalog.syncFromSupabase();
  // The sync has written the rows anew, yet the font still counts as installed, since that is read
  // from the disk. The two broken packages have not removed it. Shipped fonts are no longer listed
  // beside the hosted one.
  expect(await catalog.listCatalog()).toMatchObject([
    { sceneTags: ['vlog'], emotionTags: [], fullFontInstalled: true },
  ]);
  // This font is not in the synced table, and its shipped entry has no address.
  await expect(catalog.downloadFullFont('press-start-2p')).rejects.toThrow('No full font package');
});

test('a newer font set takes the place of the shipped one as a whole, or not at all', async () => {
  const own = join(scratch, 'shipped');
  mkdirSync(own);
  // Writes a set into the shipped folder, or serves it from the doubles under the given name.
  // Weights follow the order of the files: the first is 100, the second 200.
  const publish = (
    folder: string,
    version: number,
    files: Record<string, string>,
    { text = '', fontId = 'one' } = {},
  ) => {
    const weights = Object.entries(files).map(([file, content], at) => ({
      weight: (at + 1) * 100,
      file,
      sha256: createHash('sha256').update(content).digest('hex'),
    }));
    const fonts = [{ fontId, familyName: 'One', license: 'OFL', weights }];
    const manifest = JSON.stringify({ version, generatedAt: 1, fonts });
    if (folder === own) writeFileSync(join(own, 'manifest.json'), manifest);
    else doubles.files.put(`/${folder}/manifest.json`, manifest);
    for (const [file, content] of Object.entries(files)) {
      // The checksum was taken from content; a given text is served in its place and so no longer
      // matches it.
      if (folder === own) writeFileSync(join(own, file), content);
      else doubles.files.put(`/${folder}/${file}`, text || content);
    }
    return `${doubles.files.url}/${folder}/manifest.json`;
  };
  publish(own, 1, { 'a.woff2': 'old' });
  const set = new FontSet(own);
  // Version and generatedAt are both equal to the shipped ones, and equal is not newer.
  expect(await set.update(publish('same', 1, { 'a.woff2': 'same' }))).toBe(false);
  expect(await set.update(publish('new', 2, { 'a.woff2': 'new', 'b.woff2': 'more' }))).toBe(true);
  expect(readFileSync((await set.find('one', 200))!, 'utf8')).toBe('more');
  // The checksum is that of 'whole', but 'who' arrives, like a download that broke off.
  await expect(set.update(publish('cut', 3, { 'a.woff2': 'whole' }, { text: 'who' }))).rejects.toThrow(
    'checksum mismatch',
  );
  await expect(set.update(publish('out', 3, { '../../a.woff2': 'x' }))).rejects.toThrow(
    'names a file outside',
  );
  // Refused while the manifest is parsed, before any file is fetched, because ids become file
  // names.
  await expect(set.update(publish('id', 3, { 'a.woff2': 'x' }, { fontId: '../one' }))).rejects.toThrow(
    'fontId',
  );
  // A new FontSet reads the disk afresh: after three failed updates the downloaded version 2 is
  // still complete and preferred to the shipped version 1.
  expect(readFileSync((await new FontSet(own).find('one', 100))!, 'utf8')).toBe('new');
  // The program was updated and brings a newer set itself.
  publish(own, 4, { 'a.woff2': 'newest' });
  // The downloaded set has version 2 and generatedAt 1, the shipped one now 4 and 2. Neither
  // number is higher in the download, so the shipped folder is chosen although the other still
  // exists.
  const later = { ...JSON.parse(readFileSync(join(own, 'manifest.json'), 'utf8')), generatedAt: 2 };
  writeFileSync(join(own, 'manifest.json'), JSON.stringify(later));
  expect(readFileSync((await new FontSet(own).find('one', 100))!, 'utf8')).toBe('newest');
});

// ExtraBold must not be taken for Bold, the ending may be in capitals, and 2300 must not be read
// as 300.
test.each([
  ['Font_300.woff2', 300],
  ['Font-ExtraBold.woff2', 800],
  ['Font-Bold.WOFF2', 700],
  ['Font2300.woff2', undefined],
])('%s has the weight %s', (name, weight) => expect(weightFromFontFileName(name)).toBe(weight));

// The font id is percent-decoded and letters after the weight are ignored. A missing id, a missing
// weight or a broken escape gives undefined and does not throw.
test.each([
  ['bundledfont://source-han-sans/400', 'source-han-sans 400'],
  ['bundledfont://a%20b/400abc', 'a b 400'],
  ['bundledfont://source-han-sans/', undefined],
  ['bundledfont:///400', undefined],
  ['bundledfont://%E0/400', undefined],
])('%s', (url, expected) => {
  const found = parseBundledFontUrl(url);
  expect(found && `${found.fontId} ${found.weight}`).toBe(expected);
});
