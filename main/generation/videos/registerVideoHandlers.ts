/*
 * Answers the window's requests about single films: ordering one, trying again, probing a length
 * and listing the queue. An order goes through enqueueCanvasVideoTask, which gives enqueueForNode
 * a function that first runs the checks belonging to the model and then builds the task's
 * arguments. A check that throws therefore leaves no arguments to queue. Probing and the upscale
 * check measure a film in the same way.
 */
import { type AnswerOf, type AskOf, IPC_CHANNELS } from '../../../bridge';
import { checkUpscaleSourceDuration } from '../../../common/canvas';
import {
  hasQuorvelStudioModel,
  type QuorvelStudioRequest,
  quorvelStudioRequestSchema,
  type SegmentBatchInfo,
} from '../../../common/generation';
import { QUORVEL_STUDIO_MODEL_ID, SEEDVR2_MODEL_ID } from '../../../common/settings';
import { toVideoQueueItem } from '../../../common/tasks';
import { assertSafePathSegment } from '../../projects';
import { answer, registerIpcHandler, translateMain } from '../../requests';
import { modelService } from '../../settings';
import {
  broadcastVideoQueue,
  type EnqueueOptions,
  enqueueForNode,
  followQueue,
  registerQueueRequests,
} from '../../tasks';
import { measureFilm } from './measureFilm';

export function registerVideoHandlers(): void {
  const { video } = IPC_CHANNELS;
  const generate = answer('Failed to generate the video', enqueueCanvasVideoTask);
  registerIpcHandler(video.generate, generate);
  // A retry brings a whole request and passes the same checks as a first order.
  registerIpcHandler(video.retry, generate);
  registerIpcHandler(video.probeDuration, answer('Failed to read the video', probeDuration));
  const listed = followQueue(broadcastVideoQueue, toVideoQueueItem);
  // Newest first. Sorting makes a copy, so the followed list keeps its own order.
  registerQueueRequests(video, () => listed().toSorted((a, b) => b.createdAt - a.createdAt));
}

/** Orders a film for a node. What can be told at once is refused here, the rest ends the task. */
export function enqueueCanvasVideoTask(
  ask: AskOf<'video:generate'>,
  options?: EnqueueOptions,
): Promise<AnswerOf<'video:generate'>> {
  // Read from the request as it came, before makeArgs has parsed it; the task's own batch fields
  // come from the parsed request instead.
  const batchId = ask.quorvelStudio?.segmentBatchId;
  const makeArgs = async () => {
    // For any other model the studio request is dropped, and with it the batch fields spread in at
    // the end.
    const quorvelStudio =
      ask.model === QUORVEL_STUDIO_MODEL_ID ? await checkStudioRequest(ask.quorvelStudio) : undefined;
    // For a web address this downloads the film to a scratch folder before measuring it, so it can
    // take a while.
    if (ask.model === SEEDVR2_MODEL_ID) await checkUpscaleSource(ask);
    return {
      prompt: ask.prompt,
      model: ask.model,
      duration: ask.duration,
      width: ask.width,
      height: ask.height,
      ratio: ask.ratio,
      resolution: ask.resolution,
      imageUrls: ask.imageUrls,
      promptWithoutPictures: ask.promptWithoutPictures,
      videoUrl: ask.videoUrl,
      projectId: ask.projectId,
      nodeId: ask.nodeId,
      episodeId: ask.episodeId,
      label: ask.label,
      orderedFrom: ask.orderedFrom,
      source: 'canvas',
      ltxDirectorTimeline: ask.ltxDirectorTimeline,
      ltxDirectorScalars: ask.ltxDirectorScalars,
      quorvelStudio,
      ...(quorvelStudio?.segmentBatchId && pieceOf(quorvelStudio, quorvelStudio.segmentBatchId, ask.nodeId)),
    };
  };
  return enqueueForNode('generate-video', { ...ask, batchId }, makeArgs, options);
}

async function checkStudioRequest(request: unknown): Promise<QuorvelStudioRequest> {
  // Asked before the request is parsed, so that where the model is lacking the user hears of that
  // and not of an invalid request.
  if (!hasQuorvelStudioModel(await modelService.ensureCachedModels())) {
    throw new Error(translateMain('canvas.quorvelStudio.modelUnavailable'));
  }
  const { data } = quorvelStudioRequestSchema.safeParse(request);
  if (!data) throw new Error(translateMain('canvas.quorvelStudio.requestInvalid'));
  return data;
}

/** The place of a studio's film among those that make one long film, and a file of its own: they share a node. */
function pieceOf(
  request: QuorvelStudioRequest,
  batchId: string,
  nodeId: string | undefined,
): SegmentBatchInfo & { targetFileName?: string } {
  // The id becomes part of a file name below. The index counts from 0 but is shown from 1: index 0
  // of 3 gives the label 段 1/3 and a file ending in "-1.mp4". Without a node no file name is set.
  assertSafePathSegment(batchId, 'batchId');
  const { segmentIndex = 0, segmentTotal = 1, sourceSegment } = request;
  return {
    batchId,
    segmentIndex,
    segmentTotal,
    segmentStart: sourceSegment?.start ?? 0,
    segmentEnd: sourceSegment?.end ?? 0,
    autoMerge: false,
    toolKind: 'quorvel-studio',
    segmentLabel: `段 ${segmentIndex + 1}/${segmentTotal}`,
    ...(nodeId && { targetFileName: `${nodeId}-${batchId}-${segmentIndex + 1}.mp4` }),
  };
}

/**
 * Refuses an upscale that names no source, or one whose measured length is not accepted. The
 * refusal is a message key, translated here before it is thrown.
 */
async function checkUpscaleSource(ask: AskOf<'video:generate'>): Promise<void> {
  const videoUrl = ask.videoUrl?.trim();
  if (!videoUrl) throw new Error(translateMain('canvas.aiVideoUpscale.noSourceVideo'));
  const refusal = checkUpscaleSourceDuration(await measureFilm(videoUrl, ask));
  if (refusal) throw new Error(translateMain(refusal));
}

async function probeDuration({ videoUrl, projectId }: AskOf<'video:probeDuration'>) {
  return { success: true as const, durationSec: await measureFilm(videoUrl, { projectId }) };
}
