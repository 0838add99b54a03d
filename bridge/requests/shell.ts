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
  'notification:show': {
    /** `reportOf`: the task whose breakdown report a click opens. */
    ask: { title: string; body: string; silent?: boolean; reportOf?: string };
    answer: IpcResult;
  };
  'tools:openPromptGallery': { ask: { promptId?: number } | undefined; answer: undefined };
}
