import { realpath, stat } from 'node:fs/promises';
import { IPC_CHANNELS, ipcFail, ipcOk } from '../../bridge';
import { dialogs } from '../../platform/desktop';
import { getMainWindow } from './mainWindow';
import { registerIpcHandler } from './requests';
import * as tools from './toolWindows';

/** The tools that a window can open. `reportFailure` learns which one could not be. */
export function registerToolWindowHandlers(reportFailure: (error: unknown, tool: string) => void): void {
  const openers = {
    openImageSplitter: ['image-splitter', tools.openImageSplitterWindow],
    openPromptGallery: ['prompt-gallery', (ask) => tools.openPromptGalleryWindow(ask?.promptId)],
    openLipSyncVideo: ['lip-sync-video', tools.openLipSyncVideoWindow],
    openMotionReplicate: ['motion-replicate', tools.openMotionReplicateWindow],
    openAiVideoEdit: ['ai-video-edit', tools.openAiVideoEditWindow],
    openMiniClassroom: ['mini-classroom', tools.openMiniClassroomWindow],
    openAsrTool: ['asr-tool', tools.openAsrToolWindow],
    openKeyframeExtractor: ['keyframe-extractor', () => tools.openKeyframeExtractorWindow()],
    openXhsDownloader: ['xhs-downloader', () => tools.openSocialCollectWindow('xhs')],
    openSocialCollect: ['social-collect', () => tools.openSocialCollectWindow()],
  } satisfies Record<string, [string, (ask?: { promptId?: number }) => Promise<void>]>;

  for (const [member, [tool, open]] of Object.entries(openers)) {
    registerIpcHandler(`tools:${member}`, async (ask) => {
      try {
        await open(ask as { promptId?: number } | undefined);
      } catch (error) {
        reportFailure(error, tool);
        throw error;
      }
    });
  }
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
