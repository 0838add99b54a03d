import { MOTION_REPLICATE_MODEL } from '../../settings/models';
import { type AspectRatio, type Resolution, resolveVideoSize } from '../../visualSpec';
import { HOURLY_POLL, type VideoToolOrder } from './videoToolOrder';

// A person in a picture moves like the people in a reference video.

/** Under which the tool window keeps its films: a project of its own name. */
export const MOTION_REPLICATE_PROJECT_ID = 'motion-replicate-tool';
export const MOTION_REPLICATE_TASK_LABEL = '动作复刻';
/** Of the reference video, or of one piece of it. */
export const MOTION_REPLICATE_MAX_SEGMENT_SEC = 60;
export const MOTION_REPLICATE_POLL_CONFIG = HOURLY_POLL;

export interface MotionReplicateRequest {
  videoPath: string;
  imagePath: string;
  /** What the motion is. */
  prompt: string;
  /** Of people in the video. */
  number: number;
  resolution: Resolution;
  ratio: AspectRatio;
  model?: string;
  projectId?: string;
  label?: string;
}

/** What is wrong with the request, in words for the user. */
export function validateMotionReplicateRequest({
  prompt,
  number,
}: Pick<MotionReplicateRequest, 'prompt' | 'number'>): string | undefined {
  if (!prompt?.trim()) return '请填写动作描述';
  const people = Math.round(number);
  return people >= 1 && people <= 5 ? undefined : '复刻人数必须为 1–5';
}

export function checkMotionReplicateSourceDuration(seconds: number): string | undefined {
  return seconds > MOTION_REPLICATE_MAX_SEGMENT_SEC ? '参考视频不能超过 60 秒' : undefined;
}

export function buildMotionReplicateTaskArgs(
  request: Omit<MotionReplicateRequest, 'videoPath' | 'imagePath'>,
  videoUrl: string,
  imageUrl: string,
) {
  const { width, height, ratio, resolution } = resolveVideoSize(request.resolution, request.ratio);
  return {
    prompt: request.prompt.trim(),
    model: request.model || MOTION_REPLICATE_MODEL,
    videoUrl,
    imageUrls: [imageUrl],
    width,
    height,
    ratio,
    resolution,
    metadata: { number: Math.round(request.number) },
    projectId: request.projectId || MOTION_REPLICATE_PROJECT_ID,
    label: request.label || MOTION_REPLICATE_TASK_LABEL,
    source: 'tool',
    pollConfig: MOTION_REPLICATE_POLL_CONFIG,
  } satisfies VideoToolOrder;
}
