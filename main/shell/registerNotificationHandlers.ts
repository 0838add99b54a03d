/*
 * Shows a desktop notification on request; one that names a task in reportOf opens the keyframe
 * extractor for that task when clicked, and without a task a click has no handler.
 */
import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { notifications } from '../../platform/desktop';
import { answer, registerIpcHandler } from '../requests';
import { openKeyframeExtractorWindow } from './toolWindows';

export function registerNotificationHandlers(): void {
  registerIpcHandler(
    IPC_CHANNELS.notification.show,
    answer('Failed to show notification', async ({ title, body, silent = false, reportOf: taskId }) => {
      const onClick = taskId ? () => void openKeyframeExtractorWindow({ taskId }) : undefined;
      await notifications.show({ title, body, silent, onClick });
      return ipcOk();
    }),
  );
}
