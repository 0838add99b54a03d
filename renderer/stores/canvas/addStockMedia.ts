import type { Point } from '../../../common/canvas';
import {
  type ImportDecision,
  importStockMedia,
  type StockImport,
  type StockMediaItem,
} from '../stock/stockMedia';
import { rememberCanvas } from './rememberCanvas';
import { useCanvasStore } from './useCanvasStore';

/** Brings stock media into the project and onto the open canvas: under a node, or where the pointer was. */
export async function addStockMedia({
  items,
  decisions,
  ...place
}: {
  items: readonly StockMediaItem[];
  decisions?: readonly ImportDecision[];
  parentId?: string;
  groupId?: string;
  position?: Point;
}): Promise<StockImport> {
  const { loadedProjectId: projectId, addAssets } = useCanvasStore.getState();
  if (!projectId) return { imported: [], failed: [] };
  const isOpen = rememberCanvas(useCanvasStore.getState);
  const result = await importStockMedia(projectId, items, decisions);
  if (isOpen()) addAssets(result.imported, place);
  return result;
}
