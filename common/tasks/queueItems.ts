/*
 * Converts background tasks into the items that windows for films, cloned voices, sound effects
 * and audio display. Each converter first checks the task type and returns undefined for a foreign
 * one, so a caller can run it over a mixed list and drop the gaps. It then rebuilds the request
 * from the loosely typed arguments and lets toQueueItem add the fields common to all kinds. Bad or
 * absent arguments lead to defaults or undefined fields, and a task of the right type still gives
 * an item.
 */
import type { ZodType } from 'zod';
import {
  type LtxDirectorScalars,
  type LtxDirectorTimeline,
  ltxDirectorScalarsSchema,
  ltxDirectorTimelineSchema,
} from '../generation/director';
import { type QuorvelStudioRequest, quorvelStudioRequestSchema } from '../generation/studio';
import { readSegmentBatchInfo, type SegmentBatchInfo } from '../generation/videoTools';
import { textOf } from '../json';
import type { BackgroundTask } from './BackgroundTask';
import {
  canResumePoll,
  errorOfTask,
  type MediaTaskStatus,
  mediaTaskTypeLabel,
  taskResultAssetUrl,
  toMediaTaskStatus,
} from './MediaTaskItem';

// Beside the list of all media tasks, windows follow those of one kind. `request` is what the task was asked for,
// so that a window can ask again.

/** Films, and the cloned voices that go with them. */
export const VIDEO_QUEUE_TASK_TYPES = ['generate-video', 'generate-voice-clone'] as const;

/**
 * What the item kinds share; only the shape of the request differs between them.
 */
interface QueueItem<Request> {
  id: string;
  /** Empty for a task that belongs to no node. */
  nodeId: string;
  projectId?: string;
  /**
   * Falls back to the name of the task type, unlike a label inside the request, which stays empty
   * or undefined.
   */
  label: string;
  status: MediaTaskStatus;
  createdAt: number;
  updatedAt: number;
  assetUrl?: string;
  error?: string;
  request: Request;
}

/**
 * Required fields get a default when the task lacks them, optional ones stay undefined, so a
 * reader can tell "not given" only for the latter.
 */
export interface VideoRequestEcho {
  prompt: string;
  model: string;
  /** Seconds. */
  duration: number;
  width: number;
  height: number;
  ratio?: string;
  resolution?: string;
  /** The pictures to start from. */
  imageUrls?: string[];
  /** The film to change. */
  videoUrl?: string;
  projectId: string;
  nodeId?: string;
  episodeId?: string;
  label?: string;
  ltxDirectorTimeline?: LtxDirectorTimeline;
  ltxDirectorScalars?: LtxDirectorScalars;
  quorvelStudio?: QuorvelStudioRequest;
}

export type VoiceCloneRequest = Record<
  'prompt' | 'audioPath' | 'model' | 'projectId' | 'nodeId' | 'label',
  string
>;

/**
 * queueType tells which of the two request shapes was built, but the compiler does not link the
 * fields: checking queueType does not narrow request.
 */
export interface VideoQueueItem extends QueueItem<VideoRequestEcho | VoiceCloneRequest> {
  queueType: (typeof VIDEO_QUEUE_TASK_TYPES)[number];
  canResumePoll: boolean;
  segmentBatch?: SegmentBatchInfo;
}

export interface VoiceCloneQueueItem extends QueueItem<VoiceCloneRequest> {
  canResumePoll: boolean;
}

export interface SfxQueueItem
  extends QueueItem<
    Record<'prompt' | 'model' | 'projectId' | 'nodeId' | 'label', string> & { duration: number }
  > {
  /** Seconds. */
  duration?: number;
  canResumePoll: boolean;
}

export interface AudioQueueItem
  extends QueueItem<
    Record<'prompt' | 'voice' | 'responseFormat' | 'projectId' | 'nodeId' | 'label', string> & {
      speed: number;
    }
  > {
  /** Seconds. */
  duration?: number;
}

export function toVideoQueueItem(task: BackgroundTask): VideoQueueItem | undefined {
  // find, unlike includes, hands back the type narrowed to the two listed names, which queueType
  // needs.
  const queueType = VIDEO_QUEUE_TASK_TYPES.find((type) => type === task.type);
  if (!queueType) return undefined;
  const request = queueType === 'generate-video' ? toVideoRequestEcho(task) : voiceCloneRequestFromTask(task);
  return {
    ...toQueueItem(task, request),
    queueType,
    canResumePoll: canResumePoll(task),
    segmentBatch: readSegmentBatchInfo(task),
  };
}

/**
 * The same voice task also passes toVideoQueueItem; both build the request with
 * voiceCloneRequestFromTask, so the two views agree.
 */
export function toVoiceCloneQueueItem(task: BackgroundTask): VoiceCloneQueueItem | undefined {
  if (task.type !== 'generate-voice-clone') return undefined;
  return { ...toQueueItem(task, voiceCloneRequestFromTask(task)), canResumePoll: canResumePoll(task) };
}

export function toSfxQueueItem(task: BackgroundTask): SfxQueueItem | undefined {
  if (task.type !== 'generate-sfx') return undefined;
  const { args, result } = task;
  // || also replaces 0, so a request made again asks for 10 seconds when the task says 0 or
  // nothing.
  const request = {
    ...textsOf(args, 'prompt', 'model', 'projectId', 'nodeId', 'label'),
    duration: numberOf(args.duration) || 10,
  };
  // The length of the finished sound goes before the one asked for. Here ?? keeps a 0: with 0 in
  // the arguments and none in the result, the item says 0 and its request 10.
  return {
    ...toQueueItem(task, request),
    duration: numberOf(result?.duration) ?? numberOf(args.duration),
    canResumePoll: canResumePoll(task),
  };
}

export function toAudioQueueItem(task: BackgroundTask): AudioQueueItem | undefined {
  if (task.type !== 'generate-audio') return undefined;
  const { args, result } = task;
  // ?? replaces only an absent speed, so a 0 stays 0.
  const request = {
    ...textsOf(args, 'prompt', 'voice', 'projectId', 'nodeId', 'label'),
    responseFormat: textOf(args.responseFormat) ?? 'wav',
    speed: numberOf(args.speed) ?? 1,
  };
  // Only the result counts here, so the duration is undefined until the result holds one.
  return { ...toQueueItem(task, request), duration: numberOf(result?.duration) };
}

/**
 * Needs no more than the arguments, so it also serves callers without a whole task. A width given
 * as the text "1280" is no number and gives 1920.
 */
export function toVideoRequestEcho({ args }: Pick<BackgroundTask, 'args'>): VideoRequestEcho {
  return {
    ...textsOf(args, 'prompt', 'model', 'projectId'),
    duration: numberOf(args.duration) ?? 5,
    width: numberOf(args.width) ?? 1920,
    height: numberOf(args.height) ?? 1080,
    ratio: textOf(args.ratio),
    resolution: textOf(args.resolution),
    imageUrls: Array.isArray(args.imageUrls) ? args.imageUrls : undefined,
    videoUrl: textOf(args.videoUrl),
    nodeId: textOf(args.nodeId),
    episodeId: textOf(args.episodeId),
    label: textOf(args.label),
    ltxDirectorTimeline: ifValid(ltxDirectorTimelineSchema, args.ltxDirectorTimeline),
    ltxDirectorScalars: ifValid(ltxDirectorScalarsSchema, args.ltxDirectorScalars),
    quorvelStudio: ifValid(quorvelStudioRequestSchema, args.quorvelStudio),
  };
}

export function voiceCloneRequestFromTask({ args }: Pick<BackgroundTask, 'args'>): VoiceCloneRequest {
  return textsOf(args, 'prompt', 'audioPath', 'model', 'projectId', 'nodeId', 'label');
}

/**
 * The request goes in as built by the caller; everything else is read from the task itself.
 */
function toQueueItem<Request>(task: BackgroundTask, request: Request): QueueItem<Request> {
  const { id, type, args, createdAt, updatedAt } = task;
  return {
    id,
    nodeId: textOf(args.nodeId) ?? '',
    projectId: textOf(args.projectId),
    label: textOf(args.label) ?? mediaTaskTypeLabel(type),
    status: toMediaTaskStatus(task),
    createdAt,
    updatedAt,
    assetUrl: taskResultAssetUrl(task),
    error: errorOfTask(task),
    request,
  };
}

/** The arguments of these names as texts, empty where there is none. */
function textsOf<Name extends string>(args: BackgroundTask['args'], ...names: Name[]): Record<Name, string> {
  // String() turns other values into text, so 7 becomes "7", while null and undefined become "".
  // The cast restores the names that Object.fromEntries forgets.
  return Object.fromEntries(names.map((name) => [name, String(args[name] ?? '')])) as Record<Name, string>;
}

/** Most films have none of these, and finding that out by a schema takes longer than all the rest. */
function ifValid<Value>(schema: ZodType<Value>, value: unknown): Value | undefined {
  // safeParse does not throw, and its data is undefined on failure: one malformed value costs its
  // own field and not the whole item. Null is not skipped but goes to the schema.
  return value === undefined ? undefined : schema.safeParse(value).data;
}

/**
 * Does not convert: the text "5" gives undefined, and the caller's default applies.
 */
function numberOf(value: unknown): number | undefined {
  return typeof value === 'number' ? value : undefined;
}
