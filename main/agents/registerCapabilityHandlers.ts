import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { answer, registerIpcHandler } from '../requests';
import { listSkillDocs } from '../skills';
import { buildCapabilityCatalog } from './capabilities';

/** The skills that are installed, and all that the agents can do. */
export function registerCapabilityHandlers(): void {
  registerIpcHandler(
    IPC_CHANNELS.skills.list,
    answer('Failed to scan skills', async () => ipcOk(await listSkillDocs())),
  );
  registerIpcHandler(
    IPC_CHANNELS.capabilities.list,
    answer('Failed to list capabilities', async () => ipcOk(await buildCapabilityCatalog())),
  );
}
