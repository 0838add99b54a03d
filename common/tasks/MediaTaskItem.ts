import { generationKindOf } from '../generation/kinds';
import {
  type BackgroundTask,
  isMediaQueueTaskType,
  isPollTimeoutError,
  type ModelExchange,
  modelExchangeOf,
  type TaskType,
} from './BackgroundTask';
import { buildRenderOutputUrl } from './renderOutputUrl';

export type MediaTaskStatus = 'queued' | 'generating' | 'completed' | 'failed';
export type MediaTaskSource = 'agent' | 'tool' | 'canvas';

/** A generation task as windows see it. */
export interface MediaTaskItem {
  id: string;
  queueType: TaskType;
  status: MediaTaskStatus;
  nodeId?: string;
  projectId?: string;
  label: string;
  assetUrl?: string;
  textPreview?: string;
  resultText?: string;
  analysisText?: string;
  /** Only with the breakdown of a reference video. */
  vudeziMeta?: {
    videoName: string;
    durationSec: number;
    hasBrief: boolean;
    videoPath?: string;
    reportPath?: string;
    reportUrl?: string;
  };
  error?: string;
  /** The service did not know the ordered model: the node goes on with this one. */
  otherModel?: ModelExchange;
  /** The user's own gateway has paid for it, since the account's service did not answer. */
  ownGatewayPaid?: true;
  progress?: number;
  /** Whether the remote job may still be asked for, after time ran out. */
  canResumePoll: boolean;
  /** Only when the order had no answer: it may have been carried out, and only the user may pay for it again. */
  mayBePaid?: true;
  source: MediaTaskSource;
  createdAt: number;
  updatedAt: number;
  request: Record<string, unknown>;
}

const TEXT_PREVIEW_LENGTH = 120;

export function mediaTaskTypeLabel(type: TaskType): string {
  return generationKindOf(type)?.label ?? (type === 'zeravuraru-render' ? 'ZeravUraru 合成' : 'Media Task');
}

export function toMediaTaskStatus({ status }: Pick<BackgroundTask, 'status'>): MediaTaskStatus {
  if (status === 'running') return 'generating';
  return status === 'cancelled' ? 'failed' : status;
}

export function toMediaTaskSource({ args }: Pick<BackgroundTask, 'args'>): MediaTaskSource {
  return args.source === 'agent' || args.source === 'tool' ? args.source : 'canvas';
}

/** One that waits for its turn, or is being made. */
export function isActiveTask({ status }: Pick<MediaTaskItem, 'status'>): boolean {
  return status === 'queued' || status === 'generating';
}

/** Nothing for a task that is not shown among the media tasks. */
export function toMediaTaskItem(task: BackgroundTask): MediaTaskItem | undefined {
  const { type, args, result = {} } = task;
  if (!isMediaQueueTaskType(type)) return undefined;
  const isBreakdown = type === 'video-vudezi';
  const resultText =
    (isBreakdown ? text(result.reportMarkdown) : undefined) ?? text(result.text) ?? text(result.prompt);
  return {
    id: task.id,
    queueType: type,
    status: toMediaTaskStatus(task),
    nodeId: text(args.nodeId),
    projectId: text(args.projectId),
    label: text(args.label)?.trim() ? String(args.label) : mediaTaskTypeLabel(type),
    assetUrl: assetUrlOf(task),
    textPreview: resultText && preview(resultText),
    resultText,
    analysisText: text(result.analysis),
    ...(isBreakdown && { vudeziMeta: breakdownOf(task) }),
    error: errorOfTask(task),
    ...(modelExchangeOf(task) && { otherModel: modelExchangeOf(task) }),
    ...(result.ownGatewayPaid === true && { ownGatewayPaid: true }),
    progress: task.progress,
    canResumePoll: generationKindOf(type)?.isRemoteJob === true && canResumePoll(task),
    ...(mayBePaid(task) && { mayBePaid: true }),
    source: toMediaTaskSource(task),
    createdAt: task.createdAt,
    updatedAt: task.updatedAt,
    request: { ...args },
  };
}

/** Whether the order went out, and what became of it was never heard, or not in time. */
export function mayBePaid(task: Pick<BackgroundTask, 'status' | 'result' | 'error'>): boolean {
  const { status, result } = task;
  const hasFailed = status === 'failed' || status === 'cancelled';
  return canResumePoll(task) || (hasFailed && !!result?.orderedAt && !result.order);
}

/** Whether the remote job may still be asked for, after time ran out. */
export function canResumePoll({
  status,
  error,
  result,
}: Pick<BackgroundTask, 'status' | 'result' | 'error'>): boolean {
  return status === 'failed' && isPollTimeoutError(error) && !!text(result?.externalTaskId)?.trim();
}

export function errorOfTask(task: BackgroundTask): string | undefined {
  const { status, error } = task;
  if (status === 'cancelled' && mayBePaid(task)) return 'Cancelled after its order';
  return error ?? (status === 'cancelled' ? 'Cancelled' : undefined);
}

function assetUrlOf(task: BackgroundTask): string | undefined {
  if (task.type === 'video-vudezi') return undefined;
  return task.type === 'zeravuraru-render' ? zeravuraruRenderAssetUrl(task) : taskResultAssetUrl(task);
}

/** The film that a render has made. */
export function zeravuraruRenderAssetUrl({ args, result = {} }: BackgroundTask): string | undefined {
  return buildRenderOutputUrl(
    text(args.projectId) ?? '',
    text(result.outputPath) ?? firstPathOf(result),
    text(args.format),
    text(args.exportPath) ?? text(result.exportPath),
  );
}

/** What the task has made. */
export function taskResultAssetUrl({ args, result = {} }: BackgroundTask): string | undefined {
  const known =
    firstPathOf(result) ?? text(result.assetUrl) ?? text(result.videoUrl) ?? text(result.audioUrl);
  const imagePath = text(result.imagePath);
  if (known || !imagePath) return known;
  if (imagePath.startsWith('asset://')) return imagePath;
  const projectId = text(args.projectId);
  return projectId && `asset://${encodeURIComponent(projectId)}/${imagePath.replace(/^\/+/, '')}`;
}

function firstPathOf({ paths }: Record<string, unknown>): string | undefined {
  return Array.isArray(paths) ? text(paths[0]) : undefined;
}

function breakdownOf({ args, result = {} }: BackgroundTask): MediaTaskItem['vudeziMeta'] {
  return {
    videoName: text(result.videoName) ?? mediaTaskTypeLabel('video-vudezi'),
    durationSec: typeof result.durationSec === 'number' ? result.durationSec : 0,
    hasBrief: result.hasBrief === true || typeof result.briefPath === 'string',
    videoPath: text(args.videoPath),
    reportPath: text(result.reportPath),
    reportUrl: text(result.reportUrl),
  };
}

function preview(whole: string): string {
  return whole.length > TEXT_PREVIEW_LENGTH ? `${whole.slice(0, TEXT_PREVIEW_LENGTH)}…` : whole;
}

function text(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}
