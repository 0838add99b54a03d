import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { notifications } from '../../platform/desktop';
import { answer, registerIpcHandler } from '../requests';

export function registerNotificationHandlers(): void {
  registerIpcHandler(
    IPC_CHANNELS.notification.show,
    answer('Failed to show notification', async ({ title, body, silent = false }) => {
      await notifications.show({ title, body, silent });
      return ipcOk();
    }),
  );
}
