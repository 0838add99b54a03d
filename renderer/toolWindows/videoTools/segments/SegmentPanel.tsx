/*
 * Lays out the parts of a long film: a timeline for the cuts, a list for the state of each part,
 * and the actions on the whole batch. The planner holds the shared state, and both timeline and
 * list write through its setSegments. What may be pressed is derived anew from it at each render.
 * Parts are known by their place in the array, which links segments, tasks and refusals.
 */
import { useTranslation } from '../../../language';
import { Button, Checkbox, Notice, Spinner } from '../../../widgets';
import { SegmentTaskList } from './SegmentTaskList';
import { SegmentTimeline } from './SegmentTimeline';
import type { SegmentPlanner } from './useSegmentPlanner';
import './segments.css';

interface SegmentPanelProps {
  planner: SegmentPlanner;
  /** Where the window plays the source from; empty when it is not chosen. */
  url: string;
  /** Why nothing can be ordered now; empty when it can. */
  busyHint: string;
  onPreview: (taskId: string) => void;
}

/** The parts of a long film: where they are cut, which are made, and how far each is. */
export function SegmentPanel({ planner, url, busyHint, onPreview }: SegmentPanelProps) {
  const { t } = useTranslation();
  const text = (key: string) => t(`tools.videoSegment.${key}`);
  const { segments, setSegments, batch, refusal } = planner;
  // Parts that are being generated do not count here by themselves; only sending an order and
  // joining do.
  const isProcessing = planner.isSubmitting || batch.isMerging;
  // Cuts and checkboxes stay locked until a plan exists, and again while it is being sent or
  // joined.
  const isEditable = planner.isPlanned && !isProcessing;
  // The caller's reason goes before the one about another film. An empty text is what enables the
  // retry buttons in the list.
  const retryHint = planner.canRetry ? '' : busyHint || (planner.isSameFilm ? '' : text('otherFilm'));
  // The hint is written out below the list only when a failed part is there to be retried.
  const hasFailed = [...planner.latestTaskByIndex.values()].some(({ status }) => status === 'failed');
  const hasQueued = batch.latestTasks.some(({ status }) => status === 'queued');

  // Builds a new array and copies the changed part. A part switched off keeps its place, so the
  // indexes of the others still match their tasks.
  const toggle = (index: number) =>
    setSegments(segments.map((part, at) => (at === index ? { ...part, enabled: !part.enabled } : part)));

  // The length is the end of the last part. With no parts it is 0, and the timeline then draws
  // nothing.
  return (
    <section className="segment-panel">
      <SegmentTimeline
        url={url}
        durationSec={segments.at(-1)?.end ?? 0}
        segments={segments}
        editable={isEditable}
        onSegmentsChange={setSegments}
      />
      <SegmentTaskList
        segments={segments}
        latestTaskByIndex={planner.latestTaskByIndex}
        refusals={refusal?.ofSegments ?? new Map()}
        editable={isEditable}
        retryHint={retryHint}
        onToggleSegment={toggle}
        onCancelSegment={(taskId) => void appBridge.video.cancel({ taskId })}
        onRetrySegment={(index) => void planner.retrySegment(index)}
        onPreviewSegment={onPreview}
      />
      {retryHint && hasFailed && <p className="segment-panel__hint">{retryHint}</p>}
      {refusal?.text && <Notice tone="danger">{refusal.text}</Notice>}
      {batch.mergeError && (
        <Notice tone="danger">
          <span>
            {text('mergeFailed')}: {batch.mergeError}
          </span>
          <Button onClick={() => void batch.merge()}>{text('retryMerge')}</Button>
        </Notice>
      )}
      <footer>
        <Checkbox
          label={text('autoMerge')}
          checked={planner.autoMerge}
          disabled={isProcessing}
          onChange={planner.setAutoMerge}
        />
        {batch.isMerging && (
          <span className="segment-panel__merging" role="status">
            <Spinner />
            {text('merging')}
          </span>
        )}
        <Button disabled={isProcessing || !hasQueued} onClick={planner.cancelQueued}>
          {text('cancelRemainingQueued')}
        </Button>
        <Button
          disabled={!planner.canSubmit || segments.every(({ enabled }) => !enabled)}
          title={busyHint || undefined}
          onClick={() => void planner.processSelected()}
        >
          {text('processSelected')}
        </Button>
      </footer>
    </section>
  );
}
