import { assetTypeOfFile } from '../../common/assets';
import { putInPlace } from '../../platform/files';
import { checkMedium } from '../media';
import {
  assertProjectFolder,
  assertSafePathSegment,
  assertSafeProjectId,
  getProjectDir,
  resolveInWorkspace,
} from '../projects';
import { request, saveBody } from '../remote';
import { translateMain } from '../requests';

/** A film may be long on its way once it has begun to come. */
const BEGIN_MS = 30_000;
const DOWNLOAD_MS = 10 * 60_000;

/** Replaces a file of that name once the new one has proved to be of its kind; answers the absolute path. */
export async function downloadToAssets(
  address: string,
  projectId: string,
  folder: 'images' | 'videos',
  fileName: string,
): Promise<string> {
  assertSafeProjectId(projectId);
  const name = assertSafePathSegment(fileName, 'file name');
  const file = resolveInWorkspace(getProjectDir(projectId), 'assets', folder, name);
  await assertProjectFolder(projectId);
  const response = await request(address, { headersWithin: BEGIN_MS, within: DOWNLOAD_MS });
  if (!response.ok) {
    throw new Error(translateMain('assets.stockFailures.notDownloaded', { status: response.status }));
  }
  // It may have been deleted meanwhile.
  await assertProjectFolder(projectId);
  await putInPlace(file, async (temporary) => {
    await saveBody(response, temporary);
    await checkMedium(temporary, assetTypeOfFile(name) === 'video' ? 'video' : 'image');
  });
  return file;
}
