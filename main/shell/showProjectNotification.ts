import { IPC_CHANNELS } from '../../bridge';
import { notifications } from '../../platform/desktop';
import { sendToAllWindows, translateMain } from '../requests';
import { showMainWindow } from './mainWindow';

/** A notice of the system about a project; a click opens the project. Where the system shows none, nothing happens. */
export async function showProjectNotification(
  projectId: string,
  topic: string,
  titleKey: string,
  bodyKey: string,
): Promise<void> {
  const openProject = async () => {
    await showMainWindow();
    sendToAllWindows(IPC_CHANNELS.app.onNavigateProject, { projectId });
  };
  await notifications
    .show({
      title: translateMain(titleKey),
      body: translateMain(bodyKey, { topic }),
      onClick: () => void openProject(),
    })
    .catch(() => undefined);
}
