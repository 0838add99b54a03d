import { useEffect, useRef, useState } from 'react';
import type { TaskStarted } from '../../../bridge/requests/tasks';
import { messageOf } from '../../../common/errors';
import { explainTaskError, type VideoQueueItem } from '../../../common/tasks';
import { t } from '../../language';
import { isActive } from './useToolTasks';

/**
 * The order that the form follows: the one it sent, else the tool's newest task. What went wrong is told until other
 * `media` are given.
 */
export function useToolRun(tasks: readonly VideoQueueItem[], media: string) {
  const [isSending, setSending] = useState(false);
  const sending = useRef(false);
  const [refusal, setRefusal] = useState('');
  const [followedId, setFollowedId] = useState('');
  /** Its end has been read, and the form is free again. */
  const [leftId, setLeftId] = useState<string>();

  const sent = tasks.find(({ id }) => id === followedId);
  const followed = sent ?? tasks[0];
  // The queue tells of a new task a moment after it was taken.
  const isExpected = followedId !== '' && !sent && leftId !== followedId;
  const isWorking = isExpected || (followed !== undefined && isActive(followed));
  // What became of a part stands in its own line.
  const hasFailed =
    followed?.status === 'failed' && !followed.segmentBatch && followed.id !== leftId && !isExpected;

  /** Frees the form: nothing is sent. */
  function reset(): void {
    setRefusal('');
    setFollowedId('');
    setLeftId(followed?.id);
  }
  const lastMedia = useRef(media);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the media count
  useEffect(() => {
    if (lastMedia.current === media) return;
    lastMedia.current = media;
    if (!isWorking) reset();
  }, [media]);

  return {
    isSending,
    isWorking,
    isBusy: isSending || isWorking,
    followed: isExpected ? undefined : followed,
    followedId: isExpected ? followedId : (followed?.id ?? ''),
    error:
      refusal ||
      (hasFailed && !isSending ? explainTaskError(followed.error || t('tools.video.taskFailed'), t) : ''),
    isDone: followed?.status === 'completed' && followed.id !== leftId && !isExpected,

    async send(order: () => Promise<TaskStarted>): Promise<void> {
      // A second press comes before the first has disabled the button.
      if (sending.current) return;
      sending.current = true;
      setSending(true);
      setRefusal('');
      try {
        const answer = await order();
        if (answer.success && answer.taskId) setFollowedId(answer.taskId);
        else setRefusal((!answer.success && answer.error) || t('tools.video.failed'));
      } catch (error) {
        setRefusal(messageOf(error, t('tools.video.unknown')));
      }
      sending.current = false;
      setSending(false);
    },

    reset,
  };
}

export type ToolRun = ReturnType<typeof useToolRun>;
