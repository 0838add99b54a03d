import { existsSync } from 'node:fs';
import { IPC_CHANNELS, ipcOk } from '../../../bridge';
import { dialogs } from '../../../platform/desktop';
import { copyFileAtomic } from '../../../platform/files';
import { answer, registerIpcHandler, translateMain } from '../../requests';
import { browserMcp } from './BrowserMcp';

const channels = IPC_CHANNELS.mcp;

/** What the settings show of the way to the user's browser, and the extension that he puts into it. */
export function registerBrowserControlHandlers(): void {
  registerIpcHandler(channels.getBrowserToken, () => ipcOk({ token: browserMcp.getToken() }));
  registerIpcHandler(channels.getExtensionPath, () => ipcOk({ path: browserMcp.getExtensionPath() }));
  registerIpcHandler(channels.getBrowserStatus, async () => ipcOk(await browserMcp.getStatus()));
  registerIpcHandler(channels.getBrowserLogs, () => ipcOk({ logs: browserMcp.getLogs() }));
  registerIpcHandler(
    channels.downloadExtension,
    answer('Failed to download extension', async () => ipcOk({ filePath: await saveExtension() })),
  );
}

async function saveExtension(): Promise<string> {
  const archive = browserMcp.getExtensionZipPath();
  if (!existsSync(archive)) throw new Error(translateMain('browserControl.archiveMissing'));
  const { filePath } = await dialogs.saveFile({
    title: translateMain('browserControl.saveExtension'),
    defaultPath: 'tessaloom-extension.zip',
    filters: [{ name: 'ZIP Files', extensions: ['zip'] }],
  });
  if (!filePath) throw new Error(translateMain('browserControl.downloadCanceled'));
  await copyFileAtomic(archive, filePath);
  return filePath;
}
