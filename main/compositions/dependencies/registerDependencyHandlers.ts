/*
 * Connects the window's requests to check and install dependencies with the service. An
 * installation that fails still makes a successful request, with the failure inside its data.
 */
import { type AskOf, IPC_CHANNELS, ipcOk } from '../../../bridge';
import { answer, registerIpcHandler, registerIpcHandlerWithSender } from '../../requests';
import { DependencyService } from './DependencyService';

export function registerDependencyHandlers(service = new DependencyService()): void {
  const { dependency } = IPC_CHANNELS;
  registerIpcHandler(
    dependency.check,
    answer('Unknown error', async () => ipcOk(await service.checkAll())),
  );
  // Needs the sender, because progress goes to the window that asked.
  registerIpcHandlerWithSender(
    dependency.install,
    answer('Unknown error', async (wish: AskOf<'dependency:install'> | undefined, window) =>
      ipcOk(
        await service.install(wish?.tool ?? 'ffmpeg', (progress) =>
          window.send(dependency.onInstallProgress, progress),
        ),
      ),
    ),
  );
}
