/*
 * Connects the windows' update requests to the updater service. Each handler wraps the service's
 * result with ipcOk and leaves failures to `answer`, which holds the message for that request.
 */
import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { answer, registerIpcHandler } from '../requests';
import { reportMonitoringError } from '../shell';
import { type UpdaterService, updaterService } from './UpdaterService';

export function registerUpdaterHandlers(service: UpdaterService = updaterService): void {
  const { updater } = IPC_CHANNELS;
  registerIpcHandler(
    updater.check,
    answer('Failed to check for updates', async () => ipcOk(await service.checkForUpdates())),
  );
  registerIpcHandler(
    updater.download,
    answer('Failed to download update', async (payload) => {
      // Awaited, so the answer comes only once the package can be installed, and a failed download
      // reaches the window as an error.
      await service.downloadUpdate(payload?.feedUrl);
      return ipcOk({ started: true as const });
    }),
  );
  registerIpcHandler(
    updater.install,
    answer('Failed to install update', async () => {
      try {
        // Throws before the restart when nothing has been downloaded. The error is reported below
        // and thrown again, so the window hears of it too.
        await service.ensureReadyToInstall();
        service.quitAndInstall();
        return ipcOk({ restarted: true as const });
      } catch (error) {
        reportMonitoringError(error, { source: 'updater-install' });
        throw error;
      }
    }),
  );
}

export function registerVersionCheckHandler(service: UpdaterService = updaterService): void {
  registerIpcHandler(
    IPC_CHANNELS.updater.versionCheck,
    answer(
      'Version check failed',
      async () => ipcOk(await service.checkVersion()),
      '[VersionHandler] Check failed:',
    ),
  );
}
