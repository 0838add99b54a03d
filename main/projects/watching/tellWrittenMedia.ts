import { stat } from 'node:fs/promises';
import { relative } from 'node:path';
import { toSlashes } from '../../../common/paths';
import { sendToAllWindows } from '../../requests';
import { resolveAssetUrlToPath, splitProjectAddress } from '../assets/assetUrls';
import { getProjectDir } from '../record/projectPaths';

/**
 * Lets every window show the new file at this address. Only the open project's media are watched, and tool windows show
 * those of others.
 */
export async function tellWrittenMedia(address: string): Promise<void> {
  const projectId = splitProjectAddress(address)?.projectId;
  if (!projectId) return;
  const path = await resolveAssetUrlToPath(address);
  const { ctimeMs } = await stat(path);
  const media = { [toSlashes(relative(getProjectDir(projectId), path))]: Math.floor(ctimeMs) };
  sendToAllWindows('file:watcher:changed', { projectId, scopes: ['media'], media });
}
