/*
 * Connects the two visual spec channels, reading and patching, to the store that holds the specs.
 */
import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { answer, registerIpcHandler } from '../shell';
import { patchVisualSpec, readVisualSpec } from './visualSpecStore';

export function registerVisualSpecHandlers(): void {
  registerIpcHandler(
    IPC_CHANNELS.visualSpec.read,
    answer('Failed to read visual spec', async ({ projectId }) => ipcOk(await readVisualSpec(projectId))),
  );
  // A request that names no `source` counts as the user's own change.
  registerIpcHandler(
    IPC_CHANNELS.visualSpec.patch,
    answer('Failed to patch visual spec', async ({ projectId, patch, source = 'user' }) =>
      ipcOk(await patchVisualSpec(projectId, patch, { source })),
    ),
  );
}
