import { AI_VIDEO_EDIT_MODEL } from '../../settings/models';
import { HOURLY_POLL, type VideoToolOrder } from './videoToolOrder';

// A film is changed after an instruction and a reference picture.

/** Under which the tool window keeps its films: a project of its own name. */
export const AI_VIDEO_EDIT_PROJECT_ID = 'ai-video-edit-tool';
export const AI_VIDEO_EDIT_TASK_LABEL = 'AI 视频编辑';
/** Of the source video, or of one piece of it. */
export const AI_VIDEO_EDIT_MAX_SEGMENT_SEC = 120;
/** Seconds that may be asked for. */
export const AI_VIDEO_EDIT_MIN_TIME_SEC = 1;
export const AI_VIDEO_EDIT_MAX_TIME_SEC = 120;
export const AI_VIDEO_EDIT_NOISE_RANGE = { min: 0, max: 2 } as const;
export const AI_VIDEO_EDIT_POLL_CONFIG = HOURLY_POLL;

export interface AiVideoEditRequest {
  videoPath: string;
  imagePath: string;
  /** What is to change. */
  prompt: string;
  /** Seconds of the result. */
  time: number;
  /** How far the result may leave the source. */
  noise: number;
  model?: string;
  projectId?: string;
  label?: string;
}

/** What is wrong with the request, in words for the user. */
export function validateAiVideoEditRequest({
  prompt,
  time,
  noise,
}: Pick<AiVideoEditRequest, 'prompt' | 'time' | 'noise'>): string | undefined {
  if (!prompt?.trim()) return '请填写编辑描述';
  if (!isTime(time)) return '输出时长必须为 1–120 秒';
  return isNoise(noise) ? undefined : '噪声必须为 0–2';
}

export function checkAiVideoEditSourceDuration(seconds: number): string | undefined {
  return seconds > AI_VIDEO_EDIT_MAX_SEGMENT_SEC ? '参考视频不能超过 120 秒' : undefined;
}

/** The length to ask for when a piece of a film is changed. */
export function clampAiVideoEditTime(seconds: number): number {
  return Math.min(AI_VIDEO_EDIT_MAX_TIME_SEC, Math.max(AI_VIDEO_EDIT_MIN_TIME_SEC, Math.round(seconds)));
}

/** The model reads its settings from the head of the prompt. */
export function buildQuorvelV2vPrompt(options: { time: number; noise: number; userPrompt: string }): string {
  const { time, noise } = options;
  const prompt = options.userPrompt.trim();
  assertQuorvelV2vParams(time, noise, prompt);
  return ['[QUORVEL_V2V]', `time=${Math.round(time)}`, `noise=${noise}`, '[/QUORVEL_V2V]', prompt].join('\n');
}

export function assertQuorvelV2vParams(time: number, noise: number, prompt: string): void {
  if (!isTime(time)) throw new Error('time must be 1-120');
  if (!isNoise(noise)) throw new Error('noise must be 0-2');
  if (!prompt.trim()) throw new Error('prompt is required');
}

export function buildAiVideoEditTaskArgs(
  request: Omit<AiVideoEditRequest, 'videoPath' | 'imagePath'>,
  videoUrl: string,
  imageUrl: string,
) {
  const { time, noise, prompt } = request;
  return {
    prompt: buildQuorvelV2vPrompt({ time, noise, userPrompt: prompt }),
    model: request.model || AI_VIDEO_EDIT_MODEL,
    videoUrl,
    imageUrls: [imageUrl],
    projectId: request.projectId || AI_VIDEO_EDIT_PROJECT_ID,
    label: request.label || AI_VIDEO_EDIT_TASK_LABEL,
    source: 'tool',
    pollConfig: AI_VIDEO_EDIT_POLL_CONFIG,
  } satisfies VideoToolOrder;
}

function isTime(seconds: number): boolean {
  const whole = Math.round(seconds);
  return whole >= AI_VIDEO_EDIT_MIN_TIME_SEC && whole <= AI_VIDEO_EDIT_MAX_TIME_SEC;
}

function isNoise(noise: number): boolean {
  const { min, max } = AI_VIDEO_EDIT_NOISE_RANGE;
  return Number.isFinite(noise) && noise >= min && noise <= max;
}
