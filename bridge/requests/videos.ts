import type { NodeOrderRequests } from '../../common/canvas';
import type { AiVideoEditRequest, MotionReplicateRequest, SegmentToolKind } from '../../common/generation';
import type { VideoQueueItem, VideoRequestEcho } from '../../common/tasks';
import type { IpcFailure, IpcFlat, IpcResult } from '../envelope';
import type { TaskRequest, TaskStarted } from './tasks';

interface VideoRequest {
  ask: Omit<VideoRequestEcho, 'duration'> &
    Partial<Pick<VideoRequestEcho, 'duration'>> &
    Pick<NodeOrderRequests['video:generate'], 'promptWithoutPictures' | 'orderedFrom'>;
  answer: TaskStarted;
}

/**
 * A source longer than the tool takes, in pieces. To make some of them again, send the batch and the whole plan, with
 * only these enabled: a piece is known by its place in the plan.
 */
export interface SegmentPlan {
  /** In seconds of the source. */
  segments: { start: number; end: number; enabled: boolean }[];
  /** Left out by a new batch. */
  batchId?: string;
  /** Whether the window joins the pieces by itself when all are there. */
  autoMerge?: boolean;
}

/** Pieces that could not be ordered, by their places in the plan. */
type FailedSegments = { segmentIndex: number; error: string }[];

export type SegmentBatchAnswer =
  | { success: true; batchId: string; taskIds: string[]; failedSegments?: FailedSegments }
  | (IpcFailure & { batchId?: string; failedSegments?: FailedSegments });

/** How a batch was joined last. */
export interface SegmentBatchRecord {
  batchId: string;
  toolKind: SegmentToolKind;
  projectId: string;
  mergedAssetUrl: string;
  /** Milliseconds since the epoch. */
  mergedAt: number;
  /** In the order of the film. */
  latestSegmentTaskIds: string[];
  segmentTotal: number;
  autoMerge: boolean;
}

/** Films, and the tools that make them from others. */
export interface VideoRequests {
  'video:generate': VideoRequest;
  'video:retry': VideoRequest;
  /** With the cloned voices that go with films. */
  'video:getQueue': { ask: { projectId?: string } | undefined; answer: IpcFlat<{ tasks: VideoQueueItem[] }> };
  'video:cancel': TaskRequest;
  'video:deleteTask': TaskRequest;
  'video:resumePoll': TaskRequest;
  'video:probeDuration': {
    ask: { videoUrl: string; projectId?: string };
    answer: IpcFlat<{ durationSec: number }>;
  };

  // These two fail the request itself.
  'lipSync:uploadImage': { ask: { filePath: string }; answer: IpcResult<{ url: string }> };
  'lipSync:uploadAudio': { ask: { filePath: string }; answer: IpcResult<{ url: string }> };
  'lipSync:generate': {
    ask: {
      imagePath: string;
      audioPath: string;
      model: string;
      /** Seconds. */
      duration?: number;
      width?: number;
      height?: number;
      projectId?: string;
      nodeId?: string;
      episodeId?: string;
      label?: string;
      orderedFrom?: NodeOrderRequests['lipSync:generate']['orderedFrom'];
    };
    answer: TaskStarted;
  };

  'motionReplicate:generate': { ask: MotionReplicateRequest; answer: TaskStarted };
  'motionReplicate:generateBatch': { ask: MotionReplicateRequest & SegmentPlan; answer: SegmentBatchAnswer };
  'aiVideoEdit:generate': { ask: AiVideoEditRequest; answer: TaskStarted };
  'aiVideoEdit:generateBatch': { ask: AiVideoEditRequest & SegmentPlan; answer: SegmentBatchAnswer };

  'videoSegment:concat': {
    ask: { batchId: string; projectId: string; toolKind: SegmentToolKind };
    answer: IpcFlat<{ mergedAssetUrl: string; mergeMode: 'single' | 'copy' | 'filter' }>;
  };
  'videoSegment:getBatchMerge': {
    ask: { batchId: string };
    answer: IpcFlat<{ record?: SegmentBatchRecord }>;
  };
}
