import { useEffect, useRef, useState } from 'react';
import type { SegmentBatchAnswer, SegmentPlan } from '../../../../bridge/requests/videos';
import { messageOf } from '../../../../common/errors';
import {
  isSameSegmentWish,
  needsSegmentation,
  type SegmentBatchWish,
  segmentBatchWish,
} from '../../../../common/generation';
import { isSame } from '../../../../common/json';
import type { VideoQueueItem } from '../../../../common/tasks';
import { t } from '../../../language';
import { splitFileAtSceneCuts } from '../../../stores';
import { type PlannedSegment, planSubmission } from './planSubmission';
import { useSegmentBatch } from './useSegmentBatch';

interface PlannerOptions<Request> {
  /** Seconds of source that the tool takes at a time. */
  maxSegmentSec: number;
  videoPath?: string;
  /** 0 while nobody knows. */
  videoDuration: number;
  tasks: readonly VideoQueueItem[];
  /** Nothing can be ordered now. */
  disabled: boolean;
  /** The form as an order; the plan is added. */
  request: Request;
  generateBatch(request: Request & SegmentPlan): Promise<SegmentBatchAnswer>;
}

/** A source that is too long for a tool is cut, ordered part by part, and joined at the end. */
export function useSegmentPlanner<Request extends { videoPath: string; imagePath: string }>(
  options: PlannerOptions<Request>,
) {
  const { maxSegmentSec, videoPath, videoDuration, tasks, disabled, request } = options;
  const [autoMerge, setAutoMerge] = useState(true);
  const batch = useSegmentBatch(tasks, autoMerge);
  const needsSegment = needsSegmentation(videoDuration, maxSegmentSec);

  const [isPanelOpen, setPanelOpen] = useState(false);
  // A window that opens after a long film was begun shows how far it is.
  useEffect(() => {
    if (batch.batchId) setPanelOpen(true);
  }, [batch.batchId]);

  const { plan, setPlan, isPlanning } = usePlan(options, needsSegment, batch.wish);
  // Without a source, those of the film that was begun last.
  const segments = plan ?? segmentsBetween(videoPath ? [] : (batch.wish?.borders ?? []));

  const wish = segmentBatchWish({ ...request, segments });
  const isSameFilm = isSameSegmentWish(batch.wish, wish);
  /** The parts on screen are those of the batch: what was made of them can be seen, whatever the form says now. */
  const isSameSource =
    !videoPath || (batch.wish?.videoPath === videoPath && isSame(batch.wish.borders, wish.borders));
  const latestTaskByIndex: ReadonlyMap<number, VideoQueueItem> = isSameSource
    ? batch.latestTaskByIndex
    : new Map();

  const missing = segments.filter(
    ({ enabled }, index) => enabled && latestTaskByIndex.get(index)?.status !== 'completed',
  ).length;

  const [isSubmitting, setSubmitting] = useState(false);
  const sending = useRef(false);
  const [refusal, setRefusal] = useState<{ text?: string; ofSegments: ReadonlyMap<number, string> }>();
  const canSubmit = needsSegment && !disabled && !isSubmitting && !isPlanning && !batch.isMerging;

  async function submit(wanted: readonly PlannedSegment[], merges: boolean): Promise<void> {
    if (!canSubmit || sending.current || !wanted.some(({ enabled }) => enabled)) return;
    const order = planSubmission(wanted, batch.latestTaskByIndex, isSameFilm);
    sending.current = true;
    setSubmitting(true);
    setRefusal(undefined);
    const answer: SegmentBatchAnswer = await options
      .generateBatch({
        ...request,
        segments: order.segments.map(({ start, end, enabled }) => ({ start, end, enabled })),
        batchId: order.joins ? batch.batchId : undefined,
        autoMerge: merges,
      })
      .catch((error) => ({ success: false as const, error: messageOf(error, t('tools.video.unknown')) }));
    const failed = answer.failedSegments ?? [];
    setRefusal({
      text: answer.success ? undefined : answer.error || t('tools.video.failed'),
      ofSegments: new Map(failed.map(({ segmentIndex, error }) => [segmentIndex, error])),
    });
    setPanelOpen(true);
    sending.current = false;
    setSubmitting(false);
  }

  return {
    needsSegment,
    isPlanning,
    segments,
    /** The parts belong to the chosen film, not to one that was made before. */
    isPlanned: plan !== undefined,
    setSegments(changed: PlannedSegment[]) {
      setRefusal(undefined);
      setPlan(changed);
    },
    isPanelOpen: isPanelOpen && segments.length > 0 && (needsSegment || !videoPath),
    togglePanel: () => setPanelOpen(!isPanelOpen),
    autoMerge,
    setAutoMerge,
    batch,
    latestTaskByIndex,
    isSubmitting,
    refusal,
    canSubmit,
    canRetry: canSubmit && isSameFilm,
    /** Some of its parts were never made, and can be now. */
    isUnfinished: isSameFilm && batch.latestTasks.length > 0 && missing > 0,
    isSameFilm,
    processAll() {
      setAutoMerge(true);
      setPanelOpen(true);
      return submit(segments, true);
    },
    processSelected: () => submit(segments, autoMerge),
    retrySegment: (index: number) =>
      submit(
        segments.map((segment, at) => ({ ...segment, enabled: at === index })),
        autoMerge,
      ),
    cancelQueued() {
      for (const { id, status } of batch.latestTasks) {
        if (status === 'queued') void appBridge.video.cancel({ taskId: id });
      }
    },
  };
}

export type SegmentPlanner = ReturnType<typeof useSegmentPlanner>;

/** Finds where the chosen film is cut; a film that was worked on before keeps its parts. */
function usePlan(
  { maxSegmentSec, videoPath, videoDuration }: Omit<PlannerOptions<object>, 'request' | 'generateBatch'>,
  needsSegment: boolean,
  known: SegmentBatchWish | undefined,
) {
  const [plan, setPlan] = useState<{ videoPath: string; segments: PlannedSegment[] }>();
  const wish = useRef(known);
  wish.current = known;
  useEffect(() => {
    setPlan(undefined);
    if (!videoPath || !needsSegment) return;
    const borders = wish.current?.videoPath === videoPath ? wish.current.borders : [];
    if (borders.at(-1) === videoDuration) {
      setPlan({ videoPath, segments: segmentsBetween(borders) });
      return;
    }
    let isGone = false;
    const warn = () => console.warn(t('tools.videoSegment.sceneDetectFallback'));
    void splitFileAtSceneCuts(videoPath, videoDuration, maxSegmentSec, warn).then((segments) => {
      if (!isGone) setPlan({ videoPath, segments });
    });
    return () => {
      isGone = true;
    };
  }, [videoPath, videoDuration, maxSegmentSec, needsSegment]);
  const isCurrent = needsSegment && plan?.videoPath === videoPath;
  return {
    plan: isCurrent ? plan?.segments : undefined,
    isPlanning: needsSegment && !isCurrent,
    setPlan: (segments: PlannedSegment[]) => videoPath && setPlan({ videoPath, segments }),
  };
}

function segmentsBetween(borders: readonly number[]): PlannedSegment[] {
  return borders.slice(1).map((end, index) => ({ start: borders[index]!, end, enabled: true }));
}
