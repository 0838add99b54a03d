/*
 * Draws a row for each part by joining three sources on the zero-based index: the plan, the latest
 * task and the refusals. The status of the task picks the dot, the word and the single button:
 * cancel while queued, retry after a failure, preview once completed. It holds no state, and
 * presses go up through the callbacks.
 */
import { formatSegmentRange } from '../../../../common/generation';
import { explainTaskError, type VideoQueueItem } from '../../../../common/tasks';
import { useTranslation } from '../../../language';
import { Button, Checkbox, Dot, type Tone } from '../../../widgets';
import type { PlannedSegment } from './planSubmission';

interface SegmentTaskListProps {
  segments: readonly PlannedSegment[];
  /**
   * A part that has no task is simply absent from the map.
   */
  latestTaskByIndex: ReadonlyMap<number, VideoQueueItem>;
  /** Why a part could not be ordered. */
  refusals: ReadonlyMap<number, string>;
  /**
   * Governs the checkboxes alone; the buttons follow the task's status and the retry hint.
   */
  editable: boolean;
  /** Why no part can be made again now; empty when it can. */
  retryHint: string;
  onToggleSegment: (index: number) => void;
  onCancelSegment: (taskId: string) => void;
  /**
   * Retrying goes by index, whereas cancelling and previewing need the id of the task.
   */
  onRetrySegment: (index: number) => void;
  onPreviewSegment: (taskId: string) => void;
}

/**
 * The texts are the last piece of a translation key, not words to show. A new status does not
 * compile until it has an entry.
 */
const STATES: Record<VideoQueueItem['status'], { text: string; tone: Tone }> = {
  queued: { text: 'statusQueued', tone: 'plain' },
  generating: { text: 'statusGenerating', tone: 'accent' },
  completed: { text: 'statusCompleted', tone: 'success' },
  failed: { text: 'statusFailed', tone: 'danger' },
};

/** A line a part: how far it is, and the one thing that can be done about it. */
export function SegmentTaskList(props: SegmentTaskListProps) {
  const { segments, latestTaskByIndex, refusals, retryHint } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`tools.videoSegment.${key}`);
  return (
    <ol className="segment-list">
      {segments.map(({ start, end, enabled }, index) => {
        // Undefined for a part without a task: its row then shows a dash and no button.
        const task = latestTaskByIndex.get(index);
        const state = task && STATES[task.status];
        // Counted from one for the reader: index 0 of three parts is given as 1 with a total of 3.
        // Parts switched off are included in the total.
        const name = t('tools.videoSegment.segmentLabel', { index: index + 1, total: segments.length });
        // A refusal goes before the error of an earlier failed task, so the row explains the
        // latest order first. An error is taken from a task only while its status is failed.
        const reason = refusals.get(index) ?? (task?.status === 'failed' ? task.error : undefined);
        // The bounds of a part change when a joint is moved, so a key made from them would build
        // the row anew.
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: parts have no other name
          <li key={index}>
            <Checkbox
              label={`${name} · ${formatSegmentRange(start, end)}`}
              checked={enabled}
              disabled={!props.editable}
              onChange={() => props.onToggleSegment(index)}
            />
            <span className="segment-list__state">
              {state ? (
                <>
                  <Dot tone={state.tone} />
                  {text(state.text)}
                </>
              ) : (
                '—'
              )}
            </span>
            {task?.status === 'queued' && (
              <Button onClick={() => props.onCancelSegment(task.id)}>{text('cancelQueued')}</Button>
            )}
            {task?.status === 'failed' && (
              <Button
                disabled={retryHint !== ''}
                title={retryHint || undefined}
                onClick={() => props.onRetrySegment(index)}
              >
                {text('retrySegment')}
              </Button>
            )}
            {task?.status === 'completed' && (
              <Button onClick={() => props.onPreviewSegment(task.id)}>{text('previewSegment')}</Button>
            )}
            {reason && <small role="alert">{explainTaskError(reason, t)}</small>}
          </li>
        );
      })}
    </ol>
  );
}
