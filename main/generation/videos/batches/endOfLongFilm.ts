import { readSegmentBatchInfo, segmentTotalOf } from '../../../../common/generation';
import type { BackgroundTask } from '../../../../common/tasks';
import { explainFailure } from '../../../requests';
import { latestTasksOfBatch } from './batchTasks';
import { mergeSegmentBatch } from './mergeSegmentBatch';

/**
 * How a node sees the end of one of its tasks. The parts of a long film share a node, which shows the whole of it: the last
 * part to end brings the joined film, or the reason why there is none. Nothing for the others.
 */
export async function endOfLongFilm(task: BackgroundTask): Promise<BackgroundTask | undefined> {
  const batch = readSegmentBatchInfo(task);
  if (!batch) return task;
  const parts = latestTasksOfBatch(batch.batchId);
  const inTime = parts.toSorted((a, b) => a.updatedAt - b.updatedAt || (a.id < b.id ? -1 : 1));
  const isLast = inTime.at(-1)?.id === task.id && parts.length === segmentTotalOf(parts);
  if (!isLast) return undefined;
  const lost = parts.find(({ status }) => status === 'failed');
  if (lost) return { ...task, status: 'failed', error: lost.error };
  try {
    const { batchId, toolKind } = batch;
    const joined = await mergeSegmentBatch({ batchId, toolKind, projectId: String(task.args.projectId) });
    if (!joined.success) throw new Error(joined.error);
    return { ...task, result: { paths: [joined.mergedAssetUrl] } };
  } catch (error) {
    return { ...task, status: 'failed', error: explainFailure(error) };
  }
}
