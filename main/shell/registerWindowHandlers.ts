/*
 * Registers the requests that open tool windows, pick files and lead the main window to its media
 * tasks. The tool channels share one wrapper, which reports a failure to monitoring and then lets
 * it reach the caller. The three groups hold no common state and can be registered in any order.
 */
import { realpath, stat } from 'node:fs/promises';
import { IPC_CHANNELS, ipcFail, ipcOk } from '../../bridge';
import { TOOL_OPENERS } from '../../common/toolWindows';
import { app, dialogs } from '../../platform/desktop';
import { registerIpcHandler } from '../requests';
import { getMainWindow } from './mainWindow';
import { reportMonitoringError } from './monitoring';
import { openPromptGalleryWindow, openToolWindow } from './toolWindows';

/** The tools that a window can open. */
export function registerToolWindowHandlers(): void {
  // One channel for each entry of the shared table; the two after the loop stand apart because
  // they pass on a prompt id or a query.
  for (const { route, opener } of TOOL_OPENERS) {
    registerIpcHandler(
      `tools:${opener}`,
      opening(route, () => openToolWindow(route)),
    );
  }
  registerIpcHandler(
    'tools:openPromptGallery',
    opening('prompt-gallery', (ask) => openPromptGalleryWindow(ask?.promptId)),
  );
  registerIpcHandler(
    'tools:openXhsDownloader',
    opening('xhs-downloader', () => openToolWindow('social-collect', '?platform=xhs')),
  );
}

/** Opens a tool; a failure is reported under its name before the window hears of it. */
function opening<Ask>(tool: string, open: (ask: Ask) => Promise<void>): (ask: Ask) => Promise<undefined> {
  return async (ask) => {
    try {
      await open(ask);
    } catch (error) {
      const { platform, arch } = process;
      reportMonitoringError(error, { tool, platform, arch, version: app.version });
      // Thrown again so that the request fails for the window as well; the report runs on its own
      // and delays nothing.
      throw error;
    }
  };
}

export function registerFilePickerHandlers(): void {
  const pick = (name: string, extensions: string[]) => dialogs.openFile({ filters: [{ name, extensions }] });
  const audio = ['mp3', 'wav', 'm4a', 'aac', 'flac'];

  registerIpcHandler(IPC_CHANNELS.dialog.openImage, () =>
    pick('Images', ['png', 'jpg', 'jpeg', 'webp', 'bmp']),
  );
  registerIpcHandler(IPC_CHANNELS.dialog.openAudio, () => pick('Audio', audio));
  registerIpcHandler(IPC_CHANNELS.dialog.openVideo, async () => {
    const video = ['mp4', 'mov', 'mkv', 'webm', 'avi'];
    const picked = await pick('Video & Audio', [...video, ...audio, 'ogg', 'wma', 'opus']);
    // A link is followed to its target. A folder or a path that cannot be read fails the check,
    // and one such path refuses the whole choice.
    for (const path of picked.filePaths) {
      const isFile = (await stat(await realpath(path)).catch(() => undefined))?.isFile();
      if (!isFile) throw new Error('ASR input path must be a file');
    }
    return picked;
  });
}

export function registerNavigationHandlers(): void {
  registerIpcHandler(IPC_CHANNELS.app.openMemoryMediaTasks, async () => {
    // A hidden window will do, but none is made here: once it is closed for good, the caller gets
    // a failure.
    const window = getMainWindow();
    if (!window) return ipcFail('主窗口不可用');
    await window.focus();
    window.send(IPC_CHANNELS.app.onNavigateMemory, { tab: 'mediaTasks' });
    return ipcOk();
  });
}
