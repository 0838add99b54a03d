/*
 * Checks that a long film is complete, joins its pieces into one mp4 among the project's videos
 * and writes a JSON record of the join under the app folder. The task queue decides what goes in:
 * the newest task of each piece gives the status, the film and the total. The record is written
 * last, so a join that fails leaves no new one behind. Reading it back needs the batch id alone.
 */
import { join } from 'node:path';
import type { AnswerOf, AskOf } from '../../../../bridge';
import type { SegmentBatchRecord } from '../../../../bridge/requests/videos';
import { buildProjectAssetUrl, isProjectSlug } from '../../../../common/assets';
import { segmentTotalOf } from '../../../../common/generation';
import { isPlainObject, tryParseJson } from '../../../../common/json';
import { readTextIfThere, writeJsonAtomic } from '../../../../platform/files';
import { getAppDir } from '../../../folders';
import { FfmpegService } from '../../../media';
import {
  assertSafePathSegment,
  getProjectDir,
  resolveAssetUrlToPath,
  resolveInWorkspace,
} from '../../../projects';
import { latestTasksOfBatch } from './batchTasks';

/** Joins the pieces of a long film, the newest of each, and keeps a record of it. */
export async function mergeSegmentBatch({
  batchId,
  projectId,
  toolKind,
}: AskOf<'videoSegment:concat'>): Promise<AnswerOf<'videoSegment:concat'>> {
  // Built first because it checks the batch id, which further down also becomes part of the film's
  // name.
  const recordFile = recordFileOf(batchId);
  if (!isProjectSlug(projectId)) throw new Error('Invalid projectId');
  const tasks = latestTasksOfBatch(batchId);
  if (tasks.length === 0) throw new Error('BATCH_NOT_FOUND');
  const segmentTotal = segmentTotalOf(tasks);
  // With a total of 3, two completed tasks fail on the count, and three of which one still runs
  // fail on the status.
  if (tasks.length !== segmentTotal || tasks.some(({ status }) => status !== 'completed')) {
    throw new Error('BATCH_INCOMPLETE');
  }
  // The paths keep the order of the tasks, whichever of them resolves first, and the film is
  // joined in that order.
  const films = await Promise.all(
    tasks.map(({ assetUrl }) => {
      if (!assetUrl) throw new Error('MISSING_SEGMENT_OUTPUT');
      return resolveAssetUrlToPath(assetUrl);
    }),
  );

  // The name hangs on the batch alone, so joining the same batch again aims at the same file and
  // address.
  const fileName = `batch_${batchId}_merged.mp4`;
  const merged = resolveInWorkspace(getProjectDir(projectId), 'assets', 'videos', fileName);
  const mergeMode = await new FfmpegService().concatVideos(films, merged);
  const mergedAssetUrl = buildProjectAssetUrl({ projectId, mediaDir: 'videos', fileName });
  const record: SegmentBatchRecord = {
    batchId,
    toolKind,
    projectId,
    mergedAssetUrl,
    mergedAt: Date.now(),
    latestSegmentTaskIds: tasks.map(({ id }) => id),
    segmentTotal,
    autoMerge: tasks[0]?.segmentBatch?.autoMerge ?? true,
  };
  await writeJsonAtomic(recordFile, record);
  return { success: true, mergedAssetUrl, mergeMode };
}

/** Nothing for a batch that was never joined. */
export async function readSegmentBatchRecord(batchId: string): Promise<SegmentBatchRecord | undefined> {
  // A read that fails counts as no record. An id that recordFileOf refuses still rejects, since
  // that call runs before the catch is attached.
  const record = tryParseJson((await readTextIfThere(recordFileOf(batchId)).catch(() => '')) ?? '');
  return isPlainObject(record) ? (record as unknown as SegmentBatchRecord) : undefined;
}

function recordFileOf(batchId: string): string {
  return join(getAppDir(), 'tool-batches', `${assertSafePathSegment(batchId, 'batchId')}.json`);
}
