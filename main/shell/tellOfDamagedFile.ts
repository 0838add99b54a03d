import { notifications } from '../../platform/desktop';
import { translateMain } from '../requests';
import { getMainWindow, onMainWindowChanged } from './mainWindow';

/**
 * The program goes on without what a damaged file held. Its user hears of it as soon as the main window is there:
 * `bodyKey` names the text that says what is missing, and `file` is where the damaged content lies now.
 */
export function tellOfDamagedFile(bodyKey: string, file: string): void {
  console.warn('[files] Going on without a damaged file:', file);
  const tell = () => {
    const title = translateMain('notification.fileDamagedTitle');
    notifications.show({ title, body: translateMain(bodyKey, { file }) }).catch(() => undefined);
  };
  if (getMainWindow()?.isVisible()) {
    tell();
  } else {
    const stop = onMainWindowChanged(() => {
      stop();
      tell();
    });
  }
}
