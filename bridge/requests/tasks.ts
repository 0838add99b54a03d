import type { PlaceFields } from '../../common/project';
import type { MediaTaskItem, MediaTaskStatus } from '../../common/tasks';
import type { IpcFailure, IpcFlat, IpcResult } from '../envelope';

/** Answered at once: the task itself is followed through the queue's events. */
export type TaskStarted = IpcFlat<{ taskId: string }>;
/** `success` false without an error means that there was nothing to do. */
export type TaskAnswer = { success: boolean } | IpcFailure;

/** What is asked of a single task. */
export interface TaskRequest {
  ask: { taskId: string };
  answer: TaskAnswer;
}

export interface TaskRequests {
  'mediaTask:getQueue': {
    ask:
      | {
          projectId?: string;
          status?: MediaTaskStatus[];
          offset?: number;
          limit?: number;
          /** Also those that the user has deleted and that may be paid for: for no list that people see. */
          withDeleted?: boolean;
        }
      | undefined;
    answer: IpcFlat<{
      tasks: MediaTaskItem[];
      /** The nodes whose tasks will be there in a moment. */
      ordering?: (PlaceFields & { nodeId: string })[];
    }>;
  };
  'mediaTask:cancel': TaskRequest;
  'mediaTask:deleteTask': TaskRequest;
  'mediaTask:resumePoll': TaskRequest;
  'mediaTask:retry': { ask: { taskId: string }; answer: TaskStarted };

  'image:generate': {
    ask: {
      prompt: string;
      projectId: string;
      model?: string;
      size?: string;
      quality?: string;
      nodeId?: string;
      episodeId?: string;
      label?: string;
      /** Project assets, or pictures as data URLs; the first four count. */
      referenceImageDataUrls?: string[];
      referenceImageDataUrl?: string;
      /** Project assets that go along behind these, as far as there is room and their files are there. */
      otherReferenceUrls?: string[];
      /** For a run: what is said in place of them all, should the gateway refuse them. */
      promptWithoutPictures?: string;
    };
    answer: TaskStarted;
  };
  'image:reversePrompt': {
    ask: { imageUrl: string; projectId: string; model?: string; nodeId: string; episodeId?: string };
    answer: TaskStarted;
  };
  'image:abortReversePrompt': {
    ask: Partial<PlaceFields> & { nodeId: string };
    answer: IpcResult<{ nodeId: string }>;
  };
}
