/*
 * Checks how the gallery merges hosted rows with the built-in styles and what its cache holds
 * after a sync fails. One set of service doubles serves all the tests, while each test gets a new
 * gallery on an empty in-memory database.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { openDatabase } from '../../../platform/database';
import { type Doubles, startDoubles } from '../../../tests/doubles';
import { VisualSpecGalleryService } from './VisualSpecGalleryService';

let doubles: Doubles;
let gallery: VisualSpecGalleryService;
beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
});
afterAll(() => doubles.stop());
beforeEach(() => {
  gallery = new VisualSpecGalleryService(openDatabase(':memory:'));
  gallery.init();
});

/**
 * `more` is spread last, so a row can override defaults such as `kind` and `enabled`.
 */
const row = (nn: string, more: object) => ({
  id: `10000000-0000-4000-8000-0000000000${nn}`,
  kind: 'style',
  description_zh: '',
  description_en: '',
  images: null,
  project_types: null,
  enabled: true,
  ...more,
});
/**
 * Two rows share the style anime, and the later in order wins. Row 02 also mixes both spellings of
 * the sort field and holds a URL that is not http, which is dropped.
 */
const hosted = [
  row('01', { style: 'anime', title_en: 'Old anime', sort_order: 1 }),
  row('02', {
    style: 'anime',
    title_en: 'New anime',
    sort_order: 2,
    images: [
      { url: 'http://a/2', sort_order: 2 },
      { url: 'file:b' },
      { url: 'http://a/1', thumb_url: 'http://a/t', sortOrder: 1 },
    ],
  }),
  row('03', { style: 'noir', project_types: ['tvc'], sort_order: 3 }),
  row('04', { style: 'noir', kind: 'anchor_example', sample_prompt_anchor: 'dark', sort_order: 4 }),
  row('05', { style: 'comic', enabled: false, sort_order: 5 }),
];

test('hosted entries take the place of the built-in ones', async () => {
  // Before a sync there are just the 13 built-in styles, numbered 0 to 12.
  expect(gallery.listCatalog().map(({ sortOrder }) => sortOrder)).toEqual([...Array(13).keys()]);
  doubles.hosted.table('visual_spec_gallery').set(hosted);
  // Five rows are hosted, but the query asks for enabled ones, which leaves out 05.
  expect(await gallery.syncFromSupabase()).toBe(4);
  const all = gallery.listCatalog();
  // 13 styles, each once, and the one example anchor.
  expect(all).toHaveLength(14);
  // A style keeps its built-in position, here 5, whatever the hosted `sort_order` says.
  expect(all[5]).toMatchObject({
    titleEn: 'New anime',
    images: [{ url: 'http://a/1', thumbUrl: 'http://a/t' }, { url: 'http://a/2' }],
  });
  expect(all.at(-1)).toMatchObject({ kind: 'anchor_example', samplePromptAnchor: 'dark' });
  const stylesOf = (type: string) => gallery.listCatalog(type).filter(({ kind }) => kind === 'style').length;
  // The hosted noir is for tvc alone, so "general" loses that style and sees 12.
  expect([stylesOf('general'), stylesOf('tvc')]).toEqual([12, 13]);
});

test('a failed or faulty sync keeps what was there', async () => {
  doubles.hosted.table('visual_spec_gallery').set(hosted);
  await gallery.syncFromSupabase();
  doubles.hosted.fail({ path: '/rest/v1/visual_spec_gallery' }, { status: 500, body: 'down' });
  await expect(gallery.syncFromSupabase()).rejects.toThrow('down');
  // Rows are parsed before the old cache is deleted, so one that breaks the schema costs nothing
  // already stored.
  doubles.hosted.table('visual_spec_gallery').set([...hosted, row('06', { style: 'cubism', sort_order: 6 })]);
  await expect(gallery.syncFromSupabase()).rejects.toThrow();
  expect(gallery.readCache()).toHaveLength(4);
});
