import type { StockImportResult } from '../../common/stock';
import { explainFailure } from '../requests';

/** Saves one item after the other. A failed one does not stop the next. */
export async function importStockItems<Id, Item extends { id: Id; fileName: string }>(
  items: Item[],
  downloadAndSave: (item: Item) => Promise<string>,
): Promise<StockImportResult<Id>> {
  const result: StockImportResult<Id> = { imported: [], failed: [] };
  for (const item of items) {
    const { id, fileName } = item;
    try {
      result.imported.push({ id, fileName, path: await downloadAndSave(item) });
    } catch (error) {
      result.failed.push({ id, fileName, error: explainFailure(error, '导入失败') });
    }
  }
  return result;
}
