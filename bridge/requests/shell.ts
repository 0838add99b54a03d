import type { IpcResult } from '../envelope';

export interface PickedFiles {
  canceled: boolean;
  filePaths: string[];
}

export interface ShellRequests {
  'app:openMemoryMediaTasks': { ask: undefined; answer: IpcResult };
  'dialog:openImage': { ask: undefined; answer: PickedFiles };
  'dialog:openAudio': { ask: undefined; answer: PickedFiles };
  'dialog:openVideo': { ask: undefined; answer: PickedFiles };
  'notification:show': { ask: { title: string; body: string; silent?: boolean }; answer: IpcResult };
  'tools:openImageSplitter': { ask: undefined; answer: undefined };
  'tools:openPromptGallery': { ask: { promptId?: number } | undefined; answer: undefined };
  'tools:openLipSyncVideo': { ask: undefined; answer: undefined };
  'tools:openMotionReplicate': { ask: undefined; answer: undefined };
  'tools:openAiVideoEdit': { ask: undefined; answer: undefined };
  'tools:openMiniClassroom': { ask: undefined; answer: undefined };
  'tools:openAsrTool': { ask: undefined; answer: undefined };
  'tools:openKeyframeExtractor': { ask: { taskId?: string } | undefined; answer: undefined };
  'tools:openXhsDownloader': { ask: undefined; answer: undefined };
  'tools:openSocialCollect': { ask: undefined; answer: undefined };
}
