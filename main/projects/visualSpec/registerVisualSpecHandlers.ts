/*
 * Ties the IPC channels of the visual spec to its store, and those of the gallery to its service.
 * The two groups are registered separately, and each handler goes through `answer` with its own
 * failure message.
 */
import { IPC_CHANNELS, ipcOk } from '../../../bridge';
import { answer, registerIpcHandler } from '../../requests';
import { type VisualSpecGalleryService, visualSpecGalleryService } from './VisualSpecGalleryService';
import { patchVisualSpec, readVisualSpec } from './visualSpecStore';

export function registerVisualSpecHandlers(): void {
  registerIpcHandler(
    IPC_CHANNELS.visualSpec.read,
    answer('Failed to read visual spec', async ({ projectId }) => ipcOk(await readVisualSpec(projectId))),
  );
  // A request that names no source counts as the user's. No episode is passed on, so a new frame
  // goes to the one at work.
  registerIpcHandler(
    IPC_CHANNELS.visualSpec.patch,
    answer('Failed to patch visual spec', async ({ projectId, patch, source = 'user' }) =>
      ipcOk(await patchVisualSpec(projectId, patch, { source })),
    ),
  );
}

export function registerVisualSpecGalleryHandlers(): void {
  const { list, sync } = IPC_CHANNELS.visualSpecGallery;
  registerIpcHandler(
    list,
    answer('Failed to list the visual spec gallery', async (request) => ({
      success: true as const,
      entries: openGallery().listCatalog(request?.projectType),
    })),
  );
  registerIpcHandler(
    sync,
    answer('Failed to sync the visual spec gallery', async () => ({
      success: true as const,
      count: await openGallery().syncFromSupabase(),
    })),
  );
}

/**
 * Looked up at each request, so that registering works without the service and only the request
 * fails.
 */
function openGallery(): VisualSpecGalleryService {
  if (!visualSpecGalleryService) throw new Error('Visual spec gallery unavailable');
  return visualSpecGalleryService;
}
