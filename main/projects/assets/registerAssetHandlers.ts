/*
 * Connects the asset channels to the functions that list, describe, upload, search and delete a
 * project's files. Each handler runs inside a wrapper that is given a message for failures, and
 * wraps its result as a successful reply.
 */
import { IPC_CHANNELS, ipcFail, ipcOk } from '../../../bridge';
import { answer, registerIpcHandler } from '../../requests';
import { deleteProjectAsset, getAssetInfo, listNamedAssets, uploadProjectAsset } from './assetFiles';
import { findUses } from './findUses';

export function registerAssetHandlers(): void {
  const channels = IPC_CHANNELS.asset;
  registerIpcHandler(
    channels.list,
    answer('Failed to list assets', async (request) => ipcOk(await listNamedAssets(request))),
  );
  registerIpcHandler(
    channels.preview,
    answer('Failed to preview asset', async ({ projectId, fileName, ...whereabouts }) => {
      // The rest of the request goes along untouched. An asset that is not found gets a failed
      // reply here, without an exception.
      const asset = await getAssetInfo(projectId, fileName, whereabouts);
      return asset ? ipcOk(asset) : ipcFail(`Asset not found: ${fileName}`);
    }),
  );
  registerIpcHandler(
    channels.upload,
    answer('Failed to upload asset', async (request) => ipcOk(await uploadProjectAsset(request))),
  );
  registerIpcHandler(
    channels.findUses,
    answer('Failed to list assets', async ({ projectId, path }) => ipcOk(await findUses(projectId, path))),
  );
  registerIpcHandler(
    channels.delete,
    answer('Failed to delete asset', async ({ projectId, fileName, ...whereabouts }) => {
      // Awaited first, so that success is reported only once the deletion has gone through.
      await deleteProjectAsset(projectId, fileName, whereabouts);
      return ipcOk({ fileName });
    }),
  );
}
