import { randomUUID } from 'node:crypto';
import { ipcFail } from '../../../../bridge';
import type { SegmentBatchAnswer, SegmentPlan } from '../../../../bridge/requests/videos';
import {
  checkSegmentDuration,
  enabledSegmentsWithIndex,
  type SegmentBatchInfo,
  segmentBatchWish,
  segmentTotalOf,
} from '../../../../common/generation';
import { OssService } from '../../../account';
import { assertSafePathSegment, resolveAssetUrlToPath } from '../../../projects';
import { explainFailure } from '../../../requests';
import { paidOrderOf, taskQueueService } from '../../../tasks';
import type { VideoTool } from '../tools/videoTools';
import { versionsOfFiles } from '../versionsOfFiles';
import { latestTasksOfBatch } from './batchTasks';
import { lengthOfPiece, withSourcePiece } from './withSourcePiece';

/** Of a piece that is made again: its media are uploaded anew, and the film may have grown. */
const NEW_EACH_TIME = ['videoUrl', 'imageUrls', 'segmentTotal', 'segmentLabel', 'autoMerge', 'wish'];

/** Cutting and sending takes its time, and nothing is to be seen of it in a window that was opened anew. */
const underWay = new Map<string, Promise<SegmentBatchAnswer>>();

/** Orders a long film piece by piece. Whoever asks for the same while it is being readied gets the same answer. */
export function submitSegmentBatch<Request extends { videoPath: string; imagePath: string }>(
  tool: VideoTool<Request>,
  request: Request & SegmentPlan,
): Promise<SegmentBatchAnswer> {
  const wish = JSON.stringify([tool.kind, request]);
  const known = underWay.get(wish);
  if (known) return known;
  const answer = orderPieces(tool, request).finally(() => underWay.delete(wish));
  underWay.set(wish, answer);
  return answer;
}

/**
 * Cuts the enabled pieces out of a long source and orders a film for each. All orders are placed together at the end:
 * were the program to die on the way, a part of them could never be joined.
 */
async function orderPieces<Request extends { videoPath: string; imagePath: string }>(
  tool: VideoTool<Request>,
  request: Request & SegmentPlan,
): Promise<SegmentBatchAnswer> {
  const pieces = enabledSegmentsWithIndex(request.segments);
  if (pieces.length === 0) return ipcFail('NO_ENABLED_SEGMENTS');
  const { batchId = randomUUID(), autoMerge = false } = request;
  assertSafePathSegment(batchId, 'batchId');

  const storage = new OssService();
  const [source, picture] = await Promise.all(
    [request.videoPath, request.imagePath].map(resolveAssetUrlToPath),
  );
  const imageUrl = await storage.uploadFile(picture!, `${tool.kind}/images`);
  const sourceVersions = await versionsOfFiles([source!, picture!]);
  const failedSegments: { segmentIndex: number; error: string }[] = [];
  const ready: { segmentIndex: number; args: Record<string, unknown> }[] = [];
  const fail = (segmentIndex: number, error: unknown) => {
    console.error(`[${tool.kind}] Piece ${segmentIndex + 1} not ordered:`, error);
    failedSegments.push({ segmentIndex, error: explainFailure(error) });
  };

  for (const { index: segmentIndex, start, end } of pieces) {
    try {
      const seconds = lengthOfPiece({ start, end });
      const refusal = checkSegmentDuration(seconds, tool.longestSource);
      if (refusal) throw new Error(refusal);
      const videoUrl = await withSourcePiece(source!, { start, end }, tool.longestSource, (file) =>
        storage.uploadVideo(file, `${tool.kind}/videos`),
      );
      // The window finds its films by the tool's own label.
      const forPiece = { ...tool.forPiece(request, seconds), label: undefined };
      const args = tool.buildTaskArgs(forPiece, videoUrl, imageUrl);
      const place = {
        segmentIndex,
        segmentStart: start,
        segmentEnd: end,
        sourceVideoPath: source,
        sourceImagePath: picture,
        sourceVersions,
      };
      ready.push({ segmentIndex, args: { ...args, ...place } });
    } catch (error) {
      fail(segmentIndex, error);
    }
  }

  const added = pieces.map(({ index }) => index);
  const earlier = latestTasksOfBatch(batchId);
  const segmentTotal = segmentTotalOf(earlier, added);
  const taskIds: string[] = [];
  for (const { segmentIndex, args } of ready) {
    const batch: Omit<SegmentBatchInfo, 'segmentIndex' | 'segmentStart' | 'segmentEnd'> = {
      batchId,
      segmentTotal,
      autoMerge,
      segmentLabel: `段 ${segmentIndex + 1}/${request.segments.length}`,
      toolKind: tool.kind,
      wish: segmentBatchWish(request),
    };
    const last = earlier.find(({ segmentBatch }) => segmentBatch?.segmentIndex === segmentIndex);
    const wish = { ...args, ...batch };
    try {
      const paid = last && paidOrderOf(taskQueueService.getTaskById(last.id), wish, NEW_EACH_TIME);
      taskIds.push(taskQueueService.enqueue('generate-video', wish, { paid }));
    } catch (error) {
      fail(segmentIndex, error);
    }
  }
  const [firstFailure] = failedSegments;
  if (taskIds.length === 0) {
    return { ...ipcFail(firstFailure?.error ?? 'BATCH_SUBMIT_FAILED'), batchId, failedSegments };
  }
  return { success: true, batchId, taskIds, ...(firstFailure && { failedSegments }) };
}
