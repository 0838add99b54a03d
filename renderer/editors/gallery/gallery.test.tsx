// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test } from 'vitest';
import { listBundledStyleCatalog, type VisualSpecGalleryEntry } from '../../../common/visualSpec';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { galleryEntryTitle, resolveStyleDefaultPromptAnchor, visualStyleLabel } from './galleryEntries';
import { ImageCarousel } from './ImageCarousel';
import { useVisualSpecGalleryStore } from './useVisualSpecGalleryStore';

/**
 * A complete built-in entry, so that each test has to state only the fields it is about.
 */
const anime = listBundledStyleCatalog().find(({ style }) => style === 'anime')!;
const entry = (fields: Partial<VisualSpecGalleryEntry>) => ({ ...anime, ...fields });

test('titles and anchors come from the gallery, and from the program where it has none', () => {
  // A title of blanks counts as none, so English falls back to the Chinese one.
  expect(galleryEntryTitle(entry({ titleEn: ' ' }), 'en')).toBe('动漫');
  expect(galleryEntryTitle(entry({ titleZh: undefined }), 'zh-CN')).toBe('Anime');
  // The disabled entry comes first on purpose: it must be passed over for the second. The blanks
  // around "Cel" check that the anchor is trimmed.
  const hosted = [entry({ enabled: false }), entry({ titleEn: 'Cel', defaultPromptAnchor: ' Cel ' })];
  expect(visualStyleLabel('anime', hosted, 'en', '?')).toBe('Cel');
  expect(resolveStyleDefaultPromptAnchor('anime', hosted)).toBe('Cel');
  // The hosted list has nothing for noir, so the label is the caller's fallback and the anchor the
  // built-in one.
  expect(visualStyleLabel('noir', hosted, 'en', 'Film noir')).toBe('Film noir');
  expect(resolveStyleDefaultPromptAnchor('noir', hosted)).toMatch(/^Film noir/);
});

test('a gallery that cannot be fetched leaves what there is', async () => {
  const bridge = installTestBridge({
    'visualSpecGallery:list': { success: true, entries: [entry({ titleEn: 'Cel' })] },
    'visualSpecGallery:sync': { success: true, count: 1 },
  });
  // Reads the state anew at each call, because the store replaces its state object on a change.
  const store = () => useVisualSpecGalleryStore.getState();
  await store().sync('short-drama');
  bridge.answer({ 'visualSpecGallery:sync': { success: false, error: 'offline' } });
  // `sync` both throws and records the message; the next check covers the record, the kept entries
  // and the reset `syncing`.
  await expect(store().sync('short-drama')).rejects.toThrow('offline');
  expect(store()).toMatchObject({ syncing: false, error: 'offline', entries: [{ titleEn: 'Cel' }] });
});

test('the arrow keys turn the carousel that has the focus, past pictures that are broken', async () => {
  // The button is looked up below by its English label.
  setUiLanguage('en');
  // Given out of order, so the first picture shown must be 0.jpg and not 2.jpg.
  const images = [2, 0, 1].map((sortOrder) => ({ url: `https://host.example/${sortOrder}.jpg`, sortOrder }));
  const shown = await renderForTest(
    <>
      <ImageCarousel images={images} alt="Anime" emptyLabel="None" />
      <input />
    </>,
  );
  // Queried each time, since the image is keyed by its address and a turn replaces the element.
  const picture = () => shown.container.querySelector('img')!;
  // The event has to bubble: the carousel listens on the element around its buttons.
  const press = (target: Element, key: string) =>
    act(async () => void target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })));
  // This field lies outside the carousel, so the key must not turn it.
  await press(shown.container.querySelector('input')!, 'ArrowRight');
  expect(picture().alt).toBe('Anime (1/3)');
  // Left from the first wraps to the last: (0 - 1 + 3) % 3 = 2.
  await press(shown.button('Next image'), 'ArrowLeft');
  expect(picture().src).toMatch(/2\.jpg$/);
  // Losing 2.jpg leaves two pictures and position 2 is cut to index 1, hence "2/2". Losing 1.jpg
  // leaves one, which is shown without a count.
  for (const left of ['Anime (2/2)', 'Anime']) {
    await act(async () => void picture().dispatchEvent(new Event('error')));
    expect(picture().alt).toBe(left);
  }
  await act(async () => void picture().dispatchEvent(new Event('error')));
  expect(shown.container.textContent).toContain('None');
  await shown.close();
});
