/*
 * Types what a window asks of the app around it: opening tool windows, picking files and showing
 * notifications.
 */
import type { ToolOpener } from '../../common/toolWindows';
import type { IpcResult } from '../envelope';

export interface PickedFiles {
  canceled: boolean;
  filePaths: string[];
}

/**
 * A name added to `ToolOpener` gets its request here by itself, with `tools:` before it.
 * `openPromptGallery` is kept out because its `ask` may carry a `promptId`, and an interface
 * cannot widen a member that it inherits.
 */
type ToolRequests = {
  [Opener in Exclude<ToolOpener, 'openPromptGallery'> as `tools:${Opener}`]: {
    ask: undefined;
    answer: undefined;
  };
};

export interface ShellRequests extends ToolRequests {
  'app:openMemoryMediaTasks': { ask: undefined; answer: IpcResult };
  'dialog:openImage': { ask: undefined; answer: PickedFiles };
  'dialog:openAudio': { ask: undefined; answer: PickedFiles };
  'dialog:openVideo': { ask: undefined; answer: PickedFiles };
  'notification:show': {
    /** `reportOf`: the task whose breakdown report a click opens. */
    ask: { title: string; body: string; silent?: boolean; reportOf?: string };
    answer: IpcResult;
  };
  /** The collector of social posts, at 小红书. */
  'tools:openXhsDownloader': { ask: undefined; answer: undefined };
  'tools:openPromptGallery': { ask: { promptId?: number } | undefined; answer: undefined };
}
