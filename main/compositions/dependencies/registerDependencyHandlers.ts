import { IPC_CHANNELS, ipcOk } from '../../../bridge';
import { answer, registerIpcHandler, registerIpcHandlerWithSender } from '../../shell';
import { checkDependencies } from './checkDependencies';
import { installFfmpeg } from './installFfmpeg';

export function registerDependencyHandlers(): void {
  const { dependency } = IPC_CHANNELS;
  registerIpcHandler(
    dependency.check,
    answer('Unknown error', async () => ipcOk(await checkDependencies())),
  );
  registerIpcHandlerWithSender(
    dependency.install,
    answer('Unknown error', async (_, window) =>
      ipcOk(await installFfmpeg((progress) => window.send(dependency.installProgress, progress))),
    ),
  );
}
