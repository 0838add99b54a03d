// @vitest-environment happy-dom
import { act } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { ipcFail } from '../../../bridge';
import type { FontCatalogEntry } from '../../../common/compositions';
import type { SfxCatalogEntry } from '../../../common/sounds';
import { installTestBridge } from '../../installTestBridge';
import { renderForTest } from '../../renderForTest';
import { useFontCatalogStore, useProjectStore } from '../../stores';
import { EditingLibraryPage } from './EditingLibraryPage';
import { pickBundledPreviewWeight } from './fonts/BundledFontFaces';
import { filterFonts } from './fonts/fontWall';
import { groupVoices, inOrderOfLabels, voiceMatchesSearch } from './sounds/groupVoices';

/**
 * Only the fields named here are filled in, so the cast through `unknown` is what lets the entry
 * pass for a whole one. A test that reads another field gets undefined and not a compile error.
 */
const sound = (id: string) =>
  ({ id, name: id, categoryName: '', tags: [], durationSeconds: 1 }) as unknown as SfxCatalogEntry;
/**
 * By default a font is bundled, has no weights and offers no full package. `more` is spread last
 * so that a test states just what sets its font apart.
 */
const font = (fontId: string, more: Partial<FontCatalogEntry> = {}) =>
  ({
    fontId,
    displayName: fontId,
    familyName: fontId,
    category: 'sans',
    sceneTags: [],
    emotionTags: [],
    weights: [],
    bundled: true,
    fullFontOssUrl: null,
    fullFontInstalled: false,
    ...more,
  }) as unknown as FontCatalogEntry;

/**
 * Each test gets a new bridge and adds its own answers to it with `answer`; a later answer for the
 * same channel takes the place of the earlier one.
 */
let bridge: ReturnType<typeof installTestBridge>;
beforeEach(() => {
  bridge = installTestBridge({ 'sfx:listCategories': [] });
});

test('a page of sounds that cannot be had leaves the one before, and can be asked for again', async () => {
  // Sixteen is one more than the fifteen rows of a page, so the second page holds exactly one
  // sound. Both the count after Next and the fall back at the end depend on that.
  const sounds = Array.from({ length: 16 }, (_, at) => sound(`sound-${at}`));
  // The answer slices `sounds` when it is called, not when it is set up, so the `pop` further down
  // changes what the next request brings.
  const listCatalog = {
    'sfx:listCatalog': ({ offset = 0, limit = 50 } = {}) => ({
      success: true as const,
      entries: sounds.slice(offset, offset + limit),
      total: sounds.length,
    }),
  };
  bridge.answer(listCatalog);
  useProjectStore.setState({ editingLibraryActiveTab: 'sfx' });
  const page = await renderForTest(<EditingLibraryPage />);
  const rows = () => page.container.querySelectorAll('.sound-row').length;
  expect(rows()).toBe(15);

  // From here the request for page two fails. The rows and the page label must stay at page one,
  // and the reason must stand in the title of the alert, since its text is a general one.
  bridge.answer({ 'sfx:listCatalog': ipcFail('SFX catalog unavailable') });
  await page.click(page.button('Next'));
  expect(rows()).toBe(15);
  expect(page.container.textContent).toContain('Page 1 / 2');
  expect(page.container.querySelector('[role="alert"]')?.getAttribute('title')).toBe(
    'SFX catalog unavailable',
  );

  // The failed click must not have counted as a step: the same button now has to ask from offset
  // 15, which leaves 16 - 15 = 1 row, and the alert has to go.
  bridge.answer(listCatalog);
  await page.click(page.button('Next'));
  expect(rows()).toBe(1);
  expect(page.container.querySelector('[role="alert"]')).toBeNull();

  // Fifteen sounds are left and page two is open. A refresh that kept offset 15 would get an empty
  // slice, so the page has to go back to the first fifteen.
  sounds.pop();
  await page.click(page.button('Refresh SFX catalog'));
  expect(rows(), 'the page is gone with its only sound').toBe(15);
  await page.close();
});

test('two fonts are fetched side by side, and each says how that went', async () => {
  const [first, second] = ['a', 'b'].map((id) => font(id, { fullFontOssUrl: 'https://fonts/x.zip' }));
  // Holds the way to end each download under its font's id. The promises stay open until the test
  // calls them, which keeps both downloads running at once and lets the test choose the order in
  // which they end.
  const ends = new Map<string, (isWell: boolean) => void>();
  bridge.answer({
    'fontCatalog:list': { success: true, entries: [first!, second!] },
    'fontCatalog:downloadFull': ({ fontId }) =>
      new Promise((resolve) =>
        ends.set(fontId, (isWell) =>
          resolve(isWell ? { success: true, localPath: '' } : ipcFail('HTTP 503')),
        ),
      ),
  });
  useProjectStore.setState({ editingLibraryActiveTab: 'fonts' });
  const page = await renderForTest(<EditingLibraryPage />);
  // Reads the page anew on each call, in the order of the cards: first `a`, then `b`.
  const states = () =>
    [...page.container.querySelectorAll('.font-card__state')].map(({ textContent }) => textContent);
  await page.click(page.button('Download full package: a'));
  await page.click(page.button('Download full package: b'));
  expect(states()).toEqual(['Downloading…', 'Downloading…']);
  // `act` lets the state updates that follow the resolved promise reach the page before it is
  // read. `b` must still be running, which shows that one failure does not touch the other
  // download.
  await act(async () => ends.get('a')?.(false));
  expect(states()).toEqual(['Download failed: HTTP 503', 'Downloading…']);
  await act(async () => ends.get('b')?.(true));
  expect(states()).toEqual(['Download failed: HTTP 503', 'Full package installed']);
  // A download that went well leaves no record behind. The card of `b` therefore takes its text
  // from the entry, which now says that the full font is installed.
  expect(useFontCatalogStore.getState().downloads).not.toHaveProperty('b');
  await page.close();
});

// Each wish is laid over a filter that lets everything through. A blank search counts as none, and
// "Trailer" finds the tag "trailer" despite the capital. For "subset", `plain` drops out because
// it has no full package to fetch, and `full` because it has one installed.
test.each([
  [{ search: ' ' }, ['plain', 'film', 'full']],
  [{ search: 'Trailer' }, ['film']],
  [{ install: 'subset' as const }, ['film']],
  [{ install: 'full' as const }, ['full']],
  [{ category: 'serif' }, ['full']],
])('fonts for %j', (wish, ids) => {
  const fonts = [
    font('plain'),
    font('film', { sceneTags: ['trailer'], fullFontOssUrl: 'x' }),
    font('full', { category: 'serif', fullFontOssUrl: 'x', fullFontInstalled: true }),
  ];
  const shown = filterFonts(fonts, { search: '', category: 'all', install: 'all', ...wish });
  expect(shown.map(({ fontId }) => fontId)).toEqual(ids);
});

// First case: 400 is missing, so 500 is taken before the 300 that stands first. Second: the 700
// has no style and does not count as normal, which leaves nothing and gives 400. Third: the 400 is
// neither bundled nor installed, so the 900 is the first one left.
test('a font is shown in the weight closest to a usual text that is here', () => {
  const normal = (weight: number, bundled = true) => ({ weight, bundled, style: 'normal' as const });
  expect(pickBundledPreviewWeight(font('a', { weights: [normal(300), normal(500)] }))).toBe(500);
  expect(pickBundledPreviewWeight(font('a', { weights: [{ weight: 700, bundled: true }] }))).toBe(400);
  expect(pickBundledPreviewWeight(font('a', { weights: [normal(400, false), normal(900)] }))).toBe(900);
});

// Labels are trimmed, so "方言 " becomes "方言", and a blank category gets the label that was handed
// in. Groups come in the order in which their first voice appears until `inOrderOfLabels` sorts
// them. The label for voices without a category belongs to the group and not to the voice, so a
// search for it finds none.
test('voices stand by category; one without any is found by its name alone', () => {
  const voices = [
    { id: '1', name: 'A', category: '旁白' },
    { id: '2', name: 'B', category: ' ' },
    { id: '3', name: 'C', category: '方言 ' },
    { id: '4', name: 'D', category: '旁白' },
  ];
  const groups = groupVoices(voices, '未分类');
  expect(groups.map(({ label, voices: members }) => `${label} ${members.length}`)).toEqual([
    '旁白 2',
    '未分类 1',
    '方言 1',
  ]);
  expect(inOrderOfLabels(groups).map(({ label }) => label)).toEqual(['方言', '旁白', '未分类']);
  expect(voices.filter((voice) => voiceMatchesSearch(voice, '未分类'))).toEqual([]);
});
