import {
  AI_VIDEO_EDIT_MAX_SEGMENT_SEC,
  type AiVideoEditRequest,
  buildAiVideoEditTaskArgs,
  buildMotionReplicateTaskArgs,
  checkAiVideoEditSourceDuration,
  checkMotionReplicateSourceDuration,
  clampAiVideoEditTime,
  MOTION_REPLICATE_MAX_SEGMENT_SEC,
  type MotionReplicateRequest,
  type SegmentToolKind,
  type VideoToolOrder,
  validateAiVideoEditRequest,
  validateMotionReplicateRequest,
} from '../../../../common/generation';

/** A tool that makes a film from another one and a picture. */
export interface VideoTool<Request extends { videoPath: string; imagePath: string }> {
  /** Also the folder of its uploads. */
  kind: SegmentToolKind;
  /** Seconds of a source, or of a piece of it. */
  longestSource: number;
  /** What is wrong with a request, in words for the user. */
  validate(request: Request): string | undefined;
  checkSourceDuration(seconds: number): string | undefined;
  /** The request for one piece of the source. */
  forPiece(request: Request, seconds: number): Request;
  buildTaskArgs(request: Request, videoUrl: string, imageUrl: string): VideoToolOrder;
}

export const motionReplicateTool: VideoTool<MotionReplicateRequest> = {
  kind: 'motion-replicate',
  longestSource: MOTION_REPLICATE_MAX_SEGMENT_SEC,
  validate: validateMotionReplicateRequest,
  checkSourceDuration: checkMotionReplicateSourceDuration,
  forPiece: (request) => request,
  buildTaskArgs: buildMotionReplicateTaskArgs,
};

export const aiVideoEditTool: VideoTool<AiVideoEditRequest> = {
  kind: 'ai-video-edit',
  longestSource: AI_VIDEO_EDIT_MAX_SEGMENT_SEC,
  validate: validateAiVideoEditRequest,
  checkSourceDuration: checkAiVideoEditSourceDuration,
  forPiece: (request, seconds) => ({ ...request, time: clampAiVideoEditTime(seconds) }),
  buildTaskArgs: buildAiVideoEditTaskArgs,
};
