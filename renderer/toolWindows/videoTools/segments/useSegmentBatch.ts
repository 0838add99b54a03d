import { useEffect, useMemo, useRef, useState } from 'react';
import { ipcFail } from '../../../../bridge';
import type { SegmentBatchRecord } from '../../../../bridge/requests/videos';
import { messageOf } from '../../../../common/errors';
import {
  isSegmentBatchReadyToMerge,
  latestSegmentTasks,
  segmentTotalOf,
} from '../../../../common/generation';
import { isSame } from '../../../../common/json';
import type { VideoQueueItem } from '../../../../common/tasks';
import { t } from '../../../language';

/** The newest long film of a tool: its parts, and the joined film, which is made as soon as they are all there. */
export function useSegmentBatch(tasks: readonly VideoQueueItem[], autoMerge: boolean) {
  const info = tasks.find(({ segmentBatch }) => segmentBatch)?.segmentBatch;
  const batchId = info?.batchId;
  const latestTasks = useMemo(() => (batchId ? latestSegmentTasks(tasks, batchId) : []), [tasks, batchId]);
  const projectId = latestTasks[0]?.projectId;
  const [joined, setJoined] = useState<{ batchId: string; record?: SegmentBatchRecord }>();
  const [merging, setMerging] = useState<{ batchId: string; error?: string }>();
  /** The parts that were asked to be joined: the queue tells of every change, and one request is enough. */
  const asked = useRef('');

  const record = joined && joined.batchId === batchId ? joined.record : undefined;
  const isKnown = joined !== undefined && joined.batchId === batchId;
  useEffect(() => {
    if (batchId) void readRecord(batchId).then(setJoined);
  }, [batchId]);

  const ids = latestTasks.map(({ id }) => id);
  const isWhole = isSegmentBatchReadyToMerge(latestTasks, segmentTotalOf(latestTasks), true);
  const isJoined = isSame(record?.latestSegmentTaskIds, ids);

  async function merge(): Promise<void> {
    if (!batchId || !info || !projectId) return;
    setMerging({ batchId });
    const answer = await appBridge.videoSegment
      .concat({ batchId, projectId, toolKind: info.toolKind })
      .catch((error) => ipcFail(messageOf(error)));
    if (answer.success) setJoined(await readRecord(batchId));
    setMerging(
      answer.success ? undefined : { batchId, error: answer.error || t('tools.videoSegment.mergeFailed') },
    );
  }

  const wanted = autoMerge && isKnown && isWhole && !isJoined ? ids.join() : '';
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for the parts as they are
  useEffect(() => {
    if (!wanted || asked.current === wanted) return;
    asked.current = wanted;
    void merge();
  }, [wanted]);

  const ofBatch = merging?.batchId === batchId ? merging : undefined;
  return {
    batchId,
    wish: info?.wish,
    latestTasks,
    latestTaskByIndex: useMemo(
      () => new Map(latestTasks.map((task) => [task.segmentBatch?.segmentIndex ?? 0, task])),
      [latestTasks],
    ),
    /** Joined anew, it lies under the same name: the player needs another address. */
    merged: record && { url: `${record.mergedAssetUrl}?v=${record.mergedAt}`, at: record.mergedAt },
    isMerging: ofBatch !== undefined && !ofBatch.error,
    mergeError: ofBatch?.error,
    merge,
  };
}

async function readRecord(batchId: string) {
  const answer = await appBridge.videoSegment.getBatchMerge({ batchId }).catch(() => undefined);
  return { batchId, record: answer?.success ? answer.record : undefined };
}
