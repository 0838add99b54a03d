import { join } from 'node:path';
import { messageOf } from '../../common/errors';
import type { StockImportResult } from '../../common/stock';
import { assertSafePathSegment, assertSafeProjectId, getProjectDir } from '../projects';
import { request, saveBody } from '../remote';

const DOWNLOAD_MS = 30_000;

interface StockItem<Id> {
  id: Id;
  downloadUrl: string;
  fileName: string;
}

/** Downloads one item after the other into the project's assets. A failed one does not stop the next. */
export async function importStockItems<Id, Item extends StockItem<Id>>(
  projectId: string,
  items: Item[],
  folderOf: (item: Item) => 'images' | 'videos',
): Promise<StockImportResult<Id>> {
  const result: StockImportResult<Id> = { imported: [], failed: [] };
  for (const item of items) {
    const { id, downloadUrl, fileName } = item;
    try {
      const path = await downloadToAssets(downloadUrl, projectId, folderOf(item), fileName);
      result.imported.push({ id, fileName, path });
    } catch (error) {
      result.failed.push({ id, fileName, error: messageOf(error, '导入失败') });
    }
  }
  return result;
}

/** Replaces a file of that name; answers the absolute path. */
async function downloadToAssets(
  address: string,
  projectId: string,
  folder: 'images' | 'videos',
  fileName: string,
): Promise<string> {
  assertSafeProjectId(projectId);
  const name = assertSafePathSegment(fileName, 'file name');
  const file = join(getProjectDir(projectId), 'assets', folder, name);
  const response = await request(address, { within: DOWNLOAD_MS });
  if (!response.ok) throw new Error(`下载失败 (HTTP ${response.status})`);
  await saveBody(response, file);
  return file;
}
