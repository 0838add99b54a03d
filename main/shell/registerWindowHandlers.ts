import { realpath, stat } from 'node:fs/promises';
import { IPC_CHANNELS, ipcFail, ipcOk } from '../../bridge';
import { app, dialogs } from '../../platform/desktop';
import { getMainWindow } from './mainWindow';
import { reportMonitoringError } from './monitoring';
import { registerIpcHandler } from './requests';
import {
  openPromptGalleryWindow,
  openSocialCollectWindow,
  openToolWindow,
  type ToolKey,
} from './toolWindows';

/** The tools that a window can open. */
export function registerToolWindowHandlers(): void {
  registerIpcHandler('tools:openImageSplitter', opening('image-splitter'));
  registerIpcHandler(
    'tools:openPromptGallery',
    opening('prompt-gallery', (ask) => openPromptGalleryWindow(ask?.promptId)),
  );
  registerIpcHandler('tools:openLipSyncVideo', opening('lip-sync-video'));
  registerIpcHandler('tools:openMotionReplicate', opening('motion-replicate'));
  registerIpcHandler('tools:openAiVideoEdit', opening('ai-video-edit'));
  registerIpcHandler('tools:openMiniClassroom', opening('mini-classroom'));
  registerIpcHandler('tools:openAsrTool', opening('asr-tool'));
  registerIpcHandler('tools:openKeyframeExtractor', opening('keyframe-extractor'));
  registerIpcHandler('tools:openSocialCollect', opening('social-collect'));
  registerIpcHandler(
    'tools:openXhsDownloader',
    opening('social-collect', () => openSocialCollectWindow('xhs'), 'xhs-downloader'),
  );
}

/** Opens a tool; a failure is reported under its name before the window hears of it. */
function opening<Ask>(
  tool: ToolKey,
  open: (ask: Ask) => Promise<void> = () => openToolWindow(tool),
  name: string = tool,
): (ask: Ask) => Promise<undefined> {
  return async (ask) => {
    try {
      await open(ask);
    } catch (error) {
      const { platform, arch } = process;
      reportMonitoringError(error, { tool: name, platform, arch, version: app.version });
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
    for (const path of picked.filePaths) {
      const isFile = (await stat(await realpath(path)).catch(() => undefined))?.isFile();
      if (!isFile) throw new Error('ASR input path must be a file');
    }
    return picked;
  });
}

export function registerNavigationHandlers(): void {
  registerIpcHandler(IPC_CHANNELS.app.openMemoryMediaTasks, async () => {
    const window = getMainWindow();
    if (!window) return ipcFail('主窗口不可用');
    await window.focus();
    window.send(IPC_CHANNELS.app.onNavigateMemory, { tab: 'mediaTasks' });
    return ipcOk();
  });
}
