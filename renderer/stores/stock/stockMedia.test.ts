// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { ipcOk } from '../../../bridge';
import { installTestBridge } from '../../installTestBridge';
import { useCanvasStore } from '..';
import { addStockMedia } from '../canvas/addStockMedia';
import { type StockMediaItem, searchStockMedia } from './stockMedia';

test('stock media come onto the canvas in order; one that fails is named, and a known file is not fetched', async () => {
  const bridge = installTestBridge({
    'pexels:import': ({ items }) => {
      // `importStockMediaItem` sends one item per request, so the first entry is the whole
      // request.
      const { id, fileName } = items[0]!;
      return ipcOk(
        id === 2
          ? { imported: [], failed: [{ id, fileName, error: 'gone' }] }
          : { imported: [{ id, fileName, path: '' }], failed: [] },
      );
    },
  });
  const item = (source: StockMediaItem['source'], id: string | number) => ({ source, id, downloadUrl: '' });
  const items = [item('pexels-video', 1), item('pexels-photo', 2), item('giphy', 'x')];
  useCanvasStore.setState({ nodes: [], edges: [], loadedProjectId: 'p' });
  // The decision must hold the same object as `items[2]`: `importStockMedia` sorts out decided
  // items by identity, and an equal copy would leave the GIF to be imported as well.
  const decisions = [{ item: items[2]!, fileName: 'giphy_x.gif', action: 'skip' as const }];
  const { imported, failed } = await addStockMedia({ items, decisions, position: { x: 0, y: 0 } });
  // Decided items go first, so the skipped GIF precedes the video although it was chosen last.
  expect(imported).toEqual([
    { name: 'giphy_x.gif', type: 'image' },
    { name: 'pexels_1.mp4', type: 'video' },
  ]);
  expect(failed).toEqual([{ item: items[1], error: 'gone' }]);
  // One request each for items 1 and 2; the skipped GIF causes none.
  expect(bridge.asked).toHaveLength(2);
  // The array must match in length too, so the failed photo may leave no node.
  expect(useCanvasStore.getState().nodes).toMatchObject([
    { type: 'image', data: { imageUrl: 'asset://p/images/giphy_x.gif' } },
    { type: 'video', position: { x: 50, y: 50 }, data: { label: 'pexels_1.mp4' } },
  ]);
});

test('a later page of GIFs says whether there are more', async () => {
  // Page 2 starts at (2 - 1) * 30 = 30; with its two GIFs that makes 32, which is not below the
  // total of 32.
  const answer = { gifs: [{}, {}], offset: 30, limit: 30, totalCount: 32 } as never;
  const bridge = installTestBridge({ 'giphy:search': answer });
  expect(await searchStockMedia('giphy', 'cat', 2)).toMatchObject({ hasMore: false });
  expect(bridge.asked).toEqual([['giphy:search', { query: 'cat', offset: 30, limit: 30 }]]);
});
