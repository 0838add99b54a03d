import { ipcOk } from '../../../bridge';
import { answer, registerIpcHandler, registerIpcHandlerWithSender } from '../../shell';
import { checkDependencies } from './checkDependencies';
import { installFfmpeg } from './installFfmpeg';

export function registerDependencyHandlers(): void {
  registerIpcHandler(
    'dependency:check',
    answer('Unknown error', async () => ipcOk(await checkDependencies())),
  );
  registerIpcHandlerWithSender(
    'dependency:install',
    answer('Unknown error', async (_, window) =>
      ipcOk(await installFfmpeg((progress) => window.send('dependency:installProgress', progress))),
    ),
  );
}
