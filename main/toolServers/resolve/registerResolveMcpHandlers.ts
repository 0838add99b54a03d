/*
 * Binds the channels for DaVinci Resolve to calls on the set-up service or the manager, and wraps
 * each result for the window that asked. Plain status, consent, install and cancel go straight to
 * the service. Recheck, repair, start, switching, diagnosis and logs go through the manager, which
 * looks after the connection.
 */
import { IPC_CHANNELS, ipcOk, type ResolveMcpProgress } from '../../../bridge';
import type { Requester } from '../../../platform/desktop';
import { answer, registerIpcHandler, registerIpcHandlerWithSender } from '../../requests';
import type { ResolveMcpServices } from './createResolveMcpServices';

const channels = IPC_CHANNELS.resolveMcp;
const FAILED = 'Resolve MCP request failed';

/** What the windows may ask about the connection to DaVinci Resolve. */
export function registerResolveMcpHandlers({ setupService, manager }: ResolveMcpServices): void {
  // Progress goes only to the window that asked for the work, while changes of status go to all
  // windows through the manager's callback.
  const tellOnly = (window: Requester) => (progress: ResolveMcpProgress) =>
    window.send(channels.onProgress, progress);

  registerIpcHandler(
    channels.getStatus,
    answer(FAILED, async () => ipcOk(await setupService.getStatus())),
  );
  registerIpcHandler(
    channels.recheck,
    answer(FAILED, async () => ipcOk(await manager.recheck())),
  );
  registerIpcHandler(
    channels.acceptConsent,
    answer(FAILED, async () => {
      await setupService.acceptConsent();
      return ipcOk({ accepted: true as const });
    }),
  );
  registerIpcHandlerWithSender(
    channels.install,
    answer(FAILED, async (_, window) => ipcOk(await setupService.install(tellOnly(window)))),
  );
  registerIpcHandler(
    channels.cancelInstall,
    answer(FAILED, () => {
      // Answers at once, also when nothing is under way. The outcome of the work arrives as the
      // reply to the install or repair request.
      setupService.cancelInstall();
      return ipcOk({ cancelled: true as const });
    }),
  );
  registerIpcHandlerWithSender(
    channels.repair,
    answer(FAILED, async (_, window) => ipcOk(await manager.repair(tellOnly(window)))),
  );
  registerIpcHandler(
    channels.start,
    answer(FAILED, async () => ipcOk(await manager.start())),
  );
  registerIpcHandler(
    channels.setEnabled,
    answer(FAILED, async ({ enabled }) => ipcOk(await manager.setEnabled(enabled))),
  );
  registerIpcHandler(
    channels.stop,
    answer(FAILED, async () => {
      // Stopping is the same as switching off. The resulting status is dropped, as this reply only
      // confirms.
      await manager.setEnabled(false);
      return ipcOk({ stopped: true as const });
    }),
  );
  registerIpcHandler(
    channels.diagnose,
    answer(FAILED, async () => ipcOk(await manager.diagnose())),
  );
  registerIpcHandler(
    channels.getLogs,
    answer(FAILED, () => ipcOk({ logs: manager.getLogs() })),
  );
}
