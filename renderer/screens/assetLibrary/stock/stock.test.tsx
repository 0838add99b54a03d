// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { ipcOk } from '../../../../bridge';
import type { PexelsPhoto, PexelsPhotoPage } from '../../../../common/stock';
import { installTestBridge } from '../../../installTestBridge';
import { setUiLanguage } from '../../../language';
import { renderForTest } from '../../../renderForTest';
import { PexelsSearchPanel } from './PexelsSearchPanel';

test('a new search leaves the mark of what is still being taken, and of nothing else', async () => {
  setUiLanguage('en');
  // The test DOM lays nothing out and would report no height, yet StockWall hands its height to
  // the grid that decides which rows are drawn. Both cards have to be there.
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(800);
  const photos = [1, 2].map((id) => ({ id, thumbnailUrl: 'https://stock.example/a.jpg' }) as PexelsPhoto);
  // Feed and search answer with the same two photos, so after the search the buttons can differ by
  // their marks alone.
  const page = { photos, totalResults: 2, nextPage: null } as PexelsPhotoPage;
  // The promise below replaces this at once, as its executor runs synchronously; calling it later
  // lets the second import finish.
  let arrive = () => {};
  const arrived = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  installTestBridge({
    'pexels:feed': page,
    'pexels:search': page,
    'pexels:import': async ({ items: [item] }) => {
      if (item!.id === 2) await arrived;
      return ipcOk({ imported: [{ id: item!.id, fileName: item!.fileName }], failed: [] } as never);
    },
  });
  const shown = await renderForTest(<PexelsSearchPanel projectId="p" onAssetImported={() => {}} />);
  const buttons = () =>
    [...shown.container.querySelectorAll('.stock-card__import')].map((button) => button.textContent);
  for (const button of shown.container.querySelectorAll<HTMLElement>('.stock-card__import')) {
    await shown.click(button);
  }
  expect(buttons()).toEqual(['Imported', 'Importing…']);
  await shown.type(shown.container.querySelector('input')!, 'fog');
  await shown.click(shown.button('Search'));
  // The first page of a search keeps the marks that are 'downloading' and drops the rest: photo 1
  // was done and is offered again, photo 2 still waits.
  expect(buttons()).toEqual(['Add to library', 'Importing…']);
  // Wrapped in act so that the state set after the import is drawn before the buttons are read.
  await act(async () => arrive());
  expect(buttons()).toEqual(['Add to library', 'Imported']);
  await shown.close();
});
